/*
 * Turns the ordered record of an assistant's turn into message parts, entry by entry and without
 * changing the order. Empty text and unknown entry types vanish, while a tool entry can yield two
 * parts: the call and the user's decision about it. Tool calls also draw on the options: the
 * result index fills in output that an entry lacks, and the turn's flags decide what becomes of a
 * call that is still marked as running.
 */
import { isRecord, recordOf, textOf } from '../../../shared/api/json_record';
import { finiteOrNull, textOrJson, textOrNull } from '../../../shared/api/json_value';
import { inLocale } from '../../texts/bilingual_text';
import { formatMessage } from '../../texts/message_formatter';
import {
  type MessagePart,
  type MessagePartState,
  makeMessagePart,
  type ToolCallPart,
} from '../records/chat_message';
import type { OrderedPart } from './history_message';
import { cutToolText, type ToolResultIndex } from './tool_results';

interface OrderedPartsOptions {
  /** The turn is over, so nothing in it still runs. */
  isTerminal: boolean;
  /**
   * Read once the turn is over, to choose between canceled and done for a call that is still
   * marked as running.
   */
  isCanceledOrFailed: boolean;
  /**
   * Results of separate tool messages by call id, for entries that carry no output of their own.
   */
  toolResultByCallId?: ToolResultIndex;
}

/** The parts of an assistant message from the daemon's record of what it put out, in order. */
export function buildOrderedMessageParts(
  orderedParts: readonly OrderedPart[],
  idPrefix: string,
  options: OrderedPartsOptions,
): MessagePart[] {
  // The position counts dropped entries too, so the ids of later parts do not shift when an entry
  // before them is empty.
  return orderedParts.flatMap((part, position) => {
    const idOf = (kind: string) => `${idPrefix}_ord_${kind}_${position}`;
    // Whitespace counts as text here and is kept as it stands; the empty string drops the part.
    const text = textOrNull(part.text) ?? '';
    switch (part.type) {
      case 'reasoning':
        return text ? [buildThought(part, text, idOf('thk'))] : [];
      case 'text':
        return text ? [makeMessagePart({ id: idOf('txt'), type: 'text', state: 'done', text })] : [];
      case 'image':
        return [buildImage(part, position, idOf('img'))];
      case 'tool':
        return withDecision(buildToolCall(part, position, idPrefix, options), part);
      case 'status':
        return [buildStatus(part, idOf('status'))];
      default:
        return [];
    }
  });
}

function buildThought(part: OrderedPart, text: string, id: string): MessagePart {
  const durationMs = finiteOrNull(part.durationMs) ?? undefined;
  return makeMessagePart({ id, type: 'reasoning', state: 'done', text, durationMs });
}

function buildImage(part: OrderedPart, position: number, id: string): MessagePart {
  // Without an attachment id the name comes from the place among all entries, not among the
  // images: an image at position 2 is called image-3.png.
  const attachmentId = textOf(part, 'attachmentId').trim();
  return makeMessagePart({
    id,
    type: 'image',
    state: 'done',
    name: attachmentId || `image-${position + 1}.png`,
    attachmentId: attachmentId || undefined,
    mimeType: textOf(part, 'mimeType').trim() || undefined,
    imageData: textOf(part, 'dataBase64') || undefined,
  });
}

function buildStatus(part: OrderedPart, id: string): MessagePart {
  const text = textOf(part, 'text').trim();
  const errorCode = textOf(part, 'errorCode').trim() || null;
  // Any status but these three words, a missing one included, ends as canceled further down.
  if (['error', 'failed', 'fail'].includes(String(part.status))) {
    const errorText = text || inLocale({ zh: '生成失败', en: 'The answer failed' });
    return makeMessagePart({ id, type: 'error', state: 'error', errorText, errorCode });
  }
  return makeMessagePart({
    id,
    type: 'status',
    state: 'canceled',
    text: text || formatMessage('chat.statusStopped'),
    errorCode,
  });
}

function buildToolCall(
  part: OrderedPart,
  position: number,
  idPrefix: string,
  options: OrderedPartsOptions,
): ToolCallPart {
  const callId = textOf(part, 'callId').trim() || `call_${position}`;
  const indexed = options.toolResultByCallId?.get(callId);
  const own = textOrJson(part.output ?? part.resultText);
  // The entry's own output wins and is cut here. Indexed text was already cut when the index was
  // built, so it is merely passed on as `text`.
  const result = own === null ? indexed && { ...indexed, text: indexed.content } : cutToolText(own);
  const errorText = textOf(part, 'error').trim();
  const state = toolStateOf(part, { ...options, hasResult: result !== undefined });
  // One sign is enough: a completed call with an error text becomes an error, and the indexed flag
  // counts even when the text came from the entry itself.
  const isError = state === 'error' || indexed?.isError === true || errorText !== '';
  return makeMessagePart({
    id: `${idPrefix}_ord_tc_${callId}_${position}`,
    type: 'tool-call',
    callId,
    name: textOf(part, 'name', 'toolName') || 'tool',
    argumentsJson: textOrJson(part.arguments ?? part.argumentsJson) ?? '{}',
    state: isError ? 'error' : state,
    isError,
    resultText: result?.text,
    errorText: errorText || undefined,
    durationMs: finiteOrNull(part.durationMs) ?? undefined,
    startedAtMs: (state === 'running' && finiteOrNull(part.startedAtMs)) || undefined,
    truncated: result?.truncated || undefined,
  });
}

/** The call, and what the user has answered when he was asked about it. */
function withDecision(call: ToolCallPart, { approval }: OrderedPart): MessagePart[] {
  const answered = recordOf(approval);
  const { decision } = answered;
  // A question that is still open or was never asked adds nothing beside the call.
  if (decision !== 'approved' && decision !== 'denied') return [call];
  const { callId, name, argumentsJson = '{}' } = call;
  const question = makeMessagePart({
    id: `${call.id}_appr`,
    type: 'tool-approval',
    state: decision,
    callId,
    approvalId: textOf(answered, 'approvalId') || callId,
    approvalDecision: decision,
    name,
    argumentsJson,
    reason: textOf(answered, 'reason') || null,
    target: isRecord(answered.target) ? answered.target : null,
  });
  return [call, question];
}

function toolStateOf(
  part: OrderedPart,
  turn: { isTerminal: boolean; isCanceledOrFailed: boolean; hasResult: boolean },
): MessagePartState {
  switch (textOrNull(part.status) ?? textOrNull(part.state)) {
    case 'fail':
    case 'error':
    case 'failed':
      return 'error';
    case 'canceled':
    case 'cancelled':
      return 'canceled';
    case 'running':
    case 'streaming':
      // In a turn that goes on the call keeps running; after a canceled turn it is canceled, after
      // a completed one done.
      if (!turn.isTerminal) return 'running';
      return turn.isCanceledOrFailed ? 'canceled' : 'done';
    case 'success':
    case 'done':
    case 'completed':
    case null:
      // Success needs a result to show. A finished call without one, or a call with neither status
      // nor result, is merely done.
      return turn.hasResult ? 'success' : 'done';
    default:
      return 'done';
  }
}
