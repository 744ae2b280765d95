import { isRecord, type JsonRecord } from '../json_record';
import {
  booleanOrNull,
  finiteOrNull,
  isNonBlankText,
  numberOrNull,
  textOrJson,
  textOrNull,
} from '../json_value';
import {
  type AgUiEventType,
  isAgUiEventType,
  mapAgUiTypeToEventType,
  mapEventTypeToAgUiType,
} from './event_types';

/**
 * One event of an agent's turn. Fields of the daemon that have no name here pass through as they came;
 * an event that was no record at all has only the first six.
 */
export interface AgUiStreamEvent {
  /** The daemon's own type, such as `text_delta`. */
  eventType: string;
  aguiType: AgUiEventType;
  turnId: string;
  stepIndex: number;
  ordinal: number;
  timestampUnixMs: number;
  /** The daemon's number of the event in its stream; without one, readers take `ordinal`. */
  seq?: number;
  /** Only where one push joins several chunks: the number of the first, while `seq` is the last one's. */
  firstSeq?: number;
  /** The same for its time. */
  firstTimestampUnixMs?: number;
  sessionId?: string | null;
  threadId?: string | null;
  textDelta?: string | null;
  thinkingDelta?: string | null;
  /** A steer is what the user says into a running turn. */
  steerId?: string | null;
  steerIds?: string[] | null;
  steerContent?: string | null;
  recycledToQueue?: boolean | null;
  createdAtUnixMs?: number | null;
  source?: string | null;
  inputMode?: string | null;
  messageId?: string | null;
  callId?: string | null;
  approvalId?: string | null;
  reason?: string | null;
  target?: JsonRecord | null;
  toolName?: string | null;
  argumentsJson?: string | null;
  /** A tool's result, or the event's message or error text. */
  toolResult?: string | null;
  isError?: boolean | null;
  /** The project-group member whose turn this is; null for the principal agent. */
  memberId?: string | null;
  memberName?: string | null;
  servingProvider?: string | null;
  servingModelId?: string | null;
  servingCapability?: string | null;
  completed?: unknown;
  items?: unknown;
  [field: string]: unknown;
}

/** An event as a window receives it: relayed and reduced events have only some of the fields. */
export type DeliveredStreamEvent = Partial<AgUiStreamEvent> & { eventType: string };

/** The fields that the daemon may send, at the top level, in the payload text or in both. */
interface RawFields {
  type?: string | null;
  aguiType?: string | null;
  eventType?: string | null;
  event?: string | null;
  payloadJson?: unknown;
  turnId?: unknown;
  runId?: unknown;
  sessionId?: string | null;
  threadId?: string | null;
  stepIndex?: unknown;
  ordinal?: unknown;
  seq?: unknown;
  timestampUnixMs?: unknown;
  textDelta?: string | null;
  thinkingDelta?: string | null;
  thought?: string | null;
  delta?: string | null;
  content?: unknown;
  steerContent?: unknown;
  steerId?: string | null;
  steerIds?: unknown;
  recycledToQueue?: unknown;
  createdAtUnixMs?: unknown;
  source?: string | null;
  inputMode?: string | null;
  messageId?: string | null;
  callId?: string | null;
  toolCallId?: string | null;
  id?: string | null;
  approvalId?: string | null;
  reason?: string | null;
  target?: unknown;
  toolName?: string | null;
  toolCallName?: string | null;
  argumentsJson?: unknown;
  arguments?: unknown;
  args?: unknown;
  toolResult?: unknown;
  output?: unknown;
  message?: unknown;
  error?: unknown;
  isError?: unknown;
  status?: unknown;
  success?: unknown;
  memberId?: string | null;
  memberName?: string | null;
  servingProvider?: string | null;
  servingModelId?: string | null;
  servingCapability?: string | null;
  completed?: unknown;
  items?: unknown;
}

const noFields: RawFields = {};

/** Brings every form in which the daemon reports an event into one; never fails. */
export function normalizeAgUiStreamEvent(raw: unknown): AgUiStreamEvent {
  if (typeof raw !== 'object' || raw === null) {
    return {
      eventType: 'CUSTOM',
      aguiType: 'CUSTOM',
      turnId: '',
      stepIndex: 0,
      ordinal: 0,
      timestampUnixMs: Date.now(),
    };
  }
  const event: RawFields = raw;
  const payload = payloadOf(event.payloadJson);
  const { aguiType, eventType } = typesOf(event, payload);
  const isSteer = eventType === 'turn_steered' || eventType === 'steer_pending';
  const hasTextContent = isSteer || aguiType === 'TEXT_MESSAGE_CONTENT';
  const isReasoning = aguiType === 'REASONING_MESSAGE_CONTENT';

  /** The first of the fields that is set, in the event before its payload. */
  function read<Name extends keyof RawFields>(...names: Name[]): NonNullable<RawFields[Name]> | null {
    for (const fields of [event, payload])
      for (const name of names) {
        const value = fields[name];
        if (value !== undefined && value !== null) return value;
      }
    return null;
  }

  const ordinal = finiteOrNull(read('ordinal', 'seq')) ?? 0;
  const target = read('target');
  const steerIds = read('steerIds');
  const isCallBegun = aguiType === 'TOOL_CALL_START' || eventType === 'tool_executing';
  const callArguments = read('argumentsJson', 'arguments', 'args') ?? (isCallBegun ? '{}' : null);

  return {
    ...payload,
    ...event,
    eventType,
    aguiType,
    turnId: String(read('turnId', 'runId') ?? ''),
    stepIndex: toNumber(read('stepIndex') ?? 0),
    ordinal,
    seq: numberOrNull(event.seq) ?? numberOrNull(payload.seq) ?? ordinal,
    timestampUnixMs: toNumber(read('timestampUnixMs') ?? Date.now()),
    sessionId: read('sessionId', 'threadId'),
    threadId: read('threadId'),
    textDelta:
      read('textDelta', 'delta') ??
      (isSteer ? (textOrNull(event.steerContent) ?? textOrNull(payload.steerContent)) : null) ??
      (hasTextContent ? (textOrNull(event.content) ?? textOrNull(payload.content)) : null),
    thinkingDelta:
      read('thinkingDelta', 'thought') ?? (isReasoning ? (read('delta') ?? textOrNull(event.content)) : null),
    steerId: read('steerId'),
    steerIds: Array.isArray(steerIds) ? steerIds.filter(isNonBlankText) : null,
    steerContent: textOrNull(event.steerContent) ?? textOrNull(payload.steerContent),
    recycledToQueue: booleanOrNull(event.recycledToQueue) ?? booleanOrNull(payload.recycledToQueue),
    createdAtUnixMs: finiteOrNull(event.createdAtUnixMs) ?? finiteOrNull(payload.createdAtUnixMs),
    source: read('source'),
    inputMode: read('inputMode'),
    messageId: read('messageId'),
    callId: read('callId', 'toolCallId', 'id'),
    approvalId: read('approvalId'),
    reason: read('reason'),
    target: isRecord(target) ? target : null,
    toolName: read('toolName', 'toolCallName'),
    argumentsJson: textOrJson(callArguments),
    toolResult: textOrJson(read('toolResult', 'content', 'output', 'message', 'error')),
    isError:
      booleanOrNull(event.isError) ??
      booleanOrNull(payload.isError) ??
      (reportsFailure(event) ||
      reportsFailure(payload) ||
      aguiType === 'RUN_ERROR' ||
      eventType === 'turn_failed'
        ? true
        : null),
    memberId: read('memberId'),
    memberName: read('memberName'),
    servingProvider: read('servingProvider'),
    servingModelId: read('servingModelId'),
    servingCapability: read('servingCapability'),
    completed: read('completed'),
    items: read('items'),
  };
}

const isRead = (event: DeliveredStreamEvent): event is AgUiStreamEvent =>
  event.aguiType !== undefined &&
  event.turnId !== undefined &&
  event.stepIndex !== undefined &&
  event.ordinal !== undefined &&
  event.timestampUnixMs !== undefined;

/** An event as it reached a window; the host has mostly read it already. */
export const readDeliveredEvent = (event: DeliveredStreamEvent): AgUiStreamEvent =>
  isRead(event) ? event : normalizeAgUiStreamEvent(event);

/** The number from which a reader judges whether events before this one are missing. */
export function firstSeqOf(event: AgUiStreamEvent): number {
  return event.firstSeq ?? event.seq ?? event.ordinal;
}

function payloadOf(payloadJson: unknown): RawFields {
  if (typeof payloadJson !== 'string') return noFields;
  try {
    const payload: unknown = JSON.parse(payloadJson);
    return typeof payload === 'object' && payload !== null ? payload : noFields;
  } catch {
    return noFields; // The event then speaks for itself; the text stays on it unread.
  }
}

function typesOf(event: RawFields, payload: RawFields): { aguiType: AgUiEventType; eventType: string } {
  const rawType =
    event.type ??
    event.aguiType ??
    event.eventType ??
    event.event ??
    payload.type ??
    payload.eventType ??
    payload.event ??
    '';
  if (isAgUiEventType(rawType)) {
    const ownType = event.eventType;
    return {
      aguiType: rawType,
      eventType:
        typeof ownType === 'string' && !isAgUiEventType(ownType) ? ownType : mapAgUiTypeToEventType(rawType),
    };
  }
  const aguiType = isAgUiEventType(event.aguiType) ? event.aguiType : mapEventTypeToAgUiType(rawType);
  return { aguiType, eventType: rawType || mapAgUiTypeToEventType(aguiType) };
}

function reportsFailure(fields: RawFields): boolean {
  return fields.status === 'fail' || fields.success === false;
}

function toNumber(value: unknown): number {
  return typeof value === 'object' ? Number.NaN : Number(value);
}
