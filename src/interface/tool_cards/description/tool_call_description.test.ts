/*
 * Checks the line, icons and flags that describeToolCall gives for many kinds of calls. Most calls
 * go through one helper, which supplies the message formatter, so the expected verbs are texts in
 * Chinese rather than message keys. The first tests vary the state of a call, the large table
 * varies tool and arguments for finished calls, and the last two let the output decide the verb or
 * the target.
 */
import { expect, test } from 'vitest';
import type { ToolUiState } from '../../messages/tools/tool_ui_part';
import { formatMessage } from '../../texts/message_formatter';
import { describeToolCall } from './tool_call_description';

/**
 * The state defaults to a finished call, so a test that leaves it out expects the verb without a
 * failure or a prefix. isDenied can't be given here; a test that needs it calls describeToolCall
 * itself.
 */
const describeCall = (
  type: string,
  input?: unknown,
  state: ToolUiState = 'output-available',
  output?: string,
) => describeToolCall({ type, input, state, output }, formatMessage);

test('a call is described in one line, with its state', () => {
  // The command stands here twice, and the one under param wins: the target is pwd, not the two
  // lines beside it.
  const input = { command: 'ls\n-la', param: { command: 'pwd' } };
  expect(describeCall('@tessarin.core:shell.run', input, 'output-error')).toEqual({
    verb: '执行失败',
    target: 'pwd',
    summary: '执行失败 · pwd',
    iconName: 'terminal',
    displayIcon: 'alert-circle',
    isFailed: true,
    isBusy: false,
    isCanceled: false,
    statusClass: 'text-destructive-text',
  });
  expect(describeCall('shell.run', input, 'input-available')).toMatchObject({
    summary: '执行 · pwd',
    isBusy: true,
  });
  // A canceled call keeps its plain verb behind a prefix, whereas a failed one has the verb itself
  // changed.
  expect(describeCall('shell.run', input, 'canceled').summary).toBe('已取消 · 执行 · pwd');
  const denied = { type: 'shell.run', input, state: 'canceled', isDenied: true } as const;
  expect(describeToolCall(denied, formatMessage).summary).toBe('已拒绝 · 执行 · pwd');
  expect(describeCall('file.read', {}, 'output-error')).toMatchObject({ verb: '读取文件失败' });
  // The key is left out altogether, not set to an empty string.
  expect(describeCall('file.read', {})).not.toHaveProperty('target');
});

test('work counts as handed out only once it is', () => {
  const input = { recipient: 'Ana' };
  // Each of these states has a verb of its own, and a space instead of the dot comes before the
  // recipient.
  const states = ['input-available', 'output-error', 'canceled'] as const;
  expect(states.map((state) => describeCall('chat.send', input, state).summary)).toEqual([
    '正在交给 Ana',
    '未能交给 Ana',
    '已取消 · 交给 Ana',
  ]);
});

/**
 * Shown shortened in the table, as its first eight and last four characters: 0a1b2c3d…89ab.
 */
const uuid = '0a1b2c3d-0000-4000-8000-0123456789ab';

// Each row holds type, input, icon and summary. Several guard an edge: a size equal to the aspect
// ratio is shown once, a count of 0 is still a value, a run id is not shown, keys and passwords
// are passed over, and "Basic training" is not taken for a credential. The type constructor must
// not find the member that every plain object inherits.
test.each([
  ['tool.invoke', { toolName: 'file.read', arguments: { path: 'a.md' } }, 'file-text', '读取文件 · a.md'],
  ['file.write', { uri: 'file://docs/plan.md' }, 'file-plus', '写入文件 · plan.md'],
  ['file.write', { path: 'a.md\nb.sh' }, 'file-plus', '写入文件 · a.md[U+000A]b.sh'],
  ['plan.propose', { items: [{ title: ' Ship ' }] }, 'sparkles', '提案更新计划 · Ship'],
  ['plan.propose', { items: [1, 2] }, 'sparkles', '提案更新计划 · 共 2 项计划'],
  ['goal.update', { param: { changes: [{ content: 'Test' }] } }, 'check-square', '更新目标与任务 · Test'],
  ['openui.schema', { components: ['Card', ' ', 'Tabs'] }, 'sparkles', '读取界面组件规范 · Card, Tabs'],
  ['agent.memory.recall', { query: 'run_0af' }, 'database', '检索智能体记忆'],
  ['connector.reply', { param: { deep: { note: 'Hi' } } }, 'layers', '回复连接器事件 · Hi'],
  [
    'video.generate',
    { aspectRatio: '16:9', size: '16:9', duration: 5, firstFrame: 'a.png', path: 'out/v.mp4' },
    'video',
    '生成视频 · v.mp4 · 16:9 5s · 首帧',
  ],
  ['image.generate', { referenceImages: ['a'], prompt: 'A cat' }, 'image', '生成图片 · 垫图×1 · A cat'],
  ['music.generate', { title: 'Dawn', instrumental: true }, 'volume', '生成音乐 · Dawn · 纯音乐'],

  ['file', {}, 'file-search', '列出目录'],
  ['file', { operator: 'inspect', path: 'src' }, 'file-search', '列出目录 · src'],
  ['file', { operator: 'inspect', path: 'a/Makefile' }, 'file-text', '读取 · a/Makefile'],
  ['file', { op: 'chmod', path: 'a' }, 'file-text', 'chmod · a'],
  ['edit_file', { path: 'file:///a.ts' }, 'file-plus', '写入 · /a.ts'],
  ['memory', { key: 'user.*' }, 'bookmark', '列出记忆 · user.*'],
  ['memory', { key: 'user.name' }, 'bookmark', '读取记忆 · user.name'],
  ['browser', { action: 'goto', url: 'https://a.org/b' }, 'external-link', '打开页面 · a.org/b'],
  ['web_search', { q: 'tea' }, 'search', '搜索网页 · tea'],
  ['task', { instruction: 'Look' }, 'sparkles', '派生代理 · Look'],

  ['chat.send', { recipient: 'Ana', message: 'Look' }, 'layers', '已交给 Ana'],
  ['assign_task', { expertName: 'Ana', position: 'QA' }, 'sparkles', '指派任务 · Ana (QA)'],
  ['appoint_position', { name: 'Ana', role: 'Lead' }, 'sparkles', '动态任命 · Ana 担任「Lead」'],
  ['request_recruitment', { role: 'QA', gap: 'tests' }, 'folder-plus', '提招募需求 · 需「QA」· tests'],

  ['crm.sync', { action: 'pull', id: 7, count: 0 }, 'wrench', '同步数据:pull · 0'],
  ['crm.sync', { run: 'run_01', uri: `crm://${uuid}` }, 'wrench', '同步数据 · 0a1b2c3d…89ab'],
  ['crm.sync', { apiKey: 'sk-1', login: { password: 'a' }, region: 'EU' }, 'wrench', '同步数据 · EU'],
  ['shell.run', { command: 'crm --api-key sk-1 sync' }, 'terminal', '执行 · crm --api-key [REDACTED] sync'],
  [
    'http.search',
    { query: 'Basic training for new recruits' },
    'search',
    '网页联网检索 · Basic training for new recruits',
  ],
  ['constructor', undefined, 'wrench', '调用扩展能力'],
])('%s %o', (type, input, iconName, summary) => {
  expect(describeCall(type, input)).toMatchObject({ iconName, summary });
});

test('what a file tool answers tells a file from a directory', () => {
  // Operator and arguments stay alike, so that the output alone can tip the verb: a.d is a
  // directory despite its extension, and a is a file although the answer contains the word
  // directory.
  const inspect = (path: string, output: string) =>
    describeCall('file', { operator: 'inspect', path }, 'output-available', output).verb;
  expect(inspect('a.d', '[dir] b')).toBe('列出目录');
  expect(inspect('a', 'a is a file, not a directory')).toBe('读取');
});

test('the film that a tool made names the call', () => {
  // The text is JSON with its backslashes escaped once more, so the parsed path is
  // C:\films\cat.mp4, and its last part becomes the target.
  const output = '{"Path":"C:\\\\films\\\\cat.mp4"}';
  expect(describeCall('video', {}, 'output-available', output).target).toBe('cat.mp4');
});
