import { CONTEXT_SCHEME_IDS } from '../../shared/api/context_strategy';
import { oneOf, optionalText } from '../common/request_fields';
import { estimateTokens, measureContext, NO_DRAFT } from '../models/context_usage';
import { isScripted } from '../providers/scripted_models';
import { requestedSession } from '../sessions/session_methods';
import type { Compaction, SessionHistory } from '../sessions/session_records';
import { newId } from '../state/new_id';
import type { RouteTable } from '../wire/method_table';
import type { AnswerParts } from './answer_parts';
import { describeTask } from './instructions';
import { findAnsweringModel, summarise } from './summary';

const SUMMARY_SHARE = 0.2;

export const compactionRoutes: RouteTable<AnswerParts> = {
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
    const compacted = { ...history, compactions: [compaction] };
    compaction.tokensAfter = measure(compacted);
    daemon.sessions.addCompaction(session, compaction);
    return { success: true, sessionId: session.sessionId, ...compaction };
  },

  'GET /api/v1/sessions/compactions'(daemon, call) {
    const session = requestedSession(daemon, call.parameters);
    return { sessionId: session.sessionId, compactions: daemon.sessions.history(session).compactions };
  },
};
