import type { JsonRecord } from '../../shared/api/json_record';
import { ASSISTANT_PROJECT_ID } from '../../shared/api/sessions/assistant_records';
import { inSystemLanguage } from '../common/language';
import { notFound } from '../common/refusal';
import { optionalName, optionalNumber, optionalText, requiredText } from '../common/request_fields';
import type { MethodTable } from '../wire/method_table';
import type { SessionRecord, StoredMessage } from './session_records';
import type { SessionStore } from './session_store';

interface Parts {
  awaitArrival(session: SessionRecord): Promise<unknown> | undefined;
  canOwnSessions(projectId: string): boolean;
  chats: {
    refuseWhileBusy(session: SessionRecord): void;
    draftOf(session: SessionRecord): StoredMessage[];
  };
  clearSession(session: SessionRecord): void;
  removeSession(session: SessionRecord): void;
  sessions: SessionStore;
}

const newSession = { zh: '新会话', en: 'New conversation' };
const LARGEST_PAGE = 100;

/** The session that a request names by `sessionId` and, when it says so, `projectId`. */
export function requestedSession(daemon: { sessions: SessionStore }, request: JsonRecord): SessionRecord {
  return daemon.sessions.require(requiredText(request, 'sessionId'), optionalText(request, 'projectId'));
}

/**
 * Clients don't get what a model's service sent along beside a call: it may be longer than all that was said, and
 * only concerns the service.
 */
const forClients = ({ orderedParts, ...message }: StoredMessage): StoredMessage => ({
  ...message,
  ...(orderedParts && {
    orderedParts: orderedParts.map((part) => (part.type === 'tool' ? { ...part, made: undefined } : part)),
  }),
});

export const sessionMethods: MethodTable<Parts> = {
  CreateSession(daemon, request) {
    const projectId = requiredText(request, 'projectId');
    if (!daemon.canOwnSessions(projectId)) {
      throw notFound({ zh: '项目', en: 'Project' }, projectId);
    }
    return daemon.sessions.create(projectId, optionalName(request, 'title') ?? inSystemLanguage(newSession));
  },

  /** The assistant's page opens the first session of its list, the other screens go on with the last. */
  GetSessions(daemon, request) {
    const projectId = requiredText(request, 'projectId');
    const sessions = daemon.sessions.list(projectId);
    if (projectId === ASSISTANT_PROJECT_ID) {
      sessions.sort((left, right) => right.updatedAtUnixMs - left.updatedAtUnixMs);
    }
    return { sessions };
  },

  DeleteSession(daemon, request) {
    const session = requestedSession(daemon, request);
    daemon.chats.refuseWhileBusy(session);
    daemon.removeSession(session);
    return { success: true, sessionId: session.sessionId };
  },

  /**
   * The newest page, or the page before `beforeCursor`; a cursor is the place of a page's first message. Without a
   * limit, everything.
   */
  GetSessionHistory(daemon, request) {
    const session = requestedSession(daemon, request);
    const { messages, revision } = daemon.sessions.history(session);
    const limit = optionalNumber(request, 'limit');
    const cursor = optionalText(request, 'beforeCursor');
    const older = cursor === null ? messages : messages.filter((message) => message.seq < Number(cursor));
    const size = limit === null ? older.length : Math.min(LARGEST_PAGE, Math.max(1, Math.floor(limit)));
    const page = older.slice(-size);
    const hasMore = older.length > page.length;
    const draft = cursor === null ? daemon.chats.draftOf(session) : [];
    return {
      sessionId: session.sessionId,
      messages: [...page, ...draft].map(forClients),
      revision,
      hasMore,
      nextCursor: hasMore ? String(page[0]?.seq) : null,
    };
  },

  async ClearSessionContext(daemon, request) {
    const session = requestedSession(daemon, request);
    await daemon.awaitArrival(session);
    daemon.chats.refuseWhileBusy(session);
    daemon.clearSession(session);
    return {
      success: true,
      sessionId: session.sessionId,
      revision: daemon.sessions.history(session).revision,
    };
  },
};
