/*
 * Answers questions about a tool call for the screens: its category, and whether it makes media,
 * shows a browser screenshot or acts in the built-in browser. The answers start from the tool's
 * name in bare, lower-case form, and the call's input or output is consulted only where the name
 * doesn't settle the matter. The tables are constant and nothing is remembered between calls, so
 * the functions may run in any order and on parts that are still changing.
 */
import { isRecord, type JsonRecord, parseRecord, textOf } from '../../../shared/api/json_record';
import { isMediaKind } from '../../resources/media_types';
import { isBrowserScreenshotResult } from '../../resources/tool_resources';
import { GENERAL_TOOLS } from '../known_tools/general_tools';
import { familyOf, type ToolCategory } from '../known_tools/tool_families';
import { TOOL_NAME_CATALOG } from '../known_tools/tool_name_catalog';
import type { ToolUiPart } from '../tools/tool_ui_part';
import { bareToolName, unwrapToolInvoke } from './tool_names';

/** Names of which nothing else is known. */
const categoryOfOtherNames: ReadonlyMap<string, ToolCategory> = new Map([
  ['find_files', 'legacy_glob'],
  ['read', 'legacy_read'],
  ['write', 'legacy_write'],
  ['edit', 'legacy_write'],
  ['delegate', 'legacy_delegate'],
]);

export function toolCategory(name: string, input?: unknown): ToolCategory {
  const bare = bareToolName(unwrapToolInvoke(name, input).type);
  // The first source that knows the name decides, even if its entry has no category. In that case
  // the map above is asked, and `generic` closes the chain, so there is a category for every name.
  const tool = TOOL_NAME_CATALOG.get(bare) ?? GENERAL_TOOLS.get(bare) ?? familyOf(bare);
  return tool?.category ?? categoryOfOtherNames.get(bare) ?? 'generic';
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
  // A name such as `video.model_list` settles the matter before category and input are looked at.
  if (/\.(?:model_list|list|status)$/.test(bareToolName(call.type))) return false;
  if (!isMediaKind(category ?? toolCategory(call.type, call.input))) return false;
  const { operator, op, action } = isRecord(call.input) ? call.input : {};
  // A null or absent field gives way to the next one, an empty text doesn't. Without an operation,
  // or with one that isn't text, the call counts as making something; ` List ` becomes `list` and
  // counts as asking.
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
  // Message parts have the tool in `name` and a kind such as `tool-call` in `type`; tool parts
  // have the tool itself in `type`. No input is passed on, so a call through the generic tool
  // isn't unwrapped here.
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
  // Underscores become dots, so that `browser_open` matches `browser.open`.
  if (!builtInBrowserActions.has(bareToolName(call.type).replaceAll('_', '.'))) return false;
  // For a call through the generic tool, the outer input can name a browser that the inner
  // arguments don't, so both are searched.
  return ![call.input, part.input, part.output].some(isRoutedToExternalBrowser);
}

const BUILT_IN_BROWSER_NAME = 'tessarin built-in';

const isRoutedToExternalBrowser = (value: unknown): boolean =>
  [...recordsInside(value)].some(namesOtherBrowser);

/** Tools wrap their answers, also as texts; the browser is named near the surface. */
function* recordsInside(value: unknown, depth = 0): Generator<JsonRecord> {
  // A text uses up a level as well: in a JSON text at depth 0, the record is at 1, its `data` at
  // 2, and anything inside that is dropped.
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
  // One sign is enough. A browser name counts only if it is neither blank nor the built-in one,
  // which has to be written in lower case above because `read` lowers what it finds.
  return (
    read('driver') === 'relay' ||
    read('action') === 'open_attach' ||
    read('connectionId', 'connection_id', 'browserId', 'browser_id', 'browserKind', 'browser_kind') !== '' ||
    !['', BUILT_IN_BROWSER_NAME].includes(read('browserName', 'browser_name'))
  );
}
