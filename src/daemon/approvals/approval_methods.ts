/*
 * Lets a client list the open approvals and answer one of them, by passing the request's fields on
 * to the desk.
 */
import { oneOf, optionalText } from '../common/request_fields';
import type { MethodTable } from '../wire/method_table';
import type { ApprovalDesk } from './approval_desk';

interface Parts {
  approvals: ApprovalDesk;
}

export const approvalMethods: MethodTable<Parts> = {
  GetPendingApprovals: (daemon, request) => ({
    items: daemon.approvals.list(optionalText(request, 'sessionId')),
  }),

  /** Only a request that says yes in both its members lets the tool run. */
  ResolveApproval(daemon, request) {
    // `approved` can only turn a yes into a no: 'approved' with `approved: false` is denied, and
    // 'denied' with `approved: true` stays denied. Left out, it changes nothing.
    const isApproved =
      oneOf(request, 'decision', ['approved', 'denied']) === 'approved' && request.approved !== false;
    const ids = { approvalId: optionalText(request, 'approvalId'), callId: optionalText(request, 'callId') };
    // Both ids come from the call that was found, so the answer names both even if the request
    // gave one.
    const { approvalId, callId } = daemon.approvals.resolve(ids, {
      isApproved,
      reason: optionalText(request, 'reason'),
    });
    return { success: true, approvalId, callId, decision: isApproved ? 'approved' : 'denied' };
  },
};
