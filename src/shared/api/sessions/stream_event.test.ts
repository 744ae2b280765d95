/*
 * Pins down how raw events become normalised ones and how events look under the AG-UI names. Each
 * row of the first table states only what differs from a record of defaults and from the raw event
 * itself, and its result is normalised a second time to show that nothing changes any more. Values
 * that are no objects are tried apart, since they give a much smaller event. The last table hands
 * its events straight to the envelope function, without normalising them first.
 */
import { expect, it, vi } from 'vitest';
import { toAgUiEventEnvelope } from './event_envelope';
import { normalizeAgUiStreamEvent } from './stream_event';

/**
 * Any fixed instant will do; it only has to be the same in the clock and in the expected records.
 */
const now = 1_700_000_000_000;
// The normaliser stamps an event that has no time with `Date.now()`, so the clock must stand still
// for the results to be comparable.
vi.useFakeTimers({ now });

/** The normalised form of an event that says nothing beyond its type. */
const silent = {
  turnId: '',
  stepIndex: 0,
  ordinal: 0,
  seq: 0,
  timestampUnixMs: now,
  sessionId: null,
  threadId: null,
  textDelta: null,
  thinkingDelta: null,
  steerId: null,
  steerIds: null,
  steerContent: null,
  recycledToQueue: null,
  createdAtUnixMs: null,
  source: null,
  inputMode: null,
  messageId: null,
  callId: null,
  approvalId: null,
  reason: null,
  target: null,
  toolName: null,
  argumentsJson: null,
  toolResult: null,
  isError: null,
  memberId: null,
  memberName: null,
  servingProvider: null,
  servingModelId: null,
  servingCapability: null,
  completed: null,
  items: null,
};
/**
 * Also the outcome for an empty `type`: it is neither null nor undefined, so it hides the
 * `eventType` beside it, and even `text_delta` there ends as `CUSTOM`.
 */
const custom = { eventType: 'CUSTOM', aguiType: 'CUSTOM' };
const text = { eventType: 'text_delta', aguiType: 'TEXT_MESSAGE_CONTENT' };
/**
 * A steer has no AG-UI type of its own, so only `eventType` still tells it from other custom
 * events.
 */
const steer = { eventType: 'turn_steered', aguiType: 'CUSTOM' };
/**
 * Rows that use this also expect `argumentsJson`, because a call that begins without arguments
 * gets `{}` instead of null.
 */
const toolStart = { eventType: 'tool_executing', aguiType: 'TOOL_CALL_START' };

/** A raw event and what its normalised form adds to, or changes of, the raw and the silent record. */
const cases: [raw: Record<string, unknown>, expected: Record<string, unknown>][] = [
  [{ type: 'STEP_FINISHED' }, { eventType: 'step_started', aguiType: 'STEP_FINISHED' }],
  [{ type: 'RAW' }, { eventType: 'RAW', aguiType: 'RAW' }],
  [
    { type: 'TEXT_MESSAGE_CONTENT', eventType: 'chat_stream_delta', delta: '' },
    { eventType: 'chat_stream_delta', aguiType: 'TEXT_MESSAGE_CONTENT', textDelta: '' },
  ],
  [{ type: 'text_delta', aguiType: 'NO_SUCH_TYPE' }, text],
  [{ type: '', eventType: 'text_delta' }, custom],
  [{ eventType: 'constructor' }, { eventType: 'constructor', aguiType: 'CUSTOM' }],
  [
    { payloadJson: '{"eventType":"text_delta","delta":"a","turnId":7,"extra":1}' },
    { ...text, textDelta: 'a', turnId: '7', delta: 'a', extra: 1 },
  ],
  [{ eventType: 'text_delta', payloadJson: '{"delta"' }, text],
  [
    { eventType: 'text_delta', delta: 'event', payloadJson: '{"textDelta":"payload","sessionId":"s"}' },
    { ...text, textDelta: 'event', sessionId: 's' },
  ],
  [
    { eventType: 'turn_steered', steerContent: 'wait', steerIds: ['a', ' ', 3, 'b'], target: [] },
    { ...steer, textDelta: 'wait', steerIds: ['a', 'b'], target: null },
  ],
  [
    { type: 'REASONING_MESSAGE_CONTENT', delta: 'hm' },
    {
      eventType: 'thinking_delta',
      aguiType: 'REASONING_MESSAGE_CONTENT',
      textDelta: 'hm',
      thinkingDelta: 'hm',
    },
  ],
  [
    { eventType: 'tool_executing', id: 'c1' },
    { ...toolStart, callId: 'c1', argumentsJson: '{}' },
  ],
  [
    { eventType: 'tool_executing', arguments: { a: [1] } },
    { ...toolStart, argumentsJson: '{"a":[1]}' },
  ],
  [
    { eventType: 'tool_result', status: 'fail', output: { code: 1 } },
    { eventType: 'tool_result', aguiType: 'TOOL_CALL_RESULT', toolResult: '{"code":1}', isError: true },
  ],
  [
    { eventType: 'tool_result', status: 'fail', isError: false, content: 'kept' },
    { eventType: 'tool_result', aguiType: 'TOOL_CALL_RESULT', toolResult: 'kept' },
  ],
  [
    { eventType: 'turn_failed', error: 'no' },
    { eventType: 'turn_failed', aguiType: 'RUN_ERROR', toolResult: 'no', isError: true },
  ],
  [
    { eventType: 'x', ordinal: '4' },
    { aguiType: 'CUSTOM', ordinal: 0 },
  ],
  [
    { eventType: 'x', seq: 7 },
    { aguiType: 'CUSTOM', ordinal: 7 },
  ],
  [{ eventType: 'x', ordinal: 3, seq: 9 }, { aguiType: 'CUSTOM' }],
  [
    { eventType: 'x', stepIndex: ' 12 ', timestampUnixMs: '5' },
    { aguiType: 'CUSTOM', stepIndex: 12, timestampUnixMs: 5 },
  ],
  [
    { eventType: 'x', stepIndex: 'two', firstSeq: 2 },
    { aguiType: 'CUSTOM', stepIndex: Number.NaN },
  ],
];

// Every row becomes a test of its own, named after its raw event as JSON.
it.each(cases)('normalises %j', (raw, expected) => {
  const event = normalizeAgUiStreamEvent(raw);
  // Later spreads win: raw fields pass through unless the row overrides them. With `ordinal: '4'`
  // the default is 0, the raw event brings the text, and the row sets 0 again, as a text is not
  // taken for an ordinal. `toEqual` counts NaN as equal to NaN, which the row with `stepIndex:
  // 'two'` relies on.
  expect(event).toEqual({ ...silent, ...raw, ...expected });
  // An event may be normalised again after it was relayed, so the normalised form has to be a
  // fixed point.
  expect(normalizeAgUiStreamEvent(event)).toEqual(event);
});

// These inputs have no fields to read and take the early return. The result lacks `seq` and all
// the null fields, so `silent` cannot serve as the base here.
it.each([undefined, null, 5, 'text'])('makes an event of %j', (raw) => {
  expect(normalizeAgUiStreamEvent(raw)).toEqual({
    ...custom,
    turnId: '',
    stepIndex: 0,
    ordinal: 0,
    timestampUnixMs: now,
  });
});

// No event here has an `aguiType`, so the envelope must derive its type from `eventType`. The
// `tool_result` row shows the fallbacks: `seq` takes the ordinal 2, an unset `isError` becomes
// false, and the session `s` displaces the thread `t`.
it.each([
  [
    { eventType: 'text_delta', textDelta: 'a' },
    { type: 'TEXT_MESSAGE_CONTENT', delta: 'a', content: 'a' },
  ],
  [
    { eventType: 'turn_failed', toolResult: 'no' },
    { type: 'RUN_ERROR', error: 'no', message: 'no', isError: true },
  ],
  [
    {
      eventType: 'tool_result',
      callId: 'c',
      toolResult: 'r',
      sessionId: 's',
      threadId: 't',
      turnId: 'u',
      ordinal: 2,
    },
    {
      type: 'TOOL_CALL_RESULT',
      toolCallId: 'c',
      toolCallName: null,
      content: 'r',
      output: 'r',
      isError: false,
      threadId: 's',
      runId: 'u',
      seq: 2,
    },
  ],
  [{ eventType: 'task.result' }, { type: 'CUSTOM', name: 'task.result' }],
])('shows %j in the protocol of AG-UI', (event, expected) => {
  // The nulls are what the envelope fills in for absent fields. `runId` and `seq` are undefined
  // when the event has no turn or number; `toEqual` ignores undefined members, so those rows need
  // not list them.
  expect(toAgUiEventEnvelope(event)).toEqual({
    threadId: null,
    memberId: null,
    memberName: null,
    servingProvider: null,
    servingModelId: null,
    servingCapability: null,
    ...event,
    ...expected,
  });
});
