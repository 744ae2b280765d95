/*
 * Checks, without drawing anything, how a raw call becomes facts, a row label, details and a
 * terminal screen. Most tests are tables whose rows change a few fields of one finished call. Many
 * expectations name only part of the result, so fields left out of a row are not checked by it.
 */
import { expect, test } from 'vitest';
import type { ToolUiPart } from '../../messages/tools/tool_ui_part';
import { formatMessage } from '../../texts/message_formatter';
import { describeToolCall } from '../description/tool_call_description';
import { readScreen } from '../terminal/terminal_view';
import { readRowLabel } from './row_label';
import { getToolCallFacts } from './tool_call_facts';
import { readToolDetails } from './tool_details';

/**
 * Starts as a call that has finished without input or output; the given fields win over these
 * defaults.
 */
const makeCall = (fields: Partial<ToolUiPart>): ToolUiPart => ({
  type: 'exec.read',
  state: 'output-available',
  id: 'p1',
  toolCallId: 'c1',
  partKind: 'tool-call',
  ...fields,
});

// An id shaped like `exec_task-7` yields the task within it, while a plain `exec_7` counts only
// with a mode such as `async` or `interactive`. A reference in the input wins over `execId` if its
// kind is `execution`; one of kind `goal` is passed over. A reference in the output wins as well,
// even when it leads to nothing, as `run-3` does.
test.each([
  [{ execId: 'exec_task-7' }, 'task-7'],
  [{ execId: 'exec_7' }, ''],
  [{ execId: 'exec_7', executionMode: 'async' }, 'exec_7'],
  [{ input: { taskRef: { id: 'task-1', kind: 'execution' } }, execId: 'task-2' }, 'task-1'],
  [{ input: { taskRef: { id: 'task-1', kind: 'goal' } }, execId: 'task-2' }, 'task-2'],
  [{ output: '{"executionRef":{"execId":"run-3"}}', execId: 'task-2' }, ''],
  [{ output: '{"mode":"interactive","execId":"exec_8"}' }, 'exec_8'],
] as const)('%o leads to the execution %o', (fields, taskId) => {
  expect(getToolCallFacts(makeCall(fields)).execution.taskId).toBe(taskId);
});

// Columns: the execution's status, the call's state, the status expected in the facts, and whether
// the validation is kept. Canceling wipes out `running` but not `failed`.
test.each([
  ['running', 'canceled', '', false],
  ['failed', 'canceled', 'failed', true],
  ['awaiting_input', 'input-available', 'awaiting_input', true],
  ['running', 'input-available', 'running', false],
  ['validating', 'output-available', 'validating', true],
] as const)(
  'an execution that is %s, of a call that is %s',
  (executionStatus, state, status, isValidated) => {
    // The same pending validation goes into each row, so where it is missing from the result, the
    // status or the state removed it.
    const executionValidation = { status: 'pending', message: null } as const;
    const { execution } = getToolCallFacts(makeCall({ executionStatus, state, executionValidation }));
    expect([execution.status, execution.validation !== null]).toEqual([status, isValidated]);
    expect(execution.isInteractive).toBe(status === 'awaiting_input');
  },
);

test('the facts around a call', () => {
  // The goal lies under `data` and its id has spaces around it: the lookup has to go one level
  // down and trim.
  const output = JSON.stringify({ data: { goal: { id: ' g1 ', projectId: 't1', title: 'Ship' } } });
  // Also covers a tool name with a prefix and a verdict in capitals. The one `projectId` is
  // expected under three keys.
  expect(getToolCallFacts(makeCall({ type: '@acme:goal.update', output, verdict: 'HELD' }))).toMatchObject({
    goal: { entityType: 'goal', entityId: 'g1', scopeId: 't1', teamId: 't1', projectId: 't1', title: 'Ship' },
    verdict: 'held',
    producedUri: '',
  });
  const screenshot = makeCall({ type: 'browser.screenshot', output: '{"attachmentId":"a1"}' });
  expect(getToolCallFacts(screenshot).producedUri).toBe('attachment://a1');
  // The spread makes a new object, which is needed here: facts are remembered per part object, so
  // changing `state` in place would return the earlier address.
  expect(getToolCallFacts({ ...screenshot, state: 'output-error' }).producedUri).toBe('');
});

// A task whose title is `run_9` falls back to its summary, and an agent without a name is called
// by the position alone. For `crm.sync` the name is cut out and the separator stays in `after`.
test.each([
  [
    'create_task',
    { taskId: 't1', title: 'Ship' },
    { kind: 'task', verb: '创建任务', id: 't1', title: 'Ship' },
  ],
  [
    'create_task',
    { taskId: 't1', title: 'run_9' },
    { kind: 'summary', verb: '创建任务 · ', target: 'run_9' },
  ],
  [
    'assign_task',
    { nodeId: 'a1', position: 'QA' },
    { kind: 'agent', verb: '指派任务', id: 'a1', title: '(QA)' },
  ],
  ['crm.sync', { note: 'x' }, { kind: 'text', before: '', name: '同步数据', after: '· x' }],
  ['file.read', { path: 'a' }, { kind: 'summary', verb: '读取文件 · ', target: 'a' }],
])('the line of %s %o', (type, input, label) => {
  const part = makeCall({ type, input });
  const { category } = getToolCallFacts(part);
  const description = describeToolCall(part, formatMessage);
  expect(readRowLabel(part, category, description, formatMessage)).toMatchObject(label);
});

const failed = { state: 'output-error', errorText: 'No such file' } as const;
const patch = { old_text: 'a', new_text: 'b' };

// The input is folded only when there is an output to show. An output of `null` as JSON text
// counts as none. `"No  such file"` differs from the error text by its quotes and a second space,
// yet is taken for the same message and dropped.
test.each([
  ['an output', { output: 'done', input: { a: 1 } }, { output: { text: 'done' }, input: { isFolded: true } }],
  ['only an input', { input: { a: 1 } }, { output: null, input: { isFolded: false }, placeholder: null }],
  ['a command', { type: 'bash', input: { command: 'ls' } }, { input: { text: 'ls' } }],
  ['nothing yet', { state: 'input-streaming' }, { input: null, placeholder: 'running' }],
  ['nothing at all', { output: 'null' }, { output: null, placeholder: 'empty' }],
  [
    'an error said twice',
    { ...failed, output: '"No  such file"' },
    { output: null, errorText: 'No such file' },
  ],
  ['an error with more to say', { ...failed, output: 'Looked in /' }, { output: { text: 'Looked in /' } }],
  [
    'a failed change',
    { ...failed, type: 'file.patch', input: patch },
    { output: { diff: { status: 'failed' } } },
  ],
] as const)('the details of a call with %s', (_, fields, details) => {
  expect(readToolDetails(makeCall(fields))).toMatchObject(details);
});

test('a command that never ran shows why', () => {
  const call = makeCall({ type: 'shell.run', state: 'output-error', errorText: '\u001b[31mNo such folder' });
  // The colour code before the message is expected to be gone.
  const screen = { text: 'No such folder', truncated: false };
  expect(readScreen(call)).toEqual(screen);
  // An empty `stdout` still lets the error text through; the next line shows that any printed text
  // wins over it.
  expect(readScreen({ ...call, output: '{"stdout":"","exit_code":1}' })).toEqual(screen);
  expect(readScreen({ ...call, output: '{"stdout":"half","exit_code":1}' }).text).toBe('half');
});
