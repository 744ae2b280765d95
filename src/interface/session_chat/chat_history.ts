import type { PendingApproval } from '../../shared/api/sessions/types';
import { mergePendingApprovals } from '../conversation/approvals/approval_decisions';
import type { ChatMessage } from '../messages/records/chat_message';
import { type ChatState, changeMessages } from './chat_state';

const REFRESH_PAUSE_MS = 400;

export interface HistorySource {
  /** Answers how to bring the stored messages into those on the screen. */
  readHistory(sessionId: string): Promise<(shown: readonly ChatMessage[]) => readonly ChatMessage[]>;
  getPendingApprovals(sessionId: string): Promise<PendingApproval[]>;
  onHistoryFailure(error: unknown): void;
}

/** Reads the session's stored messages whenever they may tell more than the window knows. */
export function createChatHistory(state: ChatState, source: HistorySource) {
  let reading: Promise<void> | null = null;
  let isOutdated = false;
  let refresh: ReturnType<typeof setTimeout> | undefined;

  async function read(): Promise<void> {
    const sessionId = state.sessionId.get();
    if (!sessionId) return;
    const revision = state.contextRevision.get();
    const isCurrent = () => sessionId === state.sessionId.get() && revision === state.contextRevision.get();
    try {
      const [merge, approvals] = await Promise.all([
        source.readHistory(sessionId),
        source.getPendingApprovals(sessionId).catch(() => []),
      ]);
      if (!isCurrent()) return;
      changeMessages(state, (shown) => mergePendingApprovals(merge(shown), approvals, sessionId));
      state.shownSessionId.set(sessionId);
    } catch (error) {
      if (isCurrent()) source.onHistoryFailure(error);
    }
  }

  /** A call during a reading has the history read once more, since the first may have come too early. */
  function load(): Promise<void> {
    clearTimeout(refresh);
    refresh = undefined;
    isOutdated = true;
    reading ??= (async () => {
      while (isOutdated) {
        isOutdated = false;
        await read();
      }
      reading = null;
    })();
    return reading;
  }

  return {
    load,
    isReading: () => reading !== null,

    /** For changes that come in quick succession. */
    loadSoon(): void {
      refresh ??= setTimeout(load, REFRESH_PAUSE_MS);
    },

    stop: () => clearTimeout(refresh),
  };
}

export type ChatHistory = ReturnType<typeof createChatHistory>;
