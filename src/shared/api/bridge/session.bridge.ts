import type { JsonRecord } from '../json_record';
import type {
  ClearedSessionContext,
  PendingApproval,
  ResolveApprovalInput,
  SessionHistoryInput,
  SessionHistoryPage,
  SessionRecord,
  SessionScope,
  StartChatInput,
  SteerChatAnswer,
  SteerChatInput,
} from '../sessions/types';
import { byDaemon, packedRequest, request } from './table_entry';

export const sessionBridge = {
  createSession: byDaemon(
    request<{ projectId: string }, SessionRecord>('desktop:session-create', 'unannounced'),
  ),
  listSessions: byDaemon(request<{ projectId: string }, SessionRecord[]>('desktop:session-list', 'reads')),
  getSessionHistory: byDaemon(
    request<SessionHistoryInput, SessionHistoryPage>('desktop:session-history', 'reads'),
  ),
  clearSessionContext: byDaemon(
    request<SessionScope, ClearedSessionContext>('desktop:clear-session-context', 'announced'),
  ),
  /** The whole context of the session's current turn as the daemon captured it. */
  getCurrentTurnContext: packedRequest<
    [session: string | { sessionId: string }],
    { sessionId: string },
    JsonRecord | null
  >('desktop:get-current-turn-context', 'reads', (session) =>
    typeof session === 'string' ? { sessionId: session } : session,
  ),
  startChat: request<StartChatInput, void>('desktop:chat-start', 'announced'),
  /** Takes a request id, or `team:` and a session id for a turn that began elsewhere. */
  stopChat: request<string, void>('desktop:chat-stop', 'announced'),
  steerChat: request<SteerChatInput, SteerChatAnswer>('desktop:chat-steer', 'announced'),
  /** Without a session, the approvals of every session. */
  getPendingApprovals: request<string | { sessionId?: string } | undefined, PendingApproval[]>(
    'desktop:pending-approvals-list',
    'reads',
  ),
  resolveApproval: request<ResolveApprovalInput, JsonRecord>('desktop:resolve-approval', 'announced'),
};
