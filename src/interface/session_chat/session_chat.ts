import type { ApprovalDecision, ChatStreamEnvelope } from '../../shared/api/sessions/types';
import {
  applyApprovalDecision,
  submitApprovalDecision,
  withdrawApprovalDecision,
} from '../conversation/approvals/approval_decisions';
import { toastError } from '../design/notify';
import type { ChatMessage } from '../messages/records/chat_message';
import type { ChatDraft } from './chat_draft';
import { createChatHistory, type HistorySource } from './chat_history';
import { changeMessages, createChatState } from './chat_state';
import { type ChatTurnsOptions, createChatTurns } from './chat_turns';
import { submissionOfMessage } from './messages/outgoing_message';
import { createRelayedTurns } from './relayed_turns';

interface SessionChatOptions extends ChatTurnsOptions, HistorySource {
  /** None for a chat whose session is yet to be found. */
  sessionId: string | null;
}

/** The conversation of one session: what it holds, its turns, and how they are followed. */
export function createSessionChat(options: SessionChatOptions) {
  const state = createChatState(options.sessionId);
  const history = createChatHistory(state, options);
  const turns = createChatTurns(state, history, options);
  const followRelayedEvent = createRelayedTurns(state, history, options.projectId);

  return {
    ...state,
    ...turns,
    state,
    history,

    follow(envelope: ChatStreamEnvelope): void {
      if (envelope.requestId === state.request.get()?.requestId) turns.followStream(envelope);
      else followRelayedEvent(envelope);
    },

    /** Sends a message once more; the new one takes its place, unless it has got an answer. */
    async retry(message: ChatMessage, draft: ChatDraft): Promise<void> {
      if (!options.isConnected.get()) return;
      const submission = submissionOfMessage(message);
      if (message.failedReason) {
        changeMessages(state, (messages) => messages.filter(({ id }) => id !== message.id));
      }
      await turns.send(submission, draft.sent(submission));
    },

    /** Shows the user's decision at once and sends it. */
    async decide(decision: ApprovalDecision): Promise<void> {
      changeMessages(state, (messages) => applyApprovalDecision(messages, decision));
      try {
        await submitApprovalDecision(decision);
      } catch (error) {
        toastError(error);
        changeMessages(state, (messages) => withdrawApprovalDecision(messages, decision));
        await history.load();
      }
    },

    dispose(): void {
      history.stop();
      turns.dispose();
    },
  };
}

export type SessionChat = ReturnType<typeof createSessionChat>;
