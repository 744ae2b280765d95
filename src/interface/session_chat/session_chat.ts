/*
 * Joins a session's conversation and the turns that this window starts in it into one object. Both
 * work on the conversation's state, whose current request decides which of them takes an envelope.
 */
import type { ApprovalDecision, ChatStreamEnvelope } from '../../shared/api/sessions/types';
import { formatErrorMessage } from '../design/notify';
import { sessionChatRules } from '../messages/stream/conversation_rules';
import { type ConversationOptions, createConversation } from './conversation';
import { createSessionTurns, type SessionTurnsOptions } from './session_turns';

type SessionChatOptions = SessionTurnsOptions & Omit<ConversationOptions, 'rules'>;

/** The conversation of a session in which the user talks to an agent, and the turns that this window starts in it. */
export function createSessionChat(options: SessionChatOptions) {
  const conversation = createConversation({ ...options, rules: sessionChatRules });
  const { state } = conversation;
  const turns = createSessionTurns(conversation, options);

  return {
    ...conversation,
    ...turns,

    // Once the own request has ended, the state holds none, so a late envelope with its id goes to
    // the conversation.
    follow(envelope: ChatStreamEnvelope): void {
      if (envelope.requestId === state.request.get()?.requestId) turns.followStream(envelope);
      else conversation.follow(envelope);
    },

    // A rejected decision ends in the report, so callers can't tell it from a successful one.
    decide: (decision: ApprovalDecision): Promise<void> =>
      conversation.decide(decision).catch((error) => options.report('decide', formatErrorMessage(error))),

    dispose(): void {
      conversation.history.stop();
      turns.dispose();
    },
  };
}

export type SessionChat = ReturnType<typeof createSessionChat>;
