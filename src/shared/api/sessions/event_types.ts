/** The event types of the AG-UI protocol. */
const AG_UI_EVENT_TYPES = [
  'RUN_STARTED',
  'RUN_FINISHED',
  'RUN_ERROR',
  'STEP_STARTED',
  'STEP_FINISHED',
  'TEXT_MESSAGE_START',
  'TEXT_MESSAGE_CONTENT',
  'TEXT_MESSAGE_END',
  'REASONING_START',
  'REASONING_MESSAGE_CONTENT',
  'REASONING_END',
  'TOOL_CALL_START',
  'TOOL_CALL_ARGS',
  'TOOL_CALL_END',
  'TOOL_CALL_RESULT',
  'STATE_SNAPSHOT',
  'STATE_DELTA',
  'RAW',
  'CUSTOM',
] as const;

/**
 * Derived from the list, so a name added there also needs an entry in `daemonTypeByAgUiType`
 * before the code compiles.
 */
export type AgUiEventType = (typeof AG_UI_EVENT_TYPES)[number];

/**
 * Typed as a set of `unknown` so that a value of any type can be looked up without a cast.
 */
const agUiEventTypes: ReadonlySet<unknown> = new Set(AG_UI_EVENT_TYPES);

/**
 * Several daemon names may share one AG-UI type. A name without an entry, such as `turn_steered`,
 * ends up as `CUSTOM`. Being a Map, it also finds nothing for `constructor`, which a plain object
 * would inherit.
 */
const agUiTypeByDaemonType: ReadonlyMap<string, AgUiEventType> = new Map([
  ['turn_started', 'RUN_STARTED'],
  ['turn_completed', 'RUN_FINISHED'],
  ['chat_stream_done', 'RUN_FINISHED'],
  ['turn_failed', 'RUN_ERROR'],
  ['chat_stream_error', 'RUN_ERROR'],
  ['error', 'RUN_ERROR'],
  ['step_started', 'STEP_STARTED'],
  ['step_finished', 'STEP_FINISHED'],
  ['chat_stream_start', 'TEXT_MESSAGE_START'],
  ['text_delta', 'TEXT_MESSAGE_CONTENT'],
  ['chat_stream_delta', 'TEXT_MESSAGE_CONTENT'],
  ['text_message_end', 'TEXT_MESSAGE_END'],
  ['thinking_delta', 'REASONING_MESSAGE_CONTENT'],
  ['thought_delta', 'REASONING_MESSAGE_CONTENT'],
  ['chat_stream_thinking', 'REASONING_MESSAGE_CONTENT'],
  ['reasoning_start', 'REASONING_START'],
  ['reasoning_end', 'REASONING_END'],
  ['tool_executing', 'TOOL_CALL_START'],
  ['tool_started', 'TOOL_CALL_START'],
  ['tool_args', 'TOOL_CALL_ARGS'],
  ['tool_call_end', 'TOOL_CALL_END'],
  ['tool_result', 'TOOL_CALL_RESULT'],
  ['tool_completed', 'TOOL_CALL_RESULT'],
  ['state_snapshot', 'STATE_SNAPSHOT'],
  ['state_delta', 'STATE_DELTA'],
  ['todo_updated', 'STATE_DELTA'],
  ['plan_updated', 'STATE_DELTA'],
  ['raw', 'RAW'],
]);

// Not the inverse of the map above: a family of AG-UI types folds onto one daemon type.
const daemonTypeByAgUiType: Readonly<Record<AgUiEventType, string>> = {
  RUN_STARTED: 'turn_started',
  RUN_FINISHED: 'turn_completed',
  RUN_ERROR: 'turn_failed',
  STEP_STARTED: 'step_started',
  STEP_FINISHED: 'step_started',
  TEXT_MESSAGE_START: 'text_delta',
  TEXT_MESSAGE_CONTENT: 'text_delta',
  TEXT_MESSAGE_END: 'text_delta',
  REASONING_START: 'thinking_delta',
  REASONING_MESSAGE_CONTENT: 'thinking_delta',
  REASONING_END: 'thinking_delta',
  TOOL_CALL_START: 'tool_executing',
  TOOL_CALL_ARGS: 'tool_executing',
  TOOL_CALL_END: 'tool_executing',
  TOOL_CALL_RESULT: 'tool_result',
  STATE_SNAPSHOT: 'todo_updated',
  STATE_DELTA: 'todo_updated',
  RAW: 'RAW',
  CUSTOM: 'CUSTOM',
};

/**
 * The match is exact and case-sensitive: `RAW` passes, `raw` does not.
 */
export function isAgUiEventType(value: unknown): value is AgUiEventType {
  return agUiEventTypes.has(value);
}

/**
 * A name that is already of AG-UI comes back unchanged, so mapping twice does no harm.
 */
export function mapEventTypeToAgUiType(eventType: string): AgUiEventType {
  return isAgUiEventType(eventType) ? eventType : (agUiTypeByDaemonType.get(eventType) ?? 'CUSTOM');
}

/**
 * Takes AG-UI names only; even `text_delta` gives `CUSTOM` here. The way back loses detail:
 * `STEP_FINISHED` becomes `step_started`, which maps to `STEP_STARTED`. Whoever needs the exact
 * type must therefore keep `aguiType` beside the result.
 */
export function mapAgUiTypeToEventType(aguiType: string): string {
  return isAgUiEventType(aguiType) ? daemonTypeByAgUiType[aguiType] : 'CUSTOM';
}
