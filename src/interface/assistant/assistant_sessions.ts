import type { ReadableAtom } from 'nanostores';
import type { AssistantSessionSummary } from '../../shared/api/sessions/types';
import { mergePendingApprovals } from '../conversation/approvals/approval_decisions';
import { toastError } from '../design/notify';
import type { AssistantClient } from './assistant_client';
import { type AssistantState, changeMessages } from './assistant_state';
import { historyToAssistantMessages } from './messages/assistant_history';
import { mergeLiveMessagesIntoHistory } from './messages/live_messages';

const REFRESH_PAUSE_MS = 400;

export interface SessionsSurroundings {
  client: AssistantClient;
  state: AssistantState;
  isConnected: ReadableAtom<boolean>;
  /** Keeps the list for the next time that the chat opens. */
  keepSessions(sessions: AssistantSessionSummary[]): void;
  /** What was written before there was a session belongs to the first one. */
  moveDraftTo(sessionId: string): void;
}

/** Which session of the assistant the chat shows, and its stored history. */
export function createAssistantSessions(surroundings: SessionsSurroundings) {
  const { client, state, isConnected } = surroundings;
  let creation: Promise<AssistantSessionSummary> | null = null;
  let reading: Promise<void> | null = null;
  let isOutdated = false;
  let refresh: ReturnType<typeof setTimeout> | undefined;
  /** The session that was shown before there was a connection, until the daemon has confirmed it. */
  let assumedId: string | null = null;

  function showSession(sessionId: string): void {
    const current = state.sessionId.get();
    if (current === sessionId) return;
    if (current === null) surroundings.moveDraftTo(sessionId);
    else state.messages.set([]);
    state.shownSessionId.set(null);
    state.sessionId.set(sessionId);
  }

  /** Callers at the same time get the same session. */
  function createSession(): Promise<AssistantSessionSummary> {
    creation ??= client.createAssistantSession().finally(() => {
      creation = null;
    });
    return creation;
  }

  async function readHistory(): Promise<void> {
    const sessionId = state.sessionId.get();
    if (!sessionId) return;
    const revision = state.contextRevision.get();
    const isCurrent = () => sessionId === state.sessionId.get() && revision === state.contextRevision.get();
    try {
      const [history, approvals] = await Promise.all([
        client.getAssistantHistory({ sessionId }),
        client.getPendingApprovals(sessionId).catch(() => []),
      ]);
      if (!isCurrent()) return;
      changeMessages(state, (shown) =>
        mergePendingApprovals(
          mergeLiveMessagesIntoHistory(historyToAssistantMessages(history), shown),
          approvals,
          sessionId,
        ),
      );
      state.shownSessionId.set(sessionId);
    } catch (error) {
      if (isCurrent()) toastError(error, 'Failed to load assistant history');
    }
  }

  /** Reads the history; a call during a reading has it read once more, since the first may have come too early. */
  function loadHistory(): Promise<void> {
    clearTimeout(refresh);
    refresh = undefined;
    isOutdated = true;
    reading ??= (async () => {
      while (isOutdated) {
        isOutdated = false;
        await readHistory();
      }
      reading = null;
    })();
    return reading;
  }

  return {
    loadHistory,

    /** Shows a session that the window knows from before, without waiting for the daemon. */
    assumeSession(sessionId: string): void {
      assumedId = sessionId;
      showSession(sessionId);
      loadHistory();
    },

    /** For changes that come in quick succession. */
    loadHistorySoon(): void {
      refresh ??= setTimeout(loadHistory, REFRESH_PAUSE_MS);
    },

    /** Shows the latest session, unless the shown one is still there, and reads its history. */
    async loadSessions(): Promise<void> {
      if (!isConnected.get()) return;
      try {
        const listed = await client.listAssistantSessions();
        const sessions = listed.length > 0 ? listed : [await createSession()];
        surroundings.keepSessions(sessions);
        const current = state.sessionId.get();
        const next = sessions.find(({ sessionId }) => sessionId === current) ?? sessions[0];
        if (next) showSession(next.sessionId);
      } catch (error) {
        toastError(error, 'Failed to load assistant sessions');
        return;
      }
      const sessionId = state.sessionId.get();
      const isRead =
        sessionId === assumedId && (reading !== null || state.shownSessionId.get() === sessionId);
      assumedId = null;
      if (!isRead) await loadHistory();
    },

    /** The session for a message; null when none can be had. */
    async ensureSession(): Promise<string | null> {
      const current = state.sessionId.get();
      if (current) return current;
      try {
        showSession((await createSession()).sessionId);
      } catch (error) {
        toastError(error, 'Failed to initialize session');
      }
      return state.sessionId.get();
    },

    stop: () => clearTimeout(refresh),
  };
}

export type AssistantSessions = ReturnType<typeof createAssistantSessions>;
