import type { MethodTable } from '../server/method_table';
import { optionalNumber, optionalText, requiredText } from '../server/request_fields';

const PAGE_SIZE = 40;
const LARGEST_PAGE = 100;

export const sessionMethods: MethodTable = {
  CreateSession(daemon, request) {
    const projectId = requiredText(request, 'projectId');
    daemon.projects.requireOwner(projectId);
    return daemon.sessions.create(projectId, optionalText(request, 'title') ?? '新会话');
  },

  GetSessions(daemon, request) {
    return { sessions: daemon.sessions.list(requiredText(request, 'projectId')) };
  },

  DeleteSession(daemon, request) {
    const session = daemon.sessions.require(
      requiredText(request, 'sessionId'),
      optionalText(request, 'projectId'),
    );
    daemon.sessions.remove(session);
    return { success: true, sessionId: session.sessionId };
  },

  /** The newest page, or the page before `beforeCursor`; a cursor is the place of a page's first message. */
  GetSessionHistory(daemon, request) {
    const session = daemon.sessions.require(
      requiredText(request, 'sessionId'),
      optionalText(request, 'projectId'),
    );
    const { messages, revision } = daemon.sessions.history(session);
    const limit = Math.min(
      LARGEST_PAGE,
      Math.max(1, Math.floor(optionalNumber(request, 'limit') ?? PAGE_SIZE)),
    );
    const before = Number(optionalText(request, 'beforeCursor') ?? Number.POSITIVE_INFINITY);
    const older = messages.filter((message) => message.seq < before);
    const page = older.slice(-limit);
    const hasMore = older.length > page.length;
    return {
      sessionId: session.sessionId,
      messages: page,
      revision,
      hasMore,
      nextCursor: hasMore ? String(page[0]?.seq) : null,
    };
  },
};
