/*
 * Turns the raw fields of an execution into the short texts that the list and the detail view
 * show. Status, mode and validation go through `nameOf`, which looks a value up in a bilingual
 * table and picks the current language. Helpers return an empty string where there is nothing to
 * show, and callers rely on that to leave elements out.
 */
import type { ExecutionTaskItem } from '../../../shared/api/task_records';
import { skillNameFromPath } from '../../messages/tool_text';
import { type BilingualText, inLocale } from '../../texts/bilingual_text';
import { enUs } from '../../texts/en_us/catalog';
import { formatDurationMs, formatElapsedSeconds } from '../../texts/formats';
import { zhCn } from '../../texts/zh_cn/catalog';
import type { PreviewTarget } from '../entities/preview_target';

const statuses: Readonly<Record<string, BilingualText>> = {
  queued: { zh: zhCn.chat.executionQueued, en: enUs.chat.executionQueued },
  starting: { zh: zhCn.chat.executionStarting, en: enUs.chat.executionStarting },
  running: { zh: '运行中', en: 'Running' },
  awaiting_input: { zh: '等待输入', en: 'Waiting for input' },
  validating: { zh: '校验中', en: 'Checking' },
  unknown: { zh: '结果未知', en: 'Outcome unknown' },
  completed: { zh: '已完成', en: 'Done' },
  failed: { zh: zhCn.chat.executionFailed, en: enUs.chat.executionFailed },
};
const modes: Readonly<Record<string, BilingualText>> = {
  interactive: { zh: '交互终端', en: 'Terminal' },
  async: { zh: '后台执行', en: 'Background' },
  sync: { zh: '同步调用', en: 'Direct call' },
};
const validations: Readonly<Record<string, BilingualText>> = {
  passed: { zh: '校验通过', en: 'Check passed' },
  failed: { zh: '校验失败', en: 'Check failed' },
  pending: { zh: '校验中', en: 'Checking' },
};
/**
 * Matched against the end of a tool id, so the prefix that names the extension doesn't matter.
 */
const tools: readonly (readonly [idEnd: string, name: BilingualText])[] = [
  ['exec.list', { zh: '列出执行记录', en: 'List executions' }],
  ['exec.read', { zh: '读取执行输出', en: 'Read output' }],
  ['task.submit', { zh: '提交执行', en: 'Submit an execution' }],
];
/**
 * Statuses during which the clock still runs. `unknown` is not among them, so its duration ends at
 * a recorded time.
 */
const ACTIVE_STATUSES = new Set(['queued', 'starting', 'running', 'awaiting_input', 'validating']);

/**
 * `Object.hasOwn` keeps a value such as `constructor` from finding a member that the table
 * inherits.
 */
const nameOf = (names: Readonly<Record<string, BilingualText>>, value = '', fallback = '') => {
  const name = Object.hasOwn(names, value) ? names[value] : undefined;
  return name ? inLocale(name) : fallback;
};

/**
 * A status that the table lacks shows as it came, whereas an unfamiliar mode or validation shows
 * nothing.
 */
export const statusLabel = ({ status = '' }: ExecutionTaskItem) => nameOf(statuses, status, status);
export const modeLabel = ({ mode }: ExecutionTaskItem) => nameOf(modes, mode);
export const validationLabel = ({ validation }: ExecutionTaskItem) => nameOf(validations, validation?.status);
export const isActive = ({ status = '' }: ExecutionTaskItem) => ACTIVE_STATUSES.has(status);

export function toolLabel({ toolId = '' }: ExecutionTaskItem): string {
  const known = tools.find(([end]) => toolId.endsWith(end));
  return known ? inLocale(known[1]) : toolId.slice(toolId.lastIndexOf(':') + 1);
}

/** How long an execution took, or has taken by now. */
export function durationText(task: ExecutionTaskItem, nowMs: number): string {
  // A time of 0 counts as missing and gives way to the next one. With a start at 1000 and `nowMs`
  // at 13400, a running task has taken 12400 ms; a finished one ignores `nowMs`. No duration is
  // shown when the end lies before the start.
  const start = task.startedAtUnixMs || task.createdAtUnixMs;
  const end = isActive(task) ? nowMs : task.finishedAtUnixMs || task.updatedAtUnixMs;
  if (!start || !end || end < start) return '';
  return isActive(task) ? formatElapsedSeconds(end - start) : formatDurationMs(end - start);
}

export function commandText({ input }: ExecutionTaskItem): string {
  // The first of the three names that is neither null nor undefined wins, even if its value is
  // blank. In a list, parts that aren't strings are dropped: `['npm', 1, 'test']` reads `npm
  // test`.
  const command = input?.command ?? input?.cmd ?? input?.script;
  if (Array.isArray(command)) return command.filter((part) => typeof part === 'string').join(' ');
  return typeof command === 'string' && command.trim() ? command : '';
}

/** Whatever an error says beside its message. */
export function detailsText(details: unknown): string {
  if (details === undefined || details === null) return '';
  // `JSON.stringify` answers undefined for a function or a symbol, hence the last resort to
  // `String`.
  return typeof details === 'string' ? details : (JSON.stringify(details, null, 2) ?? String(details));
}

export function previewTitle(preview: PreviewTarget | null): string {
  const title = preview?.title ?? '';
  const skill = skillNameFromPath(preview?.path || title);
  // A skill's name replaces the title just where the title is empty or merely names `SKILL.md`; a
  // title with more to say stays.
  if (skill && (title === '' || title.includes('SKILL.md'))) {
    return inLocale({ zh: `技能 · ${skill}`, en: `Skill · ${skill}` });
  }
  return title || inLocale({ zh: '预览', en: 'Preview' });
}
