import { packedRequest, request } from './table_entry';

export const sessionBridge = {
  createSession: request<unknown, unknown>('desktop:session-create'),
  listSessions: request<unknown, unknown>('desktop:session-list'),
  getSessionHistory: request<unknown, unknown>('desktop:session-history'),
  clearSessionContext: request<unknown, unknown>('desktop:clear-session-context'),
  getCurrentTurnContext: packedRequest<[input: unknown], unknown, unknown>(
    'desktop:get-current-turn-context',
    (input) => (typeof input === 'string' ? { sessionId: input } : input),
  ),
  startChat: request<unknown, unknown>('desktop:chat-start'),
  stopChat: request<unknown, unknown>('desktop:chat-stop'),
  steerChat: request<unknown, unknown>('desktop:chat-steer'),
  getPendingApprovals: request<unknown, unknown>('desktop:pending-approvals-list'),
  resolveApproval: request<unknown, unknown>('desktop:resolve-approval'),
};
