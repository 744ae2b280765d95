/*
 * Sums up a run of tool calls in one translated line with an icon and a state. The calls are
 * counted by state and the most pressing state is chosen; their categories choose the wording and
 * the icon. If only some calls failed, a tally of the states is added.
 */
import type { ToolCategory } from '../../messages/known_tools/tool_families';
import { toolCategory } from '../../messages/names/tool_categories';
import type { ToolIconName } from '../../messages/names/tool_icons';
import type { ToolUiPart } from '../../messages/tools/tool_ui_part';
import { inLocale } from '../../texts/bilingual_text';
import type { FormatMessage } from '../../texts/message_formatter';

export type ToolGroupState = 'running' | 'failed' | 'canceled' | 'done';

export interface ToolGroupSummary {
  summary: string;
  iconName: ToolIconName;
  /**
   * Strict: `failed` as soon as one call has failed.
   */
  state: ToolGroupState;
  /**
   * The four states add up to `total`.
   */
  counts: Readonly<Record<ToolGroupState | 'total', number>>;
}

/** Of a group whose calls all belong to the categories. */
const families = [
  { categories: ['shell'], message: 'Shell', iconName: 'terminal' },
  { categories: ['http'], message: 'WebSearch', iconName: 'search' },
  { categories: ['legacy_grep', 'legacy_glob'], message: 'SearchFiles', iconName: 'file-search' },
  { categories: ['file', 'legacy_read', 'legacy_write'], message: 'FileOps', iconName: 'file-text' },
] as const satisfies readonly {
  categories: readonly ToolCategory[];
  /**
   * The middle of a catalogue key: Shell and Done make `chat.toolGroupShellDone`.
   */
  message: string;
  iconName: ToolIconName;
}[];
/**
 * Used when no single family covers the run, as with web_fetch next to file.read.
 */
const mixed = { message: 'Generic', iconName: 'wrench' } as const;
const messageStates = { running: 'Running', failed: 'Failed', canceled: 'Canceled', done: 'Done' } as const;

/**
 * Whatever isn't pending, failed or canceled counts as done, and so would a state added later.
 */
const stateOfCall = ({ state }: ToolUiPart): ToolGroupState => {
  if (state === 'input-streaming' || state === 'input-available') return 'running';
  if (state === 'output-error') return 'failed';
  return state === 'canceled' ? 'canceled' : 'done';
};

/** The one line under which a run of tool calls is folded. */
export function summarizeToolGroup(parts: readonly ToolUiPart[], translate: FormatMessage): ToolGroupSummary {
  const counts = { total: parts.length, running: 0, failed: 0, canceled: 0, done: 0 };
  for (const part of parts) counts[stateOfCall(part)] += 1;
  // The order is the ranking: a failure outweighs a running call, and that a canceled one. An
  // empty run is `done`.
  const state = (['failed', 'running', 'canceled'] as const).find((name) => counts[name] > 0) ?? 'done';

  const used = new Set(parts.map(({ type, input }) => toolCategory(type, input)));
  // Categories may differ within a family: grep and glob together still make a file search.
  const isWithin = (categories: readonly ToolCategory[]) =>
    [...used].every((category) => categories.includes(category));
  const { message, iconName } = families.find(({ categories }) => isWithin(categories)) ?? mixed;
  // Of five calls with two failed the line says 2; a run that is done says the total.
  const count = state === 'done' ? counts.total : counts[state];
  const summary = translate(`chat.toolGroup${message}${messageStates[state]}`, { count });

  // When all calls failed, the count in the line already says so and the tally is left out.
  const isPartlyFailed = counts.failed > 0 && counts.failed < counts.total;
  return { summary: isPartlyFailed ? summary + tally(counts) : summary, iconName, state, counts };
}

/**
 * Successes and failures are always named, the other two only above zero. Both languages are
 * filled side by side, so a new entry belongs in both lists.
 */
function tally({ done, failed, running, canceled }: ToolGroupSummary['counts']): string {
  const zh = [`成功 ${done}`, `异常 ${failed}`];
  const en = [`${done} succeeded`, `${failed} failed`];
  if (running > 0) {
    zh.push(`执行中 ${running}`);
    en.push(`${running} running`);
  }
  if (canceled > 0) {
    zh.push(`已取消 ${canceled}`);
    en.push(`${canceled} canceled`);
  }
  return inLocale({ zh: `（${zh.join('，')}）`, en: ` (${en.join(', ')})` });
}
