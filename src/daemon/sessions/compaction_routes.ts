import { CONTEXT_SCHEME_IDS } from '../../shared/api/context_strategy';
import type { Daemon } from '../daemon';
import { chooseModel } from '../models/choose_model';
import { measureContext } from '../models/context_usage';
import type { RouteTable } from '../server/method_table';
import { oneOf, optionalText } from '../server/request_fields';
import { newId } from '../state/new_id';
import { requestedSession } from './session_methods';
import type { Compaction, SessionRecord } from './session_records';

const SUMMARY_SHARE = 0.2;

/** Sessions whose project is gone: nobody can reach them any more. */
function orphans(daemon: Daemon): SessionRecord[] {
  return daemon.sessions.all().filter((session) => !daemon.canOwnSessions(session.projectId));
}

export const compactionRoutes: RouteTable = {
  /** Replaces what the model is given of the conversation by a summary; the history itself stays. */
  async 'POST /api/v1/sessions/compact'(daemon, call) {
    const request = await call.json();
    const session = requestedSession(daemon, request);
    const history = daemon.sessions.history(session);
    const { model } = chooseModel(daemon, {});
    const noDraft = { text: '', attachmentCount: 0 };
    const before = measureContext(model, history, noDraft);
    const fixed = measureContext(model, null, noDraft);
    const compaction: Compaction = {
      id: newId('cmp'),
      createdAtUnixMs: Date.now(),
      strategy: request.strategy == null ? 'auto' : oneOf(request, 'strategy', CONTEXT_SCHEME_IDS),
      focus: optionalText(request, 'focus'),
      tokensBefore: before.usedTokens,
      tokensAfter: 0,
      fromSeq: history.nextSeq,
      summaryTokens: Math.ceil((before.usedTokens - fixed.usedTokens) * SUMMARY_SHARE),
    };
    const compacted = { ...history, compactions: [compaction] };
    compaction.tokensAfter = measureContext(model, compacted, noDraft).usedTokens;
    daemon.sessions.addCompaction(session, compaction);
    return { success: true, sessionId: session.sessionId, ...compaction };
  },

  'GET /api/v1/sessions/compactions'(daemon, call) {
    const session = requestedSession(daemon, call.parameters);
    return { sessionId: session.sessionId, compactions: daemon.sessions.history(session).compactions };
  },

  async 'POST /api/v1/sessions/gc'(daemon, call) {
    const isDryRun = (await call.json()).dryRun !== false;
    const sessions = orphans(daemon);
    const report = {
      dryRun: isDryRun,
      deletedSessions: sessions.length,
      deletedMessages: 0,
      reclaimedBytes: 0,
    };
    for (const session of sessions) {
      report.deletedMessages += daemon.sessions.history(session).messages.length;
      report.reclaimedBytes += daemon.sessions.historyBytes(session);
      if (!isDryRun) daemon.removeSession(session);
    }
    return report;
  },
};
