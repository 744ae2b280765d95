import type { ApprovalDecision, ChatStreamEnvelope } from '../../shared/api/sessions/types';
import { formatErrorMessage } from '../design/notify';
import type { ChatMessage } from '../messages/records/chat_message';
import { sessionChatRules } from '../messages/stream/conversation_rules';
import type { ChatDraft } from './chat_draft';
import { type ChatTurnsOptions, createChatTurns } from './chat_turns';
import { type ConversationOptions, createConversation } from './conversation';
import { submissionOfMessage } from './messages/outgoing_message';

type SessionChatOptions = ChatTurnsOptions & Omit<ConversationOptions, 'rules'>;

/** The conversation of a session in which the user talks to an agent, and the turns that this window starts in it. */
export function createSessionChat(options: SessionChatOptions) {
  const conversation = createConversation({ ...options, rules: sessionChatRules });
  const { state } = conversation;
  const turns = createChatTurns(conversation, options);

  return {
    ...conversation,
    ...turns,

    follow(envelope: ChatStreamEnvelope): void {
      if (envelope.requestId === state.request.get()?.requestId) turns.followStream(envelope);
      else conversation.follow(envelope);
    },

    /** Sends a message once more; the new one takes its place, unless it has got an answer. */
    async retry(message: ChatMessage, draft: ChatDraft): Promise<void> {
      if (!options.isConnected.get()) return;
      const submission = submissionOfMessage(message);
      // The button that was pressed goes with the question.
      draft.editor.focus();
      await turns.send(submission, draft.sent(submission), message.id);
    },

    decide: (decision: ApprovalDecision): Promise<void> =>
      conversation.decide(decision).catch((error) => options.report('decide', formatErrorMessage(error))),

    dispose(): void {
      conversation.history.stop();
      turns.dispose();
    },
  };
}

export type SessionChat = ReturnType<typeof createSessionChat>;
