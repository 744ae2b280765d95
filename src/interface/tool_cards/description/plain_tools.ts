/*
 * Describes calls of tools with short general names, where the operator says what is done.
 * describePlainTool finds the tool by name, settles the operator, has findOperation choose the
 * operation and takes verb, icon and target from it, with the tool's own icon and reader as
 * fallback. Verbs are names of messages, checked by type against the message keys, so the wording
 * itself isn't here. The helpers at the end read paths from arguments and judge by a tool's output
 * what it worked on or made.
 */
import { type JsonRecord, parseRecord, recordOf } from '../../../shared/api/json_record';
import type { ToolIconName } from '../../messages/names/tool_icons';
import { lastSegment, stripUriScheme, truncateValue, uriTail } from '../../messages/tool_text';
import type { MessageKey } from '../../texts/message_keys';
import {
  addressOrUri,
  argument,
  argumentOrUri,
  type DescribedCall,
  fileNameOf,
  pickArgument,
  type ReadTarget,
} from './call_arguments';
import type { CallSubject } from './known_tools';

/** Every verb stands in the catalogs twice: as it is, and for a call that failed. */
type VerbName = {
  /**
   * Keeps the middle of each key that ends in Failed: 'chat.toolVerbFileReadFailed' gives
   * 'FileRead', while 'chat.toolVerbFileRead' gives never and drops out of the union. A verb in
   * the table therefore compiles only if its message for a failed call exists.
   */
  [Key in MessageKey]: Key extends `chat.toolVerb${infer Name}Failed` ? Name : never;
}[MessageKey];

/**
 * An icon or reader left out here is taken from the tool, each independently of the other.
 */
interface Operation {
  verb: VerbName;
  iconName?: ToolIconName;
  readTarget?: ReadTarget;
}

/**
 * The function form is for operators whose meaning depends on the arguments or the output of the
 * call.
 */
type OperationOf = Operation | ((call: DescribedCall) => Operation);

interface PlainTool {
  /**
   * One or more names separated by single spaces; the keys of operations are written the same way.
   */
  names: string;
  iconName: ToolIconName;
  readTarget: ReadTarget;
  /** By operator. */
  operations?: Readonly<Record<string, OperationOf>>;
  /** For every other operator; without it, the operator itself is the verb. */
  otherwise?: OperationOf;
}

/** What some tools do when the call doesn't say it. */
const defaultOperators: Readonly<Record<string, string>> = {
  file: 'list',
  list_dir: 'list',
  tree: 'tree',
  read_file: 'read',
  cat_file: 'read',
  write_file: 'write',
  edit_file: 'write',
  web_search: 'search',
  subagent: 'spawn',
  dispatch: 'spawn',
  task: 'spawn',
};

/**
 * Named because inspect in the file entry has to choose between this and listDirectory once it
 * sees the call. It has no icon and so shows the one of the file tool.
 */
const readFile: Operation = { verb: 'FileRead' };
const listDirectory: Operation = { verb: 'FileList', iconName: 'file-search' };
const memoryKey = argumentOrUri('key id content query name');

/**
 * The file entry is the one without otherwise: an operator it doesn't list, say 'chmod', is shown
 * as the verb itself. The other entries always end in a named verb.
 */
const plainTools: readonly PlainTool[] = [
  {
    names: 'file read_file write_file edit_file cat_file tree list_dir',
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
      // inspect works on files and directories alike, so the verb is decided from the output or,
      // failing that, from the path.
      inspect: (call) => (looksLikeDirectory(fileTarget(call), call.output) ? listDirectory : readFile),
    },
  },
  {
    names: 'shell bash cmd terminal exec',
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
  {
    names: 'http web_search fetch browse web_fetch web',
    iconName: 'globe',
    readTarget: argumentOrUri('url uri href query'),
    operations: {
      search: { verb: 'HttpSearch', iconName: 'search', readTarget: argument('query q keyword url') },
    },
    otherwise: { verb: 'HttpRequest' },
  },
  {
    names: 'skill',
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
    iconName: 'image',
    readTarget: argumentOrUri('prompt subject description text path uri'),
    operations: { inspect: { verb: 'ImageInspect' } },
    otherwise: { verb: 'ImageGenerate' },
  },
  {
    names: 'video',
    iconName: 'video',
    // Words that describe the video come first, then the name of the file it became, and last the
    // end of an address in the input. Each step is reached only if the one before gave an empty
    // text.
    readTarget: (call) =>
      argument('subject prompt description text')(call) ||
      truncateValue(outputFileName(call.output)) ||
      uriTail(call.input),
    operations: { inspect: { verb: 'VideoInspect' } },
    otherwise: { verb: 'VideoGenerate' },
  },
  {
    names: 'audio',
    iconName: 'volume',
    readTarget: argumentOrUri('text prompt description'),
    operations: { list: { verb: 'AudioList' }, inspect: { verb: 'AudioInspect' } },
    otherwise: { verb: 'AudioGenerate' },
  },
  {
    names: 'agent subagent dispatch task',
    iconName: 'sparkles',
    readTarget: argumentOrUri('instruction task name role agentId memberId'),
    operations: {
      spawn: { verb: 'AgentSpawn' },
      send: { verb: 'AgentSend' },
      wait: { verb: 'AgentWait' },
      signal: { verb: 'AgentSignal' },
    },
    otherwise: { verb: 'AgentInspect' },
  },
  {
    names: 'context',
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
    iconName: 'layers',
    readTarget: argument('summary'),
    otherwise: { verb: 'EnvInspect' },
  },
  {
    names: 'ripgrep search_content',
    iconName: 'search',
    readTarget: argument('pattern query regex'),
    otherwise: { verb: 'FileSearch' },
  },
  {
    names: 'glob',
    iconName: 'file-search',
    readTarget: argument('pattern glob'),
    otherwise: { verb: 'FileGlob' },
  },
];

/**
 * Every name of an entry leads to the same object. A name given to two entries would go to the
 * later one.
 */
const toolOfName = new Map(
  plainTools.flatMap((tool) => tool.names.split(' ').map((name) => [name, tool] as const)),
);

/**
 * A caller has to tell the two forms of verb apart: a name still needs its message looked up, an
 * operator is the raw word from the call.
 */
interface PlainSubject extends CallSubject {
  /** The name of the verb's message, or the operator of a call that does something unusual. */
  verb: { name: VerbName } | { operator: string };
}

/** For short general names that the catalog of tools doesn't hold. */
export function describePlainTool(call: DescribedCall): PlainSubject | undefined {
  const tool = toolOfName.get(call.name);
  if (!tool) return undefined;
  // An empty operator counts as missing. 'web_search' without one becomes 'search', finds that
  // operation in the http entry and ends as HttpSearch with the search icon. 'bash' has no default
  // and passes '', which leads to otherwise. Each name of the file entry has a default, because
  // that entry has no otherwise; a name added there without one would get an empty verb.
  const operator = call.operator || defaultOperators[call.name] || '';
  const found = findOperation(tool, operator);
  const operation = typeof found === 'function' ? found(call) : found;
  // Icon and target fall back separately: a browser scroll has its own reader but keeps the globe
  // of the browser entry.
  return {
    verb: operation ? { name: operation.verb } : { operator },
    iconName: operation?.iconName ?? tool.iconName,
    target: (operation?.readTarget ?? tool.readTarget)(call),
  };
}

function findOperation({ operations = {}, otherwise }: PlainTool, operator: string): OperationOf | undefined {
  // Compares whole words, with case: 'open' finds the key 'open open_url navigate goto visit
  // inspect', 'ope' and 'Open' don't. If an operator stood in two keys, the first would win.
  const named = Object.entries(operations).find(([operators]) => operators.split(' ').includes(operator));
  return named?.[1] ?? otherwise;
}

function fileTarget({ input }: DescribedCall): string {
  const path = stripUriScheme(
    String(pickArgument({ input }, 'path file filePath pattern content target') ?? ''),
  );
  return truncateValue(path || (typeof input.uri === 'string' ? input.uri.replace(/^file:\/\//i, '') : ''));
}

/**
 * Names without a dot that are files all the same; looksLikeDirectory would otherwise take them
 * for directories. The match covers the whole name, so 'licenses' isn't one of them.
 */
const knownFileNames = /^(?:dockerfile|makefile|license|procfile|gemfile|rakefile)$/i;

/** Whether a file tool was used on a directory: its output tells, else the path's form. */
function looksLikeDirectory(path: string, output: unknown): boolean {
  // What the tool reported outweighs the form of the path, which is only a guess. An output that
  // isn't text, or that has none of these phrases, leaves the decision to the path.
  if (typeof output === 'string') {
    // Phrases of the file tool's own output. They have to match its wording exactly, or the path
    // decides instead.
    const signs =
      /\[dir\] |\[file\] |\(empty directory\)|\[Truncated: showing first 200 entries\]|is a directory, not a file/;
    if (signs.test(output)) return true;
    if (output.includes('is a file, not a directory')) return false;
  }
  if (path.endsWith('/')) return true;
  const name = lastSegment(path);
  // An empty name or '.' means a directory. Otherwise a dot in the name or a known file name makes
  // it a file: 'src' is a directory, 'main.ts' and 'Makefile' are files.
  return name === '' || name === '.' || !(name.includes('.') || knownFileNames.test(name));
}

/** The file that a media tool says it made. */
function outputFileName(output: unknown): string {
  // The output may come as an object or as JSON text. Text that doesn't parse to a record counts
  // as an empty one, so the function ends with ''.
  const result: JsonRecord = typeof output === 'string' ? (parseRecord(output) ?? {}) : recordOf(output);
  // Both spellings of the key are accepted, here and for the address, and the lower-case one wins.
  // A path that is text outweighs any address.
  const path = result.path ?? result.Path;
  if (typeof path === 'string') return fileNameOf(path);
  const address = result.uri ?? result.Uri;
  if (typeof address !== 'string' || address.startsWith('video://jobs/')) return '';
  return lastSegment(stripUriScheme(address));
}
