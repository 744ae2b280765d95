/*
 * Holds tool calls in memory until they are decided, and hands each answer back through a promise.
 * `submit` files a call under a new id and returns without waiting; `resolve` later finds the
 * entry and settles its promise. An entry leaves the map when it is decided or when its signal
 * aborts, so `list` shows only what is still open.
 */
import type { JsonRecord } from '../../shared/api/json_record';
import { Refusal } from '../common/refusal';
import { newId } from '../state/new_id';

export interface PendingApproval {
  approvalId: string;
  callId: string;
  sessionId: string;
  turnId: string;
  toolName: string;
  argumentsJson: string;
  reason: string;
  /** The effect that the call would have, where that is known. */
  target?: JsonRecord;
  createdAtUnixMs: number;
}

export interface Decision {
  isApproved: boolean;
  reason: string | null;
}

interface WaitingCall {
  approval: PendingApproval;
  decide(decision: Decision): void;
}

/** The tool calls that wait for the user's word. */
export class ApprovalDesk {
  private readonly waiting = new Map<string, WaitingCall>();

  list(sessionId: string | null): PendingApproval[] {
    return [...this.waiting.values()]
      .map(({ approval }) => approval)
      .filter((approval) => sessionId === null || approval.sessionId === sessionId);
  }

  /** Puts a call on the desk. The decision fails when the turn ends before the user has answered. */
  submit(
    call: Omit<PendingApproval, 'approvalId' | 'createdAtUnixMs'>,
    signal: AbortSignal,
  ): { approval: PendingApproval; decision: Promise<Decision> } {
    const approval = { ...call, approvalId: newId('apr'), createdAtUnixMs: Date.now() };
    // The executor runs at once, so the call is already in the map when `submit` returns.
    const decision = new Promise<Decision>((resolve, reject) => {
      const abandon = () => {
        this.waiting.delete(approval.approvalId);
        reject(signal.reason);
      };
      this.waiting.set(approval.approvalId, {
        approval,
        decide: (answer) => {
          // Otherwise the signal would hold on to `abandon` and run it on a later abort, though
          // the call is long decided.
          signal.removeEventListener('abort', abandon);
          this.waiting.delete(approval.approvalId);
          resolve(answer);
        },
      });
      signal.addEventListener('abort', abandon, { once: true });
    });
    return { approval, decision };
  }

  resolve(ids: { approvalId: string | null; callId: string | null }, decision: Decision): PendingApproval {
    // One matching id is enough, and a null id matches nothing, since an approval holds strings in
    // both. If several calls match, the one submitted first is taken.
    const call = [...this.waiting.values()].find(
      ({ approval }) => approval.approvalId === ids.approvalId || approval.callId === ids.callId,
    );
    if (!call)
      throw new Refusal('not_found', {
        zh: '没有等待这项审批的工具调用。',
        en: 'No tool call waits for this approval.',
      });
    // This also takes the entry out of the map, so a second answer to the same approval ends in
    // `not_found`.
    call.decide(decision);
    return call.approval;
  }
}
