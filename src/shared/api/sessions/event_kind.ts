import { type AgUiEventType, mapEventTypeToAgUiType } from './event_types';

/** All kinds of event that a conversation tells apart. Streams report the same under several names; here it has one. */
const STREAM_EVENT_KINDS = [
  'turn_started',
  'turn_completed',
  'turn_failed',
  'cancelled',
  'turn_steered',
  'turn_suspended_for_approval',
  'step_started',
  'step_dispatched',
  'context_updated',
  'reasoning_start',
  'thinking_delta',
  'text_delta',
  'tool_executing',
  'tool_result',
  'todo_updated',
  'steer_pending',
  'steer_pending_cleared',
  'group_fallback_applied',
  'model_fallback',
  'context_compacted',
  'task.result',
  'task.updated',
  'execution.updated',
  'execution.completed',
] as const;

export type StreamEventKind = (typeof STREAM_EVENT_KINDS)[number];

/** The names under which an event may come, as far as a reader cares for it. */
interface NamedEvent {
  eventType?: unknown;
  aguiType?: AgUiEventType;
}

const kindByName: ReadonlyMap<unknown, StreamEventKind> = new Map<unknown, StreamEventKind>([
  ...STREAM_EVENT_KINDS.map((kind) => [kind, kind] as const),
  ['RUN_STARTED', 'turn_started'],
  ['RUN_FINISHED', 'turn_completed'],
  ['RUN_ERROR', 'turn_failed'],
  ['STEP_STARTED', 'step_started'],
  ['REASONING_START', 'reasoning_start'],
  ['REASONING_MESSAGE_CONTENT', 'thinking_delta'],
  ['reasoning_delta', 'thinking_delta'],
  ['TEXT_MESSAGE_CONTENT', 'text_delta'],
  ['message_delta', 'text_delta'],
  ['TOOL_CALL_START', 'tool_executing'],
  ['TOOL_CALL_RESULT', 'tool_result'],
  ['STATE_DELTA', 'todo_updated'],
]);

/** The kind of an event; none for one that says nothing to a conversation. */
export function kindOfEvent({ eventType, aguiType }: NamedEvent): StreamEventKind | undefined {
  const protocolType =
    aguiType && aguiType !== 'CUSTOM' ? aguiType : mapEventTypeToAgUiType(String(eventType));
  return kindByName.get(protocolType) ?? kindByName.get(eventType);
}

const taskKinds: ReadonlySet<unknown> = new Set<StreamEventKind>([
  'task.result',
  'task.updated',
  'execution.updated',
  'execution.completed',
]);

/** Executions go on after the turn that started them, and so do their events. */
export const isTaskEvent = (event: NamedEvent): boolean => taskKinds.has(kindOfEvent(event));

/** A piece of what the agent says or thinks. */
export function isChunk(event: NamedEvent): boolean {
  const kind = kindOfEvent(event);
  return kind === 'text_delta' || kind === 'thinking_delta';
}

const turnEndKinds: ReadonlySet<unknown> = new Set<StreamEventKind>([
  'turn_completed',
  'turn_failed',
  'cancelled',
]);

/** The turn of the principal agent or of one of its members is over, well or badly. */
export const endsAnyTurn = (event: NamedEvent): boolean => turnEndKinds.has(kindOfEvent(event));

/** The principal agent's own turn is over; inside of it those of its members end, too. */
export const endsTurn = (event: NamedEvent & { memberId?: unknown }): boolean =>
  endsAnyTurn(event) && !event.memberId;
