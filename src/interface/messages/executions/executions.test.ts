/*
 * These tests fix how loosely shaped values become validations, result envelopes and task events,
 * and how an event then changes the tool calls in a list of messages. Most tables run one reader
 * over many inputs, where null stands for a value that is refused. The tests of message updates
 * chain the steps: an event is parsed, the task is applied, and the messages that come out serve
 * as input for the next event. Several of them compare by identity, because an unchanged list or
 * part has to come back as the same object.
 */
import { expect, it } from 'vitest';
import type { ChatMessage, MessagePart, ToolCallPart } from '../records/chat_message';
import { applyExecutionTaskToMessages, mergeExecutionResultIntoPart } from './execution_parts';
import {
  parseExecutionResultEnvelope,
  parseExecutionTaskEvent,
  parseExecutionValidation,
} from './execution_records';
import { extractOriginSource } from './origin_source';
import { normalizeExecId } from './task_result_notice';

// A bare text counts as a message only when it is no known word: ' ok ' passes without a message,
// while 'Looks odd' stays pending and is kept. In an object, `passed` alone is refused until a
// message stands beside it.
it.each([
  [' ok ', { status: 'passed', message: null }],
  ['Looks odd', { status: 'pending', message: 'Looks odd' }],
  [false, { status: 'failed', message: null }],
  [{ passed: true }, null],
  [
    { passed: true, message: 'fine' },
    { status: 'passed', message: 'fine' },
  ],
  [{ checks: [1] }, { status: 'pending', message: null }],
  [
    { result: 'Invalid', detail: 'x' },
    { status: 'failed', message: 'x' },
  ],
  [[], null],
])('reads the validation %j', (value, validation) => {
  expect(parseExecutionValidation(value)).toEqual(validation);
});

// A mode alone and a status alone are both refused, but a mode with either a status or data is
// enough. An explicit empty preview wins over the data.
it.each([
  ['[{"mode":"sync","status":"x"}]', null],
  [{ mode: 'sync' }, null],
  [{ status: 'completed' }, null],
  [' {"mode":"ASYNC","status":"Running"} ', { mode: 'async', status: 'running', preview: null }],
  [{ mode: 'sync', data: { stdout: 'a\n', stderr: ' b ' } }, { preview: 'a\n b' }],
  [
    { mode: 'sync', preview: '', data: 'x', error: { message: 'no' } },
    { preview: '', error: 'no' },
  ],
])('reads the result %j', (value, envelope) => {
  const result = parseExecutionResultEnvelope(value);
  // `toMatchObject` compares just the fields that a row lists, and null has none to match, so a
  // refusal needs its own assertion.
  if (envelope === null) expect(result).toBeNull();
  else expect(result).toMatchObject(envelope);
});

// An id with a status is enough when no event type is given, but a foreign type such as
// `text_delta` is refused even with both. `task.result` is terminal without any status, and its
// task id then serves as the execution id.
it.each([
  [{ eventType: 'task.updated', executionRef: { kind: 'file', id: 'x' } }, null],
  [{ eventType: 'text_delta', execId: 'x', status: 'running' }, null],
  [
    { execId: 'x', status: 'running' },
    { execId: 'x', terminal: false },
  ],
  [
    { type: 'task.result', payloadJson: '{"taskId":"t"}' },
    { execId: 't', taskId: 't', terminal: true },
  ],
  [
    { eventType: 'task.updated', origin: { context: { toolCallId: 'c', taskRef: { id: 'x' } } } },
    { execId: 'x', callId: 'c' },
  ],
  [
    {
      eventType: 'task.updated',
      execId: 'x',
      mode: 'async',
      status: 'Completed',
      artifacts: ['task://x/1', 'a.png'],
    },
    { mode: 'async', status: 'completed', terminal: true, artifacts: ['task://x/1'] },
  ],
])('reads the event %j', (value, record) => {
  const task = parseExecutionTaskEvent(value);
  if (record === null) expect(task).toBeNull();
  else expect(task).toMatchObject(record);
});

/**
 * Every call gets the call id 'c' unless told otherwise, so one event can fit several calls.
 */
const call = (id: string, fields: Partial<ToolCallPart> = {}): ToolCallPart => ({
  id,
  type: 'tool-call',
  name: 'run',
  callId: 'c',
  state: 'running',
  ...fields,
});
const message = (id: string, part: MessagePart, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: 'assistant',
  parts: [part],
  createdAt: '',
  status: 'complete',
  ...fields,
});
/**
 * The event is spread last so that a test can replace the call id. An event that does not parse
 * gives a new empty list, which cannot pass for an unchanged one.
 */
const apply = (messages: ChatMessage[], event: object) => {
  const task = parseExecutionTaskEvent({ eventType: 'task.updated', execId: 'x', callId: 'c', ...event });
  return task ? applyExecutionTaskToMessages(messages, task) : [];
};

it('updates every part of an execution, else the first call that it may belong to', () => {
  // Neither call knows its execution yet, so the event for 'c' fits both and the first one takes
  // it.
  const bare = [message('1', call('a')), message('2', call('b'))];
  const first = apply(bare, { status: 'running', progress: '50%', result: { resultHandle: 'result://x' } });
  expect(first[0]?.parts[0]).toMatchObject({ execId: 'x', executionProgressText: '50%', state: 'running' });
  expect(first[1]).toBe(bare[1]);

  // The fourth message differs by its session alone, which must keep an event of session 's' away
  // from it.
  const known = [
    ...first,
    message('3', call('d', { execId: 'x' })),
    message('4', call('e', { execId: 'x' }), { sessionId: 'other' }),
  ];
  const last = apply(known, { status: 'failed', error: 'dark', sessionId: 's' });
  // Calls 1 and 3 carry the execution id and fail together; call 2 was never given one, and call 4
  // belongs to the other session.
  expect(last.map(({ parts }) => parts[0]?.state)).toEqual(['error', 'running', 'error', 'running']);
  expect(last[0]?.parts[0]).toMatchObject({
    errorText: 'dark',
    executionProgressText: null,
    executionResultHandle: 'result://x',
  });
  // The same array must come back when no call fits, since `foldLateResults` compares by identity
  // to learn whether a result found its call.
  expect(apply(bare, { callId: 'unheard' })).toBe(bare);
});

it('leaves what has finished as it is when older news come late', () => {
  const started = [message('1', call('a', { execId: 'x' }))];
  const finished = apply(started, { status: 'completed', preview: 'done' });
  const [part] = finished[0]?.parts ?? [];
  const late = parseExecutionResultEnvelope({ mode: 'async', status: 'running', data: {} });
  expect(apply([...finished], { status: 'running', progress: '50%' })).toEqual(finished);
  // If the part were no tool call, or the envelope did not parse, the chain would yield something
  // other than the part and the test would fail.
  expect(part?.type === 'tool-call' && late && mergeExecutionResultIntoPart(part, late, false)).toBe(part);
});

// Two ids without a type are ambiguous and give null, and so does a type other than schedule or
// connector, even beside a usable id.
it.each([
  [
    { metadata: { metadataJson: '{"originSourceType":"schedule","scheduleId":"x"}' } },
    { type: 'schedule', id: 'x' },
  ],
  [{ connectorId: 'x' }, { type: 'connector', id: 'x' }],
  [{ connectorId: 'x', scheduleId: 'y' }, null],
  [{ originSourceType: 'user', scheduleId: 'y' }, null],
  ['{"connectorId":', null],
])('finds the origin in %j', (value, origin) => {
  expect(extractOriginSource(value)).toEqual(origin);
});

it('names a task by its id alone', () => {
  expect([' exec_task-42 ', 'exec_other', null].map(normalizeExecId)).toEqual(['task-42', 'exec_other', '']);
});
