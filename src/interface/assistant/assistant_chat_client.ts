/*
 * Turns the chat's messages into calls to the daemon that start, steer, queue or stop a turn of
 * the assistant. The stores of the models are read at each call, so a choice changed between two
 * messages holds for the next one.
 */
import { ASSISTANT_PROJECT_ID } from '../../shared/api/sessions/types';
import { startAssistantChat, steerAssistantChat, stopAssistantChat } from '../data/chat_operations';
import { assistantQueueEnqueue } from '../data/queue_operations';
import type { ChatClient } from '../session_chat/chat_turns';
import { toQueued } from '../session_chat/messages/outgoing_message';
import type { AssistantModels } from './assistant_models';

/** The assistant's turns run in a project of their own, with the model that the user has chosen here. */
export function createAssistantChatClient(models: Pick<AssistantModels, 'choice' | 'answering'>): ChatClient {
  return {
    start({ text, ...message }) {
      const choice = models.choice.get();
      // Group and pair exclude each other: a group sends its id with provider and model null, a
      // pair the reverse. With any other kind all three are null.
      const pair = choice.kind === 'pair' ? choice : null;
      return startAssistantChat({
        ...message,
        userPrompt: text,
        groupId: choice.kind === 'group' ? choice.groupId : null,
        providerName: pair?.providerName ?? null,
        modelId: pair?.modelId ?? null,
        reasoningEffort: null,
      });
    },
    // Steering names the model itself, never a group. Where answering is null, the spread adds
    // nothing.
    steer: ({ text, ...message }) =>
      steerAssistantChat({
        ...message,
        ...models.answering.get(),
        projectId: ASSISTANT_PROJECT_ID,
        steerContent: text,
      }),
    enqueue(message) {
      // A group is queued by its id; any other choice, also none, as the model that answers now.
      // The session and project ids come last, so they win over what the spreads hold.
      const choice = models.choice.get();
      return assistantQueueEnqueue({
        ...(choice.kind === 'group' ? { groupId: choice.groupId } : models.answering.get()),
        ...toQueued(message),
        sessionId: message.sessionId,
        projectId: ASSISTANT_PROJECT_ID,
      });
    },
    stop: stopAssistantChat,
  };
}
