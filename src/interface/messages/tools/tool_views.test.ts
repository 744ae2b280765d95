/*
 * Checks how tool calls are read for display: as the part that a card takes, as a question with
 * options, and as a turn of a messaging or connector tool. Most cases stand in tables that pair a
 * call with the view expected of it. The cases share no state, because the helpers build a new
 * part for each.
 */
import { expect, it } from 'vitest';
import type { ToolCallPart } from '../records/chat_message';
import { parseChannelToolCall } from './channel_tool_call';
import { inlineAskOfPart, isAskToolName } from './inline_ask';
import { toToolUiPart } from './tool_ui_part';

/**
 * A bare part is a call named run without state or result; the fields given override that.
 */
const part = (fields: Partial<ToolCallPart>): ToolCallPart => ({
  id: 'p',
  type: 'tool-call',
  callId: 'p',
  name: 'run',
  ...fields,
});
/**
 * Builds a call of the generic tool, whose arguments may name the tool that is really meant.
 */
const invoke = (input: object) => part({ name: 'tool.invoke', argumentsJson: JSON.stringify(input) });

// Each row lists only what differs from the base view in the test's body. The message is streaming
// throughout, so a part without state or result is still taking input, while a result text alone
// makes its output available.
it.each<[ToolCallPart, object]>([
  [part({ resultText: '{}', state: 'done' }), { state: 'output-available' }],
  [part({ resultText: 'null' }), { state: 'output-available' }],
  [part({}), { state: 'input-streaming' }],
  [part({ state: 'pending_approval', argumentsJson: 'null' }), { state: 'input-available' }],
  [part({ state: 'error', resultText: 'x' }), { state: 'output-error', output: 'x' }],
  [part({ isError: true, errorText: 'null', resultText: 'x' }), { state: 'output-error', errorText: 'x' }],
  [
    part({ isError: true, errorText: 'e', resultText: 'x' }),
    { state: 'output-error', errorText: 'e', output: 'x' },
  ],
  [part({ state: 'denied' }), { state: 'canceled', isDenied: true }],
  [
    part({ state: 'error', isError: true, resultText: 'The user denied this call.' }),
    { state: 'canceled', isDenied: true },
  ],
  [
    part({ state: 'error', isError: true, resultText: 'The user denied this call: not today' }),
    { state: 'canceled', isDenied: true, errorText: 'The user denied this call: not today' },
  ],
  [part({ argumentsJson: 'rm -r' }), { state: 'input-streaming', input: { raw: 'rm -r' } }],
  [
    invoke({ toolName: ' file.read ', arguments: '{"path":"a"}' }),
    { state: 'input-streaming', type: 'file.read', input: { path: 'a' } },
  ],
  [
    { ...invoke({}), execId: 'x', resultText: '{"execId":"x","tool":"file.read"}' },
    {
      state: 'output-available',
      type: 'file.read',
      input: {},
      output: '{"execId":"x","tool":"file.read"}',
      execId: 'x',
    },
  ],
  [invoke({ path: 'a' }), { state: 'input-streaming', type: 'tool.invoke', input: { path: 'a' } }],
  [
    part({ resultText: ' {"execId":" x ","mode":"async","status":"running","tool":"render"}' }),
    {
      state: 'output-available',
      output: ' {"execId":" x ","mode":"async","status":"running","tool":"render"}',
      execId: 'x',
      executionMode: 'async',
      executionStatus: 'running',
    },
  ],
])('shows %j', (toolPart, view) => {
  // toStrictEqual also fails on a member that is present but undefined, so the rows prove that
  // members without a value are left out, such as the output for a result of '{}'.
  expect(toToolUiPart(toolPart, { status: 'streaming' })).toStrictEqual({
    type: 'run',
    id: 'p',
    toolCallId: 'p',
    partKind: 'tool-call',
    ...view,
  });
});

it('answers the same record until the part or its message has changed for it', () => {
  // The same part has to be passed each time, because the cache goes by the record's identity. The
  // message then changes in two steps: its status ends the streaming, and later only the verdict
  // is new.
  const toolPart = part({});
  const live = toToolUiPart(toolPart, { status: 'streaming' });
  expect(toToolUiPart(toolPart, { status: 'streaming' })).toBe(live);
  expect(toToolUiPart(toolPart, { status: 'complete' }).state).toBe('output-available');
  expect(toToolUiPart(toolPart, { status: 'complete', verdict: 'accepted' }).verdict).toBe('accepted');
});

it('finds the question of an ask tool', () => {
  // Three options go in and two come out: the text becomes a label, the number is dropped as a
  // description, and the option without a label is left out.
  const questions = [{ question: 'Which?', options: ['a', { label: 'b', description: 2 }, { text: 'c' }] }];
  const options = [{ label: 'a' }, { label: 'b' }];
  const ask = { question: 'Which?', options, allowCustom: true };
  // The empty input holds no question, so the search goes on to the result text, where the
  // question lies in a list under data.
  expect(inlineAskOfPart({ input: {}, resultText: JSON.stringify({ data: { questions } }) })?.ask).toEqual(
    ask,
  );
  // Data that is null doesn't count as a wrapper, so the question beside it is found.
  expect(inlineAskOfPart({ input: { data: null, question: 'Sure?', allowCustom: false } })?.ask).toEqual({
    question: 'Sure?',
    options: [],
    allowCustom: false,
  });
  // Broken JSON has to give null and not throw.
  expect(inlineAskOfPart({ argumentsJson: '{"question":', output: [1] })).toBeNull();
  expect(['ask', ' @tessarin.core:Ask', 'x/ask', 'task', 'asking', undefined].map(isAskToolName)).toEqual([
    true,
    true,
    true,
    false,
    false,
    false,
  ]);
});

// The history row puts the newer message first, so it passes only if the latest is found by time
// and not by place. The last two rows show that a known tool under the wrong namespace, or without
// the one it needs, isn't read.
it.each([
  [
    '@dravent/zuli:message.send',
    { input: { content: 'hi', chatId: 'c' }, state: 'error' },
    { tool: 'message.send', family: 'zuli', kind: 'reply', content: 'hi', target: 'c', failed: true },
  ],
  [
    '@brq.zuli/chat.history',
    {
      output: JSON.stringify({
        output: {
          data: { messages: [{ createdAtUnixMs: 2, text: 'new', direction: 'inbound' }, { text: 'old' }] },
        },
      }),
    },
    { kind: 'read', messageCount: 2, latestContent: 'new', latestDirection: 'inbound' },
  ],
  [
    'connector.read',
    { output: { mode: 'sync', data: { connector: { id: 'k', name: 'Mail' } } } },
    { family: 'connector', kind: 'config', connectorId: 'k', connectorName: 'Mail', messageCount: 1 },
  ],
  ['@dravent/zuli:connector.read', {}, null],
  ['chat.list', {}, null],
])('reads the channel call %s', (name, call, view) => {
  const turn = parseChannelToolCall({ name, ...call });
  // toMatchObject compares just the members listed and takes no null, hence the separate check.
  if (view === null) expect(turn).toBeNull();
  else expect(turn).toMatchObject(view);
});
