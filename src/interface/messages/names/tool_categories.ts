import { isRecord, type JsonRecord, parseRecord, textOf } from '../../../shared/api/json_record';
import { isMediaKind } from '../../resources/media_types';
import { isBrowserScreenshotResult } from '../../resources/tool_resources';
import type { ToolUiPart } from '../tools/tool_ui_part';
import { bareToolName, unwrapToolInvoke } from './tool_names';

export type ToolCategory =
  | 'shell'
  | 'http'
  | 'file'
  | 'memory'
  | 'agent'
  | 'browser'
  | 'context'
  | 'skill'
  | 'image'
  | 'video'
  | 'audio'
  | 'env'
  | 'legacy_grep'
  | 'legacy_glob'
  | 'legacy_read'
  | 'legacy_write'
  | 'legacy_delegate'
  | 'generic';

const categoryNames: readonly (readonly [ToolCategory, names: string])[] = [
  ['shell', 'shell.run exec.list exec.read exec.wait shell bash cmd terminal exec'],
  ['http', 'http.search http web_search search fetch browse web_fetch web'],
  ['file', 'file'],
  ['memory', 'memory'],
  ['agent', 'chat.list chat.history message.send agent session.spawn_topic'],
  ['browser', 'browser'],
  ['context', 'zarv.decide context'],
  ['skill', 'skill'],
  ['image', 'image'],
  ['video', 'video video.model_list'],
  ['audio', 'audio music.generate'],
  ['env', 'env'],
  ['legacy_grep', 'grep ripgrep search_content'],
  ['legacy_glob', 'glob find_files'],
  ['legacy_read', 'read_file read cat_file'],
  ['legacy_write', 'write_file write edit_file edit'],
  ['legacy_delegate', 'delegate subagent dispatch task'],
];
const categoryOfName = new Map(
  categoryNames.flatMap(([category, names]) => names.split(' ').map((name) => [name, category] as const)),
);

/** The first that fits counts. */
const categoryPrefixes: readonly (readonly [prefix: string, ToolCategory])[] = [
  ['file.', 'file'],
  ['agent.memory.', 'memory'],
  ['agent.', 'agent'],
  ['connector.', 'agent'],
  ['channel.', 'agent'],
  ['browser.', 'browser'],
  ['work.', 'context'],
  ['goal.', 'context'],
  ['plan.', 'context'],
  ['openui.', 'context'],
  ['schedule.', 'context'],
  ['task.', 'context'],
  ['skill.', 'skill'],
];

/** The broad kind of work that a call does. */
export function toolCategory(name: string, input?: unknown): ToolCategory {
  const bare = bareToolName(unwrapToolInvoke(name, input).type);
  return (
    categoryOfName.get(bare) ?? categoryPrefixes.find(([prefix]) => bare.startsWith(prefix))?.[1] ?? 'generic'
  );
}

const askingOperators: ReadonlySet<string> = new Set([
  'list',
  'models',
  'model_list',
  'get',
  'status',
  'info',
  'probe',
  'describe',
]);

/** Whether a media tool's call makes something, rather than asking about what there is. */
export function isActionToolCall(name: string, input?: unknown, category?: ToolCategory): boolean {
  const call = unwrapToolInvoke(name, input);
  if (/\.(?:model_list|list|status)$/.test(bareToolName(call.type))) return false;
  if (!isMediaKind(category ?? toolCategory(call.type, call.input))) return false;
  const { operator, op, action } = isRecord(call.input) ? call.input : {};
  const operation = operator ?? op ?? action;
  return !(typeof operation === 'string' && askingOperators.has(operation.trim().toLowerCase()));
}

/** The fields that message parts and tool parts share, under their names in either. */
interface ToolCallFields {
  readonly type: string;
  readonly name?: string;
  readonly input?: unknown;
  readonly argumentsJson?: string;
  readonly output?: unknown;
  readonly resultText?: string;
}

export function isBrowserScreenshotCall(part: ToolCallFields): boolean {
  const category = toolCategory(part.name || part.type);
  if (category !== 'browser') return false;
  const input = isRecord(part.input) ? part.input : parseRecord(part.argumentsJson ?? '');
  return isBrowserScreenshotResult(category, input, part.output ?? part.resultText);
}

const builtInBrowserActions: ReadonlySet<string> = new Set([
  'browser.open',
  'browser.goto',
  'browser.click',
  'browser.type',
  'browser.press',
  'browser.scroll',
]);

/** Whether the call drove the browser inside the application, and went well so far. */
export function isBuiltInBrowserActionCall(part: ToolUiPart): boolean {
  if (part.partKind === 'tool-result' || part.state === 'output-error' || part.state === 'canceled')
    return false;
  const call = unwrapToolInvoke(part.type, part.input);
  if (!builtInBrowserActions.has(bareToolName(call.type).replaceAll('_', '.'))) return false;
  return ![call.input, part.input, part.output].some(isRoutedToExternalBrowser);
}

const BUILT_IN_BROWSER_NAME = 'tessarin built-in';

const isRoutedToExternalBrowser = (value: unknown): boolean =>
  [...recordsInside(value)].some(namesOtherBrowser);

/** Tools wrap their answers, also as texts; the browser is named near the surface. */
function* recordsInside(value: unknown, depth = 0): Generator<JsonRecord> {
  if (depth > 2) return;
  if (typeof value === 'string') {
    if (/^\s*\{/.test(value)) yield* recordsInside(parseRecord(value), depth + 1);
  } else if (isRecord(value)) {
    yield value;
    for (const inner of [value.data, value.arguments, value.raw]) yield* recordsInside(inner, depth + 1);
  }
}

function namesOtherBrowser(record: JsonRecord): boolean {
  const read = (...names: string[]) =>
    textOf(record, ...names)
      .trim()
      .toLowerCase();
  return (
    read('driver') === 'relay' ||
    read('action') === 'open_attach' ||
    read('connectionId', 'connection_id', 'browserId', 'browser_id', 'browserKind', 'browser_kind') !== '' ||
    !['', BUILT_IN_BROWSER_NAME].includes(read('browserName', 'browser_name'))
  );
}
