/** A tool call that waits for the user's word, as the daemon lists it. */
export interface PendingApproval {
  approvalId?: string;
  callId?: string;
  sessionId?: string;
  turnId?: string;
  toolName?: string;
  argumentsJson?: string;
  argumentsHash?: string;
  reason?: string;
  target?: unknown;
  createdAtUnixMs?: number;
}

/** The user's answer, as the screens pass it on. */
export interface ApprovalDecision {
  callId: string;
  approvalId?: string | null;
  runId: string;
  decision: 'approved' | 'denied';
  reason?: string;
}

/** The user's answer, as the bridge takes it: one of the two ids is enough. */
export interface ResolveApprovalInput {
  approvalId?: string;
  callId?: string;
  decision?: ApprovalDecision['decision'];
  approved?: boolean;
  reason?: string;
}
