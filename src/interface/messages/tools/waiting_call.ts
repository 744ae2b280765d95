/*
 * Puts a tool call on hold in a message's parts and adds the question whether it may run. Both are
 * found by the call's id, so a request that comes again updates its parts in place instead of
 * adding them twice. The given list is left unchanged and a new one is returned.
 */
import type { JsonRecord } from '../../../shared/api/json_record';
import {
  type ChatMessage,
  type MessagePart,
  makeMessagePart,
  type ToolApprovalPart,
  type ToolCallPart,
} from '../records/chat_message';
import { finalizeStreamingParts, type ServingModel } from '../records/message_parts';
import { isApproval, isToolCall } from '../records/message_reading';

/** A call that waits for the user's word, as the daemon tells of it: in the turn's stream, or when it is asked. */
export interface ApprovalRequest extends ServingModel {
  callId: string;
  approvalId?: string | null;
  toolName?: string | null;
  argumentsJson?: string | null;
  argumentsHash?: string | null;
  sessionId?: string | null;
  reason?: string | null;
  target?: JsonRecord | null;
  createdAtUnixMs?: number;
}

/** The message's parts with the call on hold and the question about it, which may have been asked before. */
export function suspendCall(
  { id, parts }: Pick<ChatMessage, 'id' | 'parts'>,
  request: ApprovalRequest,
): readonly MessagePart[] {
  const { callId } = request;
  const call = parts.filter(isToolCall).find((part) => part.callId === callId);
  const question = parts.filter(isApproval).find((part) => part.callId === callId);
  // The call is placed before the question, so that when both are new the question stands after
  // its call.
  const suspended = putPart(parts, call, holdCall(request, call));
  // A question that is still open stays as it is. One that was answered is asked anew in its old
  // place.
  const isAsked = question?.state === 'pending_approval' && !question.approvalDecision;
  return isAsked ? suspended : putPart(suspended, question, askAbout(request, id, question));
}

function putPart(
  parts: readonly MessagePart[],
  known: MessagePart | undefined,
  part: MessagePart,
): readonly MessagePart[] {
  // The known part has to be a member of this very list, as indexOf goes by identity. Streaming
  // parts are only finished when a new part is added after them.
  return known ? parts.with(parts.indexOf(known), part) : [...finalizeStreamingParts(parts), part];
}

/**
 * The order of the members decides: a known part keeps its own id and serving model, while what
 * follows the spread overrides it. The earlier start time is kept too, and a creation time of 0
 * counts as none.
 */
function holdCall(request: ApprovalRequest, known?: ToolCallPart): ToolCallPart {
  const { callId, toolName, argumentsJson, servingProvider, servingModelId } = request;
  return makeMessagePart({
    id: `p_tc_${callId}`,
    servingProvider,
    servingModelId,
    ...known,
    type: 'tool-call',
    state: 'pending_approval',
    callId,
    name: toolName || known?.name || 'tool',
    argumentsJson: argumentsJson || known?.argumentsJson || '{}',
    startedAtMs: known?.startedAtMs ?? (request.createdAtUnixMs || undefined),
  });
}

/**
 * Clearing the decision is what opens an answered question again. An empty name or empty arguments
 * fall back to the known ones, but an empty reason is kept, since only null and undefined give way
 * there.
 */
function askAbout(request: ApprovalRequest, runId: string, known?: ToolApprovalPart): ToolApprovalPart {
  const { callId, servingProvider, servingModelId } = request;
  return makeMessagePart({
    id: `p_appr_${callId}`,
    runId,
    servingProvider,
    servingModelId,
    ...known,
    type: 'tool-approval',
    state: 'pending_approval',
    callId,
    approvalId: request.approvalId || callId,
    approvalDecision: null,
    name: request.toolName || known?.name || 'tool',
    argumentsJson: request.argumentsJson || known?.argumentsJson || '{}',
    sessionId: request.sessionId ?? known?.sessionId,
    reason: request.reason ?? known?.reason ?? null,
    target: request.target ?? known?.target ?? null,
    argumentsHash: request.argumentsHash ?? known?.argumentsHash ?? null,
  });
}
