import type { ApprovalDecision, ChatStreamEnvelope } from '../../shared/api/sessions/types';
import { formatErrorMessage } from '../design/notify';
import { sessionChatRules } from '../messages/stream/conversation_rules';
import { type ChatTurnsOptions, createChatTurns } from './chat_turns';
import { type ConversationOptions, createConversation } from './conversation';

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

    decide: (decision: ApprovalDecision): Promise<void> =>
      conversation.decide(decision).catch((error) => options.report('decide', formatErrorMessage(error))),

    dispose(): void {
      conversation.history.stop();
      turns.dispose();
    },
  };
}

export type SessionChat = ReturnType<typeof createSessionChat>;
