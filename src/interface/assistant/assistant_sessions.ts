import type { ReadableAtom } from 'nanostores';
import type { AssistantSessionSummary } from '../../shared/api/sessions/types';
import type { createAssistantSession, listAssistantSessions } from '../data/session_operations';
import type { SessionChat } from '../session_chat/session_chat';
import { createReadRepeats } from '../stores/read_repeats';
import type { BilingualText } from '../texts/bilingual_text';

const SESSIONS: BilingualText = { zh: '助理会话', en: 'the assistant’s conversations' };

interface SessionsSurroundings {
  client: {
    listAssistantSessions: typeof listAssistantSessions;
    createAssistantSession: typeof createAssistantSession;
  };
  chat: Pick<SessionChat, 'state' | 'history'>;
  isConnected: ReadableAtom<boolean>;
  /** Keeps the list for the next time that the chat opens. */
  keepSessions(sessions: AssistantSessionSummary[]): void;
  /** Says what couldn't be read, where that concerns the user. */
  tellUnread(what: BilingualText, failure: unknown): void;
}

/** Finds the session of the assistant that the chat shows. */
export function createAssistantSessions(surroundings: SessionsSurroundings) {
  const { client, isConnected } = surroundings;
  const { state, history } = surroundings.chat;
  let creation: Promise<AssistantSessionSummary> | null = null;
  /** The session that was shown before there was a connection, until the daemon has confirmed it. */
  let assumedId: string | null = null;

  function showSession(sessionId: string): void {
    const current = state.sessionId.get();
    if (current === sessionId) return;
    if (current !== null) state.messages.set([]);
    history.forget();
    state.sessionId.set(sessionId);
  }

  /** Callers at the same time get the same session. */
  function createSession(): Promise<AssistantSessionSummary> {
    creation ??= client.createAssistantSession().finally(() => {
      creation = null;
    });
    return creation;
  }

  /** Shows the latest session, unless the shown one is still there. */
  async function findSession(): Promise<void> {
    const listed = await client.listAssistantSessions();
    const sessions = listed.length > 0 ? listed : [await createSession()];
    surroundings.keepSessions(sessions);
    const current = state.sessionId.get();
    const next = sessions.find(({ sessionId }) => sessionId === current) ?? sessions[0];
    if (next) showSession(next.sessionId);
  }

  /** The same, and reads its history. */
  async function loadSessions(): Promise<void> {
    if (!isConnected.get()) return;
    try {
      await findSession();
    } catch (error) {
      if (repeats.noteFailure()) surroundings.tellUnread(SESSIONS, error);
      return;
    }
    repeats.end();
    const sessionId = state.sessionId.get();
    const isRead = sessionId === assumedId && (history.isReading() || history.pages.get().isRead);
    assumedId = null;
    if (!isRead) await history.load();
  }

  const repeats = createReadRepeats(state.sessionId, loadSessions);

  return {
    /** Shows a session that the window knows from before, without waiting for the daemon. */
    assumeSession(sessionId: string): void {
      assumedId = sessionId;
      showSession(sessionId);
      void history.load();
    },

    loadSessions,

    /** The session for a message; null when none can be had. */
    async ensureSession(): Promise<string | null> {
      const current = state.sessionId.get();
      if (current) return current;
      try {
        await findSession();
      } catch (error) {
        surroundings.tellUnread(SESSIONS, error);
      }
      return state.sessionId.get();
    },
  };
}
