import { isRecord, textOf } from '../../../shared/api/json_record';
import {
  booleanOrNull,
  finiteOrNull,
  isNonBlankText,
  numberOrNull,
  textOrJson,
  textOrNull,
} from '../../../shared/api/json_value';
import type { DeliveredStreamEvent } from '../../../shared/api/sessions/types';
import type { ReadFrame } from '../chat_stream/stream_relay';

/** The daemon's events that the assistant's page gets to see. */
const ASSISTANT_EVENT_TYPES = [
  'thinking_delta',
  'thought_delta',
  'text_delta',
  'steer_pending',
  'steer_pending_cleared',
  'turn_steered',
  'tool_executing',
  'tool_result',
  'turn_suspended_for_approval',
  'turn_completed',
  'turn_failed',
  'tool_started',
  'tool_completed',
  'chat_stream_done',
  'error',
] as const;

type AssistantEventType = (typeof ASSISTANT_EVENT_TYPES)[number];

/** A frame's fields under the types that the daemon gives them. */
type Frame = Partial<DeliveredStreamEvent>;

/** What a frame of an assistant chat means for its stream; a failed turn is over too. */
export function readAssistantFrame(frame: unknown): ReadFrame | undefined {
  const event = adaptChatStreamEvent(frame);
  if (!event) return undefined;
  return { event, isTurnEnd: event.eventType === 'turn_completed' || event.eventType === 'turn_failed' };
}

/** Reduces a frame to what the assistant's page needs; nothing of frames that it doesn't get. */
function adaptChatStreamEvent(raw: unknown): DeliveredStreamEvent | undefined {
  if (!isRecord(raw)) return undefined;
  const type = ASSISTANT_EVENT_TYPES.find((candidate) => candidate === raw.eventType);
  return type && { ...commonFields(raw), ...fieldsOfType(type, raw) };
}

function commonFields(frame: Frame): Frame {
  return {
    turnId: frame.turnId,
    stepIndex: frame.stepIndex,
    ordinal: frame.ordinal,
    timestampUnixMs: frame.timestampUnixMs,
    sessionId: textOf(frame, 'sessionId', 'threadId') || frame.sessionId || undefined,
    threadId: frame.threadId || undefined,
    seq: numberOrNull(frame.seq) ?? undefined,
    servingProvider: frame.servingProvider || undefined,
    servingModelId: frame.servingModelId || undefined,
  };
}

function fieldsOfType(type: AssistantEventType, frame: Frame): DeliveredStreamEvent {
  const startedCall = () => ({
    callId: textOf(frame, 'toolCallId', 'callId') || frame.callId || null,
    toolName: frame.toolName || null,
  });
  switch (type) {
    case 'thought_delta':
      return {
        eventType: 'thinking_delta',
        thinkingDelta: chunkOf(frame.thought, frame.thinkingDelta, frame.textDelta) ?? '',
      };
    case 'text_delta':
      return { eventType: type, textDelta: chunkOf(frame.delta, frame.textDelta) };
    case 'tool_started':
      return {
        eventType: 'tool_executing',
        ...startedCall(),
        argumentsJson: textOrJson(frame.arguments ?? frame.argumentsJson) ?? '{}',
      };
    case 'tool_completed': {
      const isError = frame.status === 'fail' || frame.success === false || frame.isError === true;
      const result = isError
        ? (frame.error ?? frame.toolResult ?? 'tool execution failed')
        : (frame.output ?? frame.toolResult ?? {});
      return { eventType: 'tool_result', ...startedCall(), isError, toolResult: textOrJson(result) };
    }
    case 'chat_stream_done':
      return { eventType: 'turn_completed' };
    case 'error':
      return {
        eventType: 'turn_failed',
        toolResult: textOf(frame, 'error', 'toolResult') || frame.toolResult || 'Stream error',
      };
    default:
      return { eventType: type, ...carriedFields(frame) };
  }
}

function carriedFields(frame: Frame): Frame {
  return {
    textDelta: frame.textDelta ?? (textOf(frame, 'steerContent', 'content') || null),
    thinkingDelta: frame.thinkingDelta ?? null,
    steerId: frame.steerId ?? null,
    steerContent: frame.steerContent || textOrNull(frame.content) || null,
    content: frame.content,
    steerIds: Array.isArray(frame.steerIds) ? frame.steerIds.filter(isNonBlankText) : undefined,
    recycledToQueue: booleanOrNull(frame.recycledToQueue) ?? undefined,
    createdAtUnixMs: finiteOrNull(frame.createdAtUnixMs) ?? undefined,
    messageId: frame.messageId || null,
    source: textOf(frame, 'source') || null,
    inputMode: textOf(frame, 'inputMode') || null,
    callId: textOf(frame, 'callId', 'toolCallId') || frame.callId || null,
    approvalId: frame.approvalId || null,
    reason: frame.reason || null,
    target: frame.target ?? null,
    toolName: frame.toolName || null,
    argumentsJson: textOrJson(frame.argumentsJson ?? frame.arguments),
    toolResult: frame.toolResult ?? null,
    isError: frame.isError ?? null,
  };
}

/** A chunk may be nothing but blanks or line breaks; only an empty one is none. */
function chunkOf(...values: unknown[]): string | null {
  return values.find((value): value is string => typeof value === 'string' && value !== '') ?? null;
}
