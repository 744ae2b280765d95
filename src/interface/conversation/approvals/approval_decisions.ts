/*
 * Keeps the approvals in a conversation in step with the user's decisions and with what the daemon
 * still waits for. A decision is applied to the messages ahead of the daemon's answer and can be
 * withdrawn again, while pending approvals are merged into the question already there or added to
 * a fitting answer. These functions change no message in place: they return new objects where
 * something differs and keep the old ones elsewhere, so comparing references shows what changed.
 * Sending the decision is separate and touches no messages.
 */
import { isRecord } from '../../../shared/api/json_record';
import type { ApprovalDecision, PendingApproval } from '../../../shared/api/sessions/types';
import { resolveApproval } from '../../data/session_operations';
import {
  type ChatMessage,
  type MessagePart,
  makeChatMessage,
  makeMessagePart,
  type ToolApprovalPart,
  type ToolCallPart,
} from '../../messages/records/chat_message';
import { toIsoTime } from '../../messages/records/iso_time';
import { changeEach } from '../../messages/records/message_parts';
import { isApproval, isToolCall } from '../../messages/records/message_reading';
import { suspendCall } from '../../messages/tools/waiting_call';

/**
 * Either id may be missing or empty, and then it matches nothing; otherwise two parts without ids
 * would count as the same call.
 */
type Ids = { approvalId?: string | null; callId?: string | null };

/** Only the question about a call knows the approval's own id. */
const isOfCall = (part: MessagePart, { approvalId, callId }: Ids): part is ToolApprovalPart | ToolCallPart =>
  (isApproval(part) && Boolean(approvalId) && part.approvalId === approvalId) ||
  ((isApproval(part) || isToolCall(part)) && Boolean(callId) && part.callId === callId);

const changePartsOf = (message: ChatMessage, change: (part: MessagePart) => MessagePart): ChatMessage => {
  // Relies on changeEach returning the same array when no part was replaced, which lets an
  // untouched message keep its identity.
  const parts = changeEach(message.parts, change);
  return parts === message.parts ? message : { ...message, parts };
};

/** The conversation as if the daemon had confirmed the user's decision already. */
export function applyApprovalDecision(
  messages: readonly ChatMessage[],
  { callId, approvalId, decision }: Pick<ApprovalDecision, 'callId' | 'approvalId' | 'decision'>,
): readonly ChatMessage[] {
  const ids = { callId: callId.trim(), approvalId: approvalId?.trim() };
  const decide = (part: MessagePart): MessagePart => {
    if (!isOfCall(part, ids)) return part;
    if (part.type === 'tool-approval') {
      // A repeated decision returns the same part, so applying it twice changes nothing.
      const isDecided = part.state === decision && part.approvalDecision === decision;
      return isDecided ? part : { ...part, state: decision, approvalDecision: decision };
    }
    // A call that has moved on, for example to running, keeps its state; a late decision must not
    // set it back.
    if (part.type !== 'tool-call' || part.state !== 'pending_approval') return part;
    return { ...part, state: decision === 'approved' ? 'running' : 'denied' };
  };
  return changeEach(messages, (message) => changePartsOf(message, decide));
}

/** The conversation without a decision that the daemon has never heard of; in a turn that is over it has no use. */
export function withdrawApprovalDecision(
  messages: readonly ChatMessage[],
  { callId, approvalId }: Pick<ApprovalDecision, 'callId' | 'approvalId'>,
): readonly ChatMessage[] {
  const ids = { callId: callId.trim(), approvalId: approvalId?.trim() };
  return changeEach(messages, (message) => {
    // Looks for the question first: a message that holds just the call, without an approval part,
    // stays as it is.
    const hasApproval = message.parts.some((part) => part.type === 'tool-approval' && isOfCall(part, ids));
    if (!hasApproval) return message;
    // While the turn is streaming the question opens again; in any other status nobody waits for
    // the answer, so question and call both end as canceled.
    const state = message.status === 'streaming' ? 'pending_approval' : 'canceled';
    return changePartsOf(message, (part) => {
      if (!isOfCall(part, ids)) return part;
      return part.type === 'tool-approval' ? { ...part, state, approvalDecision: null } : { ...part, state };
    });
  });
}

/** Puts the approvals that the daemon waits for into the conversation, wherever the stream hasn't done so. */
export function mergePendingApprovals(
  messages: readonly ChatMessage[],
  approvals: readonly PendingApproval[],
  sessionId?: string | null,
): readonly ChatMessage[] {
  // An approval is left out only when both session ids are known and differ. The rest are merged
  // one after another, each into the result of the one before: in an empty conversation the first
  // creates an answer and the second joins it.
  return approvals
    .filter((approval) => !approval.sessionId || !sessionId || approval.sessionId === sessionId)
    .reduce(mergeApproval, messages);
}

function mergeApproval(messages: readonly ChatMessage[], approval: PendingApproval): readonly ChatMessage[] {
  const isKnown = (part: MessagePart): part is ToolApprovalPart =>
    isApproval(part) && isOfCall(part, approval);
  // A question that is already there is completed where it stands, since adding it again would ask
  // the user twice.
  if (messages.some(({ parts }) => parts.some(isKnown))) {
    const fill = (part: MessagePart) => (isKnown(part) ? fillApproval(part, approval) : part);
    return changeEach(messages, (message) => changePartsOf(message, fill));
  }
  const index = indexOfAsker(messages, approval);
  // With no answer in the conversation the index is -1, which reads as undefined here and leads to
  // a new message at the end.
  const message = messages[index];
  return message
    ? messages.with(index, { ...message, parts: withApproval(message, approval) })
    : [...messages, makeAsker(approval)];
}

function fillApproval(part: ToolApprovalPart, approval: PendingApproval): ToolApprovalPart {
  // Empty text and an empty object both count as no arguments, so the approval's own may replace
  // them.
  const hasArguments = part.argumentsJson !== '' && part.argumentsJson !== '{}';
  // What the part already holds wins; the approval only fills gaps. An empty id or hash is a gap,
  // whereas an empty reason is kept, since only null and undefined give way there.
  const filled = makeMessagePart({
    ...part,
    approvalId: part.approvalId || approval.approvalId,
    sessionId: part.sessionId || approval.sessionId,
    argumentsHash: part.argumentsHash || approval.argumentsHash,
    argumentsJson: hasArguments ? part.argumentsJson : approval.argumentsJson || part.argumentsJson,
    reason: part.reason ?? approval.reason,
    target: part.target ?? targetOf(approval),
  });
  const names = ['approvalId', 'sessionId', 'argumentsHash', 'argumentsJson', 'reason', 'target'] as const;
  // Null and undefined count as equal, so a gap that stays a gap is no change and the old part is
  // returned.
  return names.some((name) => (filled[name] ?? null) !== (part[name] ?? null)) ? filled : part;
}

const targetOf = ({ target }: PendingApproval) => (isRecord(target) ? target : null);

/** The answer of the approval's turn, else the latest one. */
function indexOfAsker(messages: readonly ChatMessage[], { turnId }: PendingApproval): number {
  const isAnswer = ({ role }: ChatMessage) => role === 'assistant';
  const ofTurn = turnId
    ? messages.findIndex(
        (message) => isAnswer(message) && (message.turnId === turnId || message.id === turnId),
      )
    : -1;
  // A turn id that matches no answer falls back on the latest one, just like a missing turn id.
  return ofTurn < 0 ? messages.findLastIndex(isAnswer) : ofTurn;
}

const withApproval = (
  message: Pick<ChatMessage, 'id' | 'parts'>,
  approval: PendingApproval,
): readonly MessagePart[] =>
  suspendCall(message, {
    ...approval,
    callId: approval.callId || approval.approvalId || '',
    target: targetOf(approval),
  });

/** An answer that holds nothing but an approval, for a conversation without any answer. */
function makeAsker(approval: PendingApproval): ChatMessage {
  // Built from the turn, or else the approval, so the same approval gets the same message id
  // whenever this is made anew.
  const id = `asst_appr_${approval.turnId || approval.approvalId}`;
  return {
    ...makeChatMessage({
      id,
      role: 'assistant',
      parts: withApproval({ id, parts: [] }, approval),
      createdAt: toIsoTime(approval.createdAtUnixMs),
      status: 'streaming',
      turnId: approval.turnId ?? null,
    }),
    sessionId: approval.sessionId ?? null,
  };
}

/** Sends the decision to the daemon; rejects when that fails. */
export function submitApprovalDecision({ approvalId, callId, decision, reason }: ApprovalDecision) {
  // Empty ids and an empty reason are left out of the request altogether instead of being sent as
  // blanks.
  return resolveApproval({
    ...(approvalId && { approvalId }),
    ...(callId && { callId }),
    approved: decision === 'approved',
    decision,
    ...(reason && { reason }),
  });
}
