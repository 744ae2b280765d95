/*
 * Compacts a session on request and lists the compactions that it has. The work itself is done by
 * `compact`, which automatic compaction uses too.
 */
import { CONTEXT_SCHEME_IDS } from '../../shared/api/context_strategy';
import { oneOf, optionalText } from '../common/request_fields';
import { requestedSession } from '../sessions/session_methods';
import type { RouteTable } from '../wire/method_table';
import type { AnswerParts } from './answer_parts';
import { compact } from './compaction';
import { findAnsweringModel } from './summary';

export const compactionRoutes: RouteTable<AnswerParts> = {
  async 'POST /api/v1/sessions/compact'(daemon, call) {
    const request = await call.json();
    const session = requestedSession(daemon, request);
    // Checked after the body has been read, since an answer could begin during that wait. Nothing
    // waits between here and the call of `compact`.
    daemon.chats.refuseWhileBusy(session);
    // Without `fromSeq` the summary reaches up to the last answer, or the one before if that has
    // unread results.
    const compaction = await compact(daemon, session, findAnsweringModel(daemon, session), {
      strategy: request.strategy == null ? 'auto' : oneOf(request, 'strategy', CONTEXT_SCHEME_IDS),
      focus: optionalText(request, 'focus'),
    });
    return { success: true, sessionId: session.sessionId, ...compaction };
  },

  'GET /api/v1/sessions/compactions'(daemon, call) {
    const session = requestedSession(daemon, call.parameters);
    return { sessionId: session.sessionId, compactions: daemon.sessions.history(session).compactions };
  },
};
