/*
 * Reads and changes sessions through the bridge: lists, history, approvals, compaction and storage
 * clean-up, for project and assistant sessions. The reads that may be asked for by several callers
 * at once go through withSingleFlightTimeout, each with its own module-wide flights and a key
 * built from its input. The remaining functions call the bridge directly. They differ in how they
 * treat a missing member: some give an empty answer, others hand it to one of the failure helpers,
 * so a caller cannot expect one behaviour throughout.
 */
import type { JsonRecord } from '../../shared/api/json_record';
import type {
  CompactionResult,
  CompactSessionInput,
  SessionStorageGcInput,
  SessionStorageGcResult,
} from '../../shared/api/model_records';
import type {
  AssistantHistory,
  AssistantSessionSummary,
  PendingApproval,
  SessionHistoryInput,
  SessionHistoryPage,
  SessionRecord,
  SessionScope,
} from '../../shared/api/sessions/types';
import { isDesktopBridgeAvailable, plainSnapshot } from './bridge_access';
import {
  bridgeNotAvailable,
  bridgeUnavailable,
  findRequest,
  memberUnavailable,
  refusal,
  requestOperation,
  requireRequest,
} from './bridge_operation';
import { createFlights, withSingleFlightTimeout } from './shared_reads';

export const SESSION_HISTORY_INITIAL_LIMIT = 40;

/**
 * Used for project session lists and history pages; the assistant reads pass no options of their
 * own.
 */
const SESSION_RETRY_DELAYS = [400];

/**
 * One set of flights for each type of answer. They live as long as the module, so callers in
 * different places can share a read.
 */
const sessionLists = createFlights<SessionRecord[]>();
const historyPages = createFlights<SessionHistoryPage>();
const assistantSessionLists = createFlights<AssistantSessionSummary[]>();
const assistantHistories = createFlights<AssistantHistory>();

export const createSession = requestOperation('createSession', bridgeNotAvailable);
export const clearSessionContext = requestOperation('clearSessionContext', bridgeNotAvailable);
export const createAssistantSession = requestOperation('createAssistantSession', memberUnavailable);

export async function listSessions(input: { projectId: string }): Promise<SessionRecord[]> {
  // The project id is trimmed for the key only; the request gets the input as it came.
  return withSingleFlightTimeout(
    sessionLists,
    `listSessions:${input.projectId.trim()}`,
    () => requireRequest('listSessions', bridgeNotAvailable)(input),
    { timeoutMs: 5000, retryDelays: SESSION_RETRY_DELAYS },
  );
}

/** The newest page, or the one before a cursor. Callers of the same page share the first caller's limit. */
export async function getSessionHistory(input: SessionHistoryInput): Promise<SessionHistoryPage> {
  // A missing or empty cursor means the newest page, keyed 'tail'. The limit is left out of the
  // key, so it does not separate two reads of one page. The default of 40 applies to a limit that
  // is null or undefined, while 0 is passed on.
  const page = input.beforeCursor ? input.beforeCursor.trim() : 'tail';
  return withSingleFlightTimeout(
    historyPages,
    `getSessionHistory:${input.projectId.trim()}:${input.sessionId.trim()}:${page}`,
    () =>
      requireRequest(
        'getSessionHistory',
        bridgeNotAvailable,
      )({
        ...input,
        limit: input.limit ?? SESSION_HISTORY_INITIAL_LIMIT,
      }),
    { timeoutMs: 8000, retryDelays: SESSION_RETRY_DELAYS },
  );
}

export async function listAssistantSessions(): Promise<AssistantSessionSummary[]> {
  // A missing member means an empty list here, whereas getAssistantHistory passes
  // memberUnavailable for the same case.
  if (!findRequest('listAssistantSessions')) return [];
  return withSingleFlightTimeout(assistantSessionLists, 'listAssistantSessions', () =>
    requireRequest('listAssistantSessions')(),
  );
}

export async function getAssistantHistory(input: { sessionId: string }): Promise<AssistantHistory> {
  return withSingleFlightTimeout(assistantHistories, `getAssistantHistory:${input.sessionId.trim()}`, () =>
    requireRequest('getAssistantHistory', memberUnavailable)(input),
  );
}

/** The present work of the members of a project group's session. */
export async function getTeamActivity(scope: SessionScope): Promise<JsonRecord | null> {
  // Two absences are kept apart: no bridge at all goes to bridgeUnavailable, while a bridge
  // without this member gives null, as does an undefined answer.
  if (!isDesktopBridgeAvailable()) return bridgeUnavailable('getTeamActivity');
  return (await findRequest('getTeamActivity')?.(scope)) ?? null;
}

/** The approvals that a session waits for, or those of every session. */
export async function getPendingApprovals(sessionId?: string): Promise<PendingApproval[]> {
  const read = findRequest('getPendingApprovals');
  if (!read) return [];
  // An empty session id counts as none and reads the approvals of every session. The call then has
  // no argument at all, not one with an undefined id.
  return sessionId ? read({ sessionId }) : read();
}

export const resolveApproval = requestOperation(
  'resolveApproval',
  refusal('resolveApproval bridge unavailable'),
);

export async function compactSession(input: CompactSessionInput): Promise<CompactionResult> {
  return requireRequest('compactSession')(plainSnapshot(input));
}

export async function getSessionCompactions(input: {
  sessionId: string;
  agentId?: string;
}): Promise<JsonRecord[] | JsonRecord> {
  return requireRequest('getSessionCompactions')(plainSnapshot(input));
}

export async function runSessionStorageGc(input?: SessionStorageGcInput): Promise<SessionStorageGcResult> {
  // The member is looked up before the input is touched. Without input it is called with no
  // argument, so plainSnapshot never gets undefined.
  const collect = requireRequest('runSessionStorageGc');
  return input ? collect(plainSnapshot(input)) : collect();
}

export const previewContextStats = requestOperation('previewContextStats', bridgeUnavailable);
