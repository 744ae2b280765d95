/*
 * Checks the execution panel's state and the labels without a daemon. The panel gets a client
 * whose reads stay pending until a test answers them by position, so a test can let a later read
 * finish before an earlier one. After answering, a test awaits `settle` before it looks at the
 * state. `beforeEach` replaces the pending questions, the recorded windows and the panel, so
 * nothing carries over between tests.
 */
import { beforeEach, expect, test } from 'vitest';
import type { ExecutionTaskItem, TaskList } from '../../../shared/api/task_records';
import { commandText, durationText, previewTitle, toolLabel } from './execution_labels';
import { canRevealPreview, createExecutionTaskPanel } from './execution_task_panel';

const task = (execId: string, fields: Partial<ExecutionTaskItem> = {}): ExecutionTaskItem => ({
  execId,
  spaceId: 's1',
  mode: 'async',
  status: 'running',
  updatedAtUnixMs: 1,
  ...fields,
});

/** Answers in the order in which the test gives them. */
function createQuestions<Answer>() {
  const questions: { resolve(answer: Answer): void; reject(error: Error): void }[] = [];
  const ask = () => new Promise<Answer>((resolve, reject) => questions.push({ resolve, reject }));
  return { questions, ask };
}

/**
 * A timer fires after the promise callbacks already waiting, so the panel has taken in an answer
 * by the time this resolves.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

let lists = createQuestions<TaskList>();
let details = createQuestions<ExecutionTaskItem>();
let windows: unknown[] = [];
let panel = createPanel();

/**
 * The client reads `lists`, `details` and `windows` at the time of a call, not when the panel is
 * made.
 */
function createPanel() {
  return createExecutionTaskPanel({
    listTasks: () => lists.ask(),
    getTask: () => details.ask(),
    openPluginRendererWindow: async (payload) => windows.push(payload) > 0,
    openFileInManager: async () => true,
  });
}

beforeEach(() => {
  lists = createQuestions();
  details = createQuestions();
  windows = [];
  panel = createPanel();
});

const shownIds = () => panel.state.get().items.map(({ execId }) => execId);

test('lists what runs in the background, and drops answers that were overtaken', async () => {
  panel.setSpace('s1');
  panel.reload();
  panel.reload();
  // The second read is answered first. The answer to the first read then comes too late and must
  // not replace it.
  lists.questions[1]?.resolve({
    items: [task('a'), task('b', { updatedAtUnixMs: 2 }), task('c', { mode: 'sync' })],
  });
  lists.questions[0]?.resolve({ items: [task('old')] });
  await settle();
  // `c` is missing because it ran in sync mode, and `b` leads with update time 2 against 1.
  expect([shownIds(), panel.state.get().loading]).toEqual([['b', 'a'], false]);

  // The first report moves `a` to the front with time 3. The next two are ignored: one belongs to
  // another space, the other has no id.
  panel.applyUpdate(task('a', { updatedAtUnixMs: 3 }));
  panel.applyUpdate(task('x', { spaceId: 's2' }));
  panel.applyUpdate(task('', {}));
  expect(shownIds()).toEqual(['a', 'b']);
  panel.reload();
  // The space changes while the read for `s1` is still pending, so its answer must not land in
  // `s2`.
  panel.setSpace('s2');
  lists.questions[2]?.resolve({ items: [task('late')] });
  await settle();
  expect(panel.state.get()).toMatchObject({ items: [], open: false });
});

test('keeps what a report leaves out, and reads a finished execution once more', async () => {
  panel.openTask(' exec_task-7 ');
  const input = { command: 'ls' };
  details.questions[0]?.resolve(task('task-7', { input, result: { preview: 'p' } }));
  await settle();
  // The empty input of the report must not wipe the one already loaded. The finished status also
  // starts a second read, which is `details.questions[1]`.
  panel.applyUpdate(task('task-7', { status: 'completed', input: {}, result: {} }));
  expect(panel.state.get()).toMatchObject({
    selectedExecutionId: 'task-7',
    detail: { status: 'completed', input, result: { preview: 'p' } },
    detailLoading: false,
  });
  // A failed read reports its error but leaves the detail that was there.
  details.questions[1]?.reject(new Error('gone'));
  await settle();
  expect(panel.state.get()).toMatchObject({ detailError: 'gone', detail: { input } });

  await panel.openWindowFromCurrent();
  expect(windows).toMatchObject([
    { title: 'task-7', target: { uri: 'exec://task-7', content: '# \ntask-7' } },
  ]);
});

test('previews a file or a text, and offers its folder where there is one', () => {
  const canReveal = (path: string, projectId?: string) => {
    panel.openPreview({ path, projectId });
    return canRevealPreview(panel.state.get());
  };
  panel.openPreview({ path: ' ', text: ' ' });
  expect(panel.state.get().open).toBe(false);
  // A relative path can be placed only with the help of a project.
  expect(canReveal('a/b.txt')).toBe(false);
  expect(canReveal('a/b.txt', 'p1')).toBe(true);
  expect(canReveal('/home/a.txt')).toBe(true);
  expect(canReveal('attachment://a', 'p1')).toBe(false);
});

test('says in words what ran and for how long', () => {
  expect(toolLabel({ toolId: '@tessarin.core:exec.read' })).toBe('读取执行输出');
  expect(toolLabel({ toolId: '@acme.x:tool.run' })).toBe('tool.run');
  expect(commandText({ input: { command: ['npm', 1, 'test'] } })).toBe('npm test');
  expect(previewTitle({ path: 'skills/report/SKILL.md' })).toBe('技能 · report');
  // 13400 − 1000 is 12400 ms, shown in whole seconds while it runs. The finished one took 1200 ms
  // and keeps a decimal.
  expect(durationText({ status: 'running', createdAtUnixMs: 1000 }, 13_400)).toBe('12s');
  expect(durationText({ status: 'failed', startedAtUnixMs: 1000, finishedAtUnixMs: 2200 }, 0)).toBe('1.2s');
  expect(durationText({ status: 'failed', startedAtUnixMs: 2000, updatedAtUnixMs: 1000 }, 0)).toBe('');
});
