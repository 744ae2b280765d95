/*
 * Finds out which tool a call really means and what to call it in front of the user. A name is
 * first unwrapped if it is the generic tool's, then looked up in the catalog, then among the
 * labels of extensions in the cached capabilities, and finally reduced to a phrase for its verb.
 * The cache is read afresh on each request, so the same name can get a better label later.
 */
import { isRecord, type JsonRecord, parseRecord, recordOf, recordsOf } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';
import { spaceCatalogCache } from '../../stores/space_catalog_cache';
import { LOCAL_SPACE_ID } from '../../stores/workspace_store';
import { type BilingualText, inLocale } from '../../texts/bilingual_text';
import type { FormatMessage } from '../../texts/message_formatter';
import { type KnownTool, TOOL_NAME_CATALOG } from '../known_tools/tool_name_catalog';

const INVOKE_NAME = /^(?:@tessarin[./]core[:/])?tool[._]invoke$/i;

/** Whether a tool is the generic one, which calls others. */
export const isInvokeName = (name: string): boolean => INVOKE_NAME.test(name.trim());

export const TOOL_SCOPE = /^@[\w.-]+(?:\/[\w-]+)?[/:]/;

/** The tool's name without the scope of its package. */
function stripToolNamespace(name: unknown): string {
  if (typeof name !== 'string') return '';
  return name
    .trim()
    .replace(TOOL_SCOPE, '')
    .replace(/^@tessarin(?:[./]core[_/:]|\/)/i, '');
}

export const bareToolName = (name: unknown): string => stripToolNamespace(name).toLowerCase();

interface UnwrappedCall {
  type: string;
  input?: unknown;
}

/** The tool that a call means, and its input: one through the generic tool stands for the one that it names. */
export function unwrapToolInvoke(name: string, input?: unknown): UnwrappedCall {
  const call = { type: name, input };
  if (!isRecord(input) || !isInvokeName(name)) return call;
  const innerName = input.toolName ?? input.tool_name ?? input.tool;
  if (!isNonBlankText(innerName)) return call;
  // Only one level is opened: if the inner tool is the generic one again, it stays as it is.
  return {
    type: innerName.trim(),
    input: readInnerArguments(input.arguments ?? input.args ?? input.input ?? {}),
  };
}

function readInnerArguments(value: unknown): JsonRecord {
  if (isRecord(value)) return value;
  // The result is a record in every case, so `[1]` given as text becomes `{ raw: '[1]' }`.
  return (typeof value === 'string' ? parseRecord(value) : undefined) ?? { raw: value };
}

export function lookupToolCatalogEntry(name: string, input?: unknown): KnownTool | undefined {
  const call = unwrapToolInvoke(name, input);
  const bare = bareToolName(call.type);
  // Without saying which skill, a reading is a search.
  if (bare === 'skill.read' && isRecord(call.input) && !namesSkill(call.input))
    return TOOL_NAME_CATALOG.get('skill.search');
  // The full name goes first, since `agent.list` is in the catalog only behind the core scope; the
  // bare name then serves tools called through other scopes.
  return TOOL_NAME_CATALOG.get(call.type.trim().toLowerCase()) ?? TOOL_NAME_CATALOG.get(bare);
}

const namesSkill = (input: JsonRecord): boolean =>
  [input, recordOf(input.param), recordOf(input.input)].some(({ id, skill, skillId, skill_id }) =>
    [id, skill, skillId, skill_id].some(isNonBlankText),
  );

/** The tool's name for the user; never its id. */
export function toolDisplayName(name: string, translate?: FormatMessage, input?: unknown): string {
  const entry = lookupToolCatalogEntry(name, input);
  // The empty default makes a missing message falsy, so that the entry's own text takes over.
  if (entry) return translate?.(entry.key, undefined, '') || inLocale(entry);
  const { type } = unwrapToolInvoke(name, input);
  return spaceCatalogToolLabel(type) ?? verbFallbackToolName(stripToolNamespace(type));
}

export function toolBilingualName(name: string, input?: unknown): BilingualText | undefined {
  const entry = lookupToolCatalogEntry(name, input);
  return entry && { zh: entry.zh, en: entry.en };
}

/** Whether an id with its scope names a tool or a skill of the system's or of an extension. */
export function isKnownTool(id: string): boolean {
  const name = id.trim().toLowerCase();
  // Core ids are judged by the catalog alone. Ids of extensions must match with their scope,
  // unlike in the search for labels, which ignores it.
  if (/^@tessarin[./]core[/:]/.test(name)) return lookupToolCatalogEntry(name) !== undefined;
  return spaceCatalogTools().some((tool) =>
    idsOfTool(tool).some((known) => typeof known === 'string' && known.trim().toLowerCase() === name),
  );
}

/** Loads nothing: names get better once the list is there. */
function spaceCatalogTools(): JsonRecord[] {
  const { tools, skills } = recordOf(spaceCatalogCache.getCachedCapabilities(LOCAL_SPACE_ID));
  return [tools, skills].flatMap(recordsOf);
}

const idsOfTool = ({ name, id, toolName }: JsonRecord) => [name, id, toolName];

/** The label that an extension gave its tool. */
function spaceCatalogToolLabel(name: string): string | undefined {
  const wanted = bareToolName(name);
  const isWanted = (value: unknown) => typeof value === 'string' && bareToolName(value) === wanted;
  for (const tool of spaceCatalogTools()) {
    // A match without a usable label doesn't end the search; a later tool of the same bare name
    // may have one.
    if (!idsOfTool(tool).some(isWanted)) continue;
    const labels = [tool.displayName, tool.nameZh, tool.label, tool.name];
    const found = labels.find((text): text is string => isHumanToolLabel(text, name));
    if (found) return found.trim();
  }
  return undefined;
}

/** Some extensions repeat the id as the label. */
function isHumanToolLabel(label: unknown, name: string): boolean {
  if (!isNonBlankText(label)) return false;
  const text = label.trim();
  // A colon, dot or underscore anywhere marks the text as an id, as does an `@` at its start.
  return text !== name && text !== stripToolNamespace(name) && !/^@|[:._]/.test(text);
}

const verbPhrases: readonly (readonly [words: string, phrase: BilingualText])[] = [
  ['list ls', { zh: '查询列表', en: 'List items' }],
  ['history', { zh: '读取历史', en: 'Read history' }],
  ['read get load', { zh: '读取数据', en: 'Read data' }],
  ['open', { zh: '打开内容', en: 'Open content' }],
  ['update write patch edit', { zh: '更新数据', en: 'Update data' }],
  ['save', { zh: '保存数据', en: 'Save data' }],
  ['sync', { zh: '同步数据', en: 'Sync data' }],
  ['send message', { zh: '发送消息', en: 'Send message' }],
  ['search find fetch', { zh: '检索信息', en: 'Search information' }],
  ['query', { zh: '查询数据', en: 'Query data' }],
  ['create add', { zh: '创建数据', en: 'Create data' }],
  ['delete remove', { zh: '删除数据', en: 'Delete data' }],
  ['generate', { zh: '生成内容', en: 'Generate content' }],
  ['screenshot', { zh: '截取画面', en: 'Take a screenshot' }],
  ['navigate', { zh: '执行导航', en: 'Navigate' }],
  ['click', { zh: '执行点击', en: 'Click' }],
  ['type', { zh: '输入内容', en: 'Type text' }],
  ['close', { zh: '关闭内容', en: 'Close content' }],
];
/**
 * One entry per word; a word listed in two rows would get the phrase of the later one.
 */
const phraseOfVerb = new Map(
  verbPhrases.flatMap(([words, phrase]) => words.split(' ').map((word) => [word, phrase] as const)),
);
const unknownToolPhrase = { zh: '调用扩展能力', en: 'Use an extension' };

/** A phrase for the first verb in the tool's id. */
function verbFallbackToolName(bareName: string): string {
  const words = bareName.toLowerCase().split(/[^a-z0-9]+/);
  // The order of words in the id decides, not that of the table. `weather.forecast_get2` splits
  // into `weather`, `forecast` and `get2`; without its digit the last is `get`, which gives `Read
  // data`. `sendMessage` stays one word and finds nothing.
  const phrase = words.map((word) => phraseOfVerb.get(word.replace(/\d+$/, ''))).find(Boolean);
  return inLocale(phrase ?? unknownToolPhrase);
}
