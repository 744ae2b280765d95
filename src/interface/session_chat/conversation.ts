import type { ApprovalDecision } from '../../shared/api/sessions/types';
import {
  applyApprovalDecision,
  submitApprovalDecision,
  withdrawApprovalDecision,
} from '../conversation/approvals/approval_decisions';
import type { ConversationRules } from '../messages/stream/conversation_rules';
import { clearPendingSteers } from '../stores/pending_steer_store';
import { windowNews } from '../stores/window_news';
import { formatMessage } from '../texts/message_formatter';
import { createChatHistory, type HistorySource } from './chat_history';
import { changeMessages, createChatState, endRunningAnswers } from './chat_state';
import { createChatStream } from './chat_stream';
import { breakOffAnswer } from './messages/answer_changes';
import { createRelayedTurns } from './relayed_turns';

export interface ConversationOptions extends HistorySource {
  /** None where the session is yet to be found. */
  sessionId: string | null;
  projectId: string;
  rules: ConversationRules;
}

/** The messages of one session, whoever says them: one list made of its stored history and its live streams. */
export function createConversation(options: ConversationOptions) {
  const state = createChatState(options.sessionId);
  const stream = createChatStream(options.rules);
  const history = createChatHistory(state, stream, options);

  return {
    ...state,
    state,
    stream,
    history,

    /** Nothing has been said yet, as far as is known. */
    isEmpty: (): boolean => history.pages.get().isRead && state.messages.get().length === 0,

    /** Takes what the host pushes for the session's turns. */
    follow: createRelayedTurns(state, stream, history, options.projectId),

    /** The daemon is gone, and with it whatever was running. */
    breakOff(): void {
      // Messages that the turn had not heard yet come back in the queue.
      clearPendingSteers(state.sessionId.get());
      state.isTurnListed.set(false);
      const text = formatMessage('chat.streamWatchdogInterrupted');
      endRunningAnswers(state, (messages, id) => breakOffAnswer(messages, id, text));
    },

    /** Shows the user's decision at once and sends it. Rejects when it can't be sent, as if there had been none. */
    async decide(decision: ApprovalDecision): Promise<void> {
      changeMessages(state, (messages) => applyApprovalDecision(messages, decision));
      try {
        await submitApprovalDecision(decision);
        const { callId, approvalId } = decision;
        windowNews.tellDecision({
          sessionId: state.sessionId.get() ?? '',
          callId,
          approvalId: approvalId ?? '',
          isApproved: decision.decision === 'approved',
        });
      } catch (error) {
        changeMessages(state, (messages) => withdrawApprovalDecision(messages, decision));
        void history.load();
        throw error;
      }
    },

    /** The user has decided in another window. */
    takeDecision({ isApproved, ...call }: { isApproved: boolean; callId: string; approvalId: string }): void {
      const decision = isApproved ? 'approved' : 'denied';
      changeMessages(state, (messages) => applyApprovalDecision(messages, { ...call, decision }));
    },
  };
}

export type Conversation = ReturnType<typeof createConversation>;
