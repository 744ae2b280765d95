/*
 * Describes calls of tools with short general names by a verb, an icon and a target. `tools` is
 * the table of rules, and `GENERAL_TOOLS` spreads it into a map with one entry per name when the
 * module loads. `describeGeneralTool` looks up the tool, settles the operator, finds the operation
 * for it and lets the operation's own icon and target reader override the tool's. Rules that
 * several tools share stand in separate objects, and a few rules look at the call's arguments or
 * output to choose.
 */
import { type JsonRecord, parseRecord, recordOf } from '../../../shared/api/json_record';
import type { MessageKey } from '../../texts/message_keys';
import type { ToolIconName } from '../names/tool_icons';
import { lastSegment, stripUriScheme, truncateValue, uriTail } from '../tool_text';
import {
  addressOrUri,
  argument,
  argumentOrUri,
  type CallSubject,
  type DescribedCall,
  fileNameOf,
  pickArgument,
  type ReadTarget,
} from './call_arguments';
import type { ToolCategory } from './tool_families';

/** Every verb stands in the catalogs twice: as it is, and for a call that failed. */
type VerbName = {
  /**
   * Derived from the keys of the failed forms: a key `chat.toolVerbFileReadFailed` gives
   * `FileRead`. A verb without a failed message among the keys therefore doesn't compile here.
   */
  [Key in MessageKey]: Key extends `chat.toolVerb${infer Name}Failed` ? Name : never;
}[MessageKey];

/**
 * An icon or target reader left out here falls back to the tool's own.
 */
interface Operation {
  verb: VerbName;
  iconName?: ToolIconName;
  readTarget?: ReadTarget;
}

/**
 * The function form is for calls whose operator alone doesn't settle the verb.
 */
type OperationOf = Operation | ((call: DescribedCall) => Operation);

/**
 * `names` and the keys of `operations` are lists split at single blanks.
 */
interface GeneralTool {
  names: string;
  category?: ToolCategory;
  /** The action of a call that names none. */
  operator?: string;
  iconName: ToolIconName;
  readTarget: ReadTarget;
  /** By operator. */
  operations?: Readonly<Record<string, OperationOf>>;
  /** For every other operator; without it, the operator itself is the verb. */
  otherwise?: OperationOf;
}

/**
 * This and the next one are named because `inspect` picks one of the two for each call.
 */
const readFile: Operation = { verb: 'FileRead' };
const listDirectory: Operation = { verb: 'FileList', iconName: 'file-search' };
const memoryKey = argumentOrUri('key id content query name');

/**
 * There is no `otherwise`, so an operator outside this table is shown by itself. `readTarget`
 * refers to `fileTarget` ahead of its place in the module, which works only because function
 * declarations are hoisted.
 */
const fileWork: Omit<GeneralTool, 'names'> = {
  iconName: 'file-text',
  readTarget: fileTarget,
  operations: {
    'read view cat': readFile,
    'write create': { verb: 'FileWrite', iconName: 'file-plus' },
    'patch edit str_replace modify': { verb: 'FileEdit', iconName: 'file-edit' },
    'glob find_files': { verb: 'FileGlob', iconName: 'file-search' },
    list: listDirectory,
    tree: { verb: 'FileTree', iconName: 'file-search' },
    'grep search': { verb: 'FileSearch', iconName: 'search' },
    'delete remove unlink': { verb: 'FileDelete', iconName: 'trash' },
    'mkdir create_dir': { verb: 'FileMkdir', iconName: 'folder-plus' },
    'move rename': { verb: 'FileMove' },
    outline: { verb: 'FileOutline', iconName: 'list-tree' },
    inspect: (call) => (looksLikeDirectory(fileTarget(call), call.output) ? listDirectory : readFile),
  },
};

/**
 * A search reads the query before the address, other requests the address first.
 */
const webRequest: Omit<GeneralTool, 'names'> = {
  iconName: 'globe',
  readTarget: argumentOrUri('url uri href query'),
  operations: {
    search: { verb: 'HttpSearch', iconName: 'search', readTarget: argument('query q keyword url') },
  },
  otherwise: { verb: 'HttpRequest' },
};

/**
 * `agent` sets no default operator, so a bare call reads as `AgentInspect`; `subagent`, `dispatch`
 * and `task` default to `spawn`.
 */
const agentWork: Omit<GeneralTool, 'names'> = {
  iconName: 'sparkles',
  readTarget: argumentOrUri('instruction task name role agentId memberId'),
  operations: {
    spawn: { verb: 'AgentSpawn' },
    send: { verb: 'AgentSend' },
    wait: { verb: 'AgentWait' },
    signal: { verb: 'AgentSignal' },
  },
  otherwise: { verb: 'AgentInspect' },
};

/**
 * A shared object is spread last, so a field it defines would override the entry's own; the shared
 * ones therefore set neither `names`, `category` nor `operator`. A name may stand in one entry
 * only, as a later one would replace it in the map.
 */
const tools: readonly GeneralTool[] = [
  { names: 'file', category: 'file', operator: 'list', ...fileWork },
  { names: 'list_dir', operator: 'list', ...fileWork },
  { names: 'tree', operator: 'tree', ...fileWork },
  { names: 'read_file cat_file', category: 'legacy_read', operator: 'read', ...fileWork },
  { names: 'write_file edit_file', category: 'legacy_write', operator: 'write', ...fileWork },
  {
    names: 'shell bash cmd terminal exec',
    category: 'shell',
    iconName: 'terminal',
    readTarget: argument('command cmd script'),
    otherwise: { verb: 'ShellRun' },
  },
  {
    names: 'gwt',
    iconName: 'wrench',
    readTarget: argument('taskId title description parentId'),
    operations: {
      create: { verb: 'GwtCreate' },
      update: { verb: 'GwtUpdate' },
      delete: { verb: 'GwtDelete' },
      'list get': { verb: 'GwtQuery' },
    },
    otherwise: { verb: 'GwtTask' },
  },
  {
    names: 'browser',
    category: 'browser',
    iconName: 'globe',
    readTarget: addressOrUri('url uri selector target action'),
    operations: {
      'open open_url navigate goto visit inspect': {
        verb: 'BrowserOpen',
        iconName: 'external-link',
        readTarget: addressOrUri('url uri target'),
      },
      switch: {
        verb: 'BrowserSwitch',
        iconName: 'external-link',
        readTarget: argumentOrUri('targetId target_id target'),
      },
      list_targets: {
        verb: 'BrowserListTargets',
        iconName: 'layers',
        readTarget: argumentOrUri('type target'),
      },
      'screenshot capture': {
        verb: 'BrowserScreenshot',
        iconName: 'camera',
        readTarget: argument('url selector target'),
      },
      click: {
        verb: 'BrowserClick',
        iconName: 'mouse-pointer',
        readTarget: argument('selector target text'),
      },
      'evaluate script type fill input': {
        verb: 'BrowserInput',
        iconName: 'code',
        readTarget: argument('text value selector target script expression'),
      },
      scroll: { verb: 'BrowserScroll', readTarget: argument('direction selector target') },
      wait: { verb: 'BrowserWait', iconName: 'clock', readTarget: argument('selector target') },
    },
    otherwise: { verb: 'BrowserAction' },
  },
  { names: 'http fetch browse web_fetch web', category: 'http', ...webRequest },
  { names: 'web_search', category: 'http', operator: 'search', ...webRequest },
  {
    names: 'skill',
    category: 'skill',
    iconName: 'sparkles',
    readTarget: argumentOrUri('name id source skill query'),
    operations: {
      'get inspect': { verb: 'SkillGet' },
      'find search list': { verb: 'SkillFind' },
      'install add': { verb: 'SkillInstall' },
      'delete remove uninstall': { verb: 'SkillUninstall' },
    },
    otherwise: { verb: 'SkillRun' },
  },
  {
    names: 'memory',
    category: 'memory',
    iconName: 'bookmark',
    readTarget: memoryKey,
    operations: {
      'write save set': { verb: 'MemorySave' },
      'delete remove forget': { verb: 'MemoryDelete' },
      list: { verb: 'MemoryList' },
      'read get': { verb: 'MemoryRead' },
    },
    // A pattern names several.
    otherwise: (call) => ({ verb: /^$|\*$/.test(memoryKey(call)) ? 'MemoryList' : 'MemoryRead' }),
  },
  {
    names: 'todo todos',
    iconName: 'check-square',
    readTarget: argument('title content todo task id'),
    operations: {
      'create add': { verb: 'TodoCreate' },
      'update complete check toggle': { verb: 'TodoUpdate' },
      'delete remove': { verb: 'TodoDelete' },
    },
    otherwise: { verb: 'TodoList' },
  },
  {
    names: 'image',
    category: 'image',
    iconName: 'image',
    readTarget: argumentOrUri('prompt subject description text path uri'),
    operations: { inspect: { verb: 'ImageInspect' } },
    otherwise: { verb: 'ImageGenerate' },
  },
  {
    names: 'video',
    category: 'video',
    iconName: 'video',
    // Tries the arguments, then the file that the output names, then the address in the input, so
    // a call without a prompt can still show what it made.
    readTarget: (call) =>
      argument('subject prompt description text')(call) ||
      truncateValue(outputFileName(call.output)) ||
      uriTail(call.input),
    operations: { inspect: { verb: 'VideoInspect' } },
    otherwise: { verb: 'VideoGenerate' },
  },
  {
    names: 'audio',
    category: 'audio',
    iconName: 'volume',
    readTarget: argumentOrUri('text prompt description'),
    operations: { list: { verb: 'AudioList' }, inspect: { verb: 'AudioInspect' } },
    otherwise: { verb: 'AudioGenerate' },
  },
  { names: 'agent', category: 'agent', ...agentWork },
  { names: 'subagent dispatch task', category: 'legacy_delegate', operator: 'spawn', ...agentWork },
  {
    names: 'context',
    category: 'context',
    iconName: 'layers',
    readTarget: argument('key archiveKey'),
    otherwise: { verb: 'ContextInspect' },
  },
  {
    names: 'tool',
    iconName: 'wrench',
    readTarget: argument('name toolName'),
    operations: { load: { verb: 'ToolLoad' } },
    otherwise: { verb: 'ToolInspect' },
  },
  {
    names: 'env',
    category: 'env',
    iconName: 'layers',
    readTarget: argument('summary'),
    otherwise: { verb: 'EnvInspect' },
  },
  {
    names: 'ripgrep search_content',
    category: 'legacy_grep',
    iconName: 'search',
    readTarget: argument('pattern query regex'),
    otherwise: { verb: 'FileSearch' },
  },
  {
    names: 'glob',
    category: 'legacy_glob',
    iconName: 'file-search',
    readTarget: argument('pattern glob'),
    otherwise: { verb: 'FileGlob' },
  },
];

/** Tools with short general names, which the name catalog doesn't hold. */
export const GENERAL_TOOLS: ReadonlyMap<string, GeneralTool> = new Map(
  tools.flatMap((tool) => tool.names.split(' ').map((name) => [name, tool] as const)),
);

interface GeneralSubject extends CallSubject {
  /** The name of the verb's message, or the operator of a call that does something unusual. */
  verb: { name: VerbName } | { operator: string };
}

/**
 * An unknown tool name gives undefined, the sign that no rule here applies.
 */
export function describeGeneralTool(call: DescribedCall): GeneralSubject | undefined {
  const tool = GENERAL_TOOLS.get(call.name);
  if (!tool) return undefined;
  // The call's own operator wins over the tool's default: `read_file` with none counts as `read`
  // and becomes `FileRead`, while `http` with none stays empty and falls to `otherwise`.
  const operator = call.operator || tool.operator || '';
  const found = findOperation(tool, operator);
  const operation = typeof found === 'function' ? found(call) : found;
  // `file` with the operator `chmod` has no operation: the verb is then `{ operator: 'chmod' }`,
  // and icon and target come from the tool.
  return {
    verb: operation ? { name: operation.verb } : { operator },
    iconName: operation?.iconName ?? tool.iconName,
    target: (operation?.readTarget ?? tool.readTarget)(call),
  };
}

function findOperation(
  { operations = {}, otherwise }: GeneralTool,
  operator: string,
): OperationOf | undefined {
  // Compares whole words in exact case, and the first entry that lists the operator wins. An empty
  // operator matches nothing, as long as no key has a doubled blank.
  const named = Object.entries(operations).find(([operators]) => operators.split(' ').includes(operator));
  return named?.[1] ?? otherwise;
}

function fileTarget({ input }: DescribedCall): string {
  const path = stripUriScheme(
    String(pickArgument({ input }, 'path file filePath pattern content target') ?? ''),
  );
  return truncateValue(path || (typeof input.uri === 'string' ? input.uri.replace(/^file:\/\//i, '') : ''));
}

const knownFileNames = /^(?:dockerfile|makefile|license|procfile|gemfile|rakefile)$/i;

/** Whether a file tool was used on a directory: its output tells, else the path's form. */
function looksLikeDirectory(path: string, output: unknown): boolean {
  if (typeof output === 'string') {
    // These signs are tried first, so output that has one of them and also the phrase below counts
    // as a directory.
    const signs =
      /\[dir\] |\[file\] |\(empty directory\)|\[Truncated: showing first 200 entries\]|is a directory, not a file/;
    if (signs.test(output)) return true;
    if (output.includes('is a file, not a directory')) return false;
  }
  // From here on the output has settled nothing, and the path alone decides.
  if (path.endsWith('/')) return true;
  const name = lastSegment(path);
  // A last segment without a dot passes for a directory unless it is a known file name: `src`
  // does, `Makefile` and `main.ts` don't.
  return name === '' || name === '.' || !(name.includes('.') || knownFileNames.test(name));
}

/** The file that a media tool says it made. */
function outputFileName(output: unknown): string {
  // Text that doesn't parse as a record becomes an empty one, so the lookups below simply find
  // nothing.
  const result: JsonRecord = typeof output === 'string' ? (parseRecord(output) ?? {}) : recordOf(output);
  const path = result.path ?? result.Path;
  if (typeof path === 'string') return fileNameOf(path);
  const address = result.uri ?? result.Uri;
  if (typeof address !== 'string' || address.startsWith('video://jobs/')) return '';
  return lastSegment(stripUriScheme(address));
}
