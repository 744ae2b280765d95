/*
 * Shortens what a model is given of a session, lists the compactions of a session, and clears out
 * sessions that no project owns. Compacting runs in a fixed order: refuse a busy session, note
 * where the history ends, wait for the summary, measure before and after, then store the record.
 * The history is only read for this; the new record is added beside it.
 */
import { CONTEXT_SCHEME_IDS } from '../../shared/api/context_strategy';
import type { Daemon } from '../daemon';
import { describeTask } from '../model_answers/instructions';
import { findAnsweringModel, summarise } from '../model_answers/summary';
import { estimateTokens, measureContext, NO_DRAFT } from '../models/context_usage';
import { isScripted } from '../models/model_catalog';
import type { RouteTable } from '../server/method_table';
import { oneOf, optionalText } from '../server/request_fields';
import { newId } from '../state/new_id';
import { requestedSession } from './session_methods';
import type { Compaction, SessionHistory, SessionRecord } from './session_records';

/**
 * Estimates the size of a summary when summarise gives no text. If the context holds 1100 tokens
 * and 100 of them remain without a history, the estimate is 1000 * 0.2 = 200.
 */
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
    daemon.chats.refuseWhileBusy(session);
    const focus = optionalText(request, 'focus');
    const chosen = findAnsweringModel(daemon, session);
    const history = daemon.sessions.history(session);
    // The conversation may go on while the summary is being written.
    const fromSeq = history.nextSeq;
    const summary = await summarise(daemon, session, chosen, focus);
    const instructions = isScripted(chosen.model) ? undefined : describeTask(daemon, session);
    // Given null, it measures what is used without any conversation, so the difference to
    // tokensBefore is the share of the history alone.
    const measure = (measured: SessionHistory | null) =>
      measureContext(chosen.model, measured, NO_DRAFT, instructions).usedTokens;
    const tokensBefore = measure(history);
    const compaction: Compaction = {
      id: newId('cmp'),
      createdAtUnixMs: Date.now(),
      strategy: request.strategy == null ? 'auto' : oneOf(request, 'strategy', CONTEXT_SCHEME_IDS),
      focus,
      tokensBefore,
      tokensAfter: 0,
      fromSeq,
      summaryTokens: summary
        ? estimateTokens(summary)
        : Math.ceil((tokensBefore - measure(null)) * SUMMARY_SHARE),
      ...(summary && { summary }),
    };
    // A copy with the new compaction as its only one, so that the effect can be measured before
    // anything is stored. It holds the same compaction object, whose tokensAfter is still 0 during
    // the measurement and must be filled in before addCompaction and the answer use it.
    const compacted = { ...history, compactions: [compaction] };
    compaction.tokensAfter = measure(compacted);
    daemon.sessions.addCompaction(session, compaction);
    return { success: true, sessionId: session.sessionId, ...compaction };
  },

  'GET /api/v1/sessions/compactions'(daemon, call) {
    const session = requestedSession(daemon, call.parameters);
    return { sessionId: session.sessionId, compactions: daemon.sessions.history(session).compactions };
  },

  async 'POST /api/v1/sessions/gc'(daemon, call) {
    // Only a literal false deletes: a missing field, 0 or the text 'false' all leave it at a
    // report.
    const isDryRun = (await call.json()).dryRun !== false;
    const sessions = orphans(daemon);
    const report = {
      dryRun: isDryRun,
      deletedSessions: sessions.length,
      deletedMessages: 0,
      reclaimedBytes: 0,
    };
    for (const session of sessions) {
      // Messages and bytes are counted before the removal, while the history is still there to
      // read; a dry run counts the same way.
      report.deletedMessages += daemon.sessions.history(session).messages.length;
      report.reclaimedBytes += daemon.sessions.historyBytes(session);
      if (!isDryRun) daemon.removeSession(session);
    }
    return report;
  },
};
