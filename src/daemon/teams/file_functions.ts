import { lstatSync, statSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { relative, sep } from 'node:path';
import { type JsonRecord, textOf } from '../../shared/api/json_record';
import type { FileChange } from '../../shared/api/sessions/types';
import { type DecodedText, decodeText } from '../../shared/text_decoding';
import { isDocument, lackOf, listNotes, readOnce } from '../attachments/document_text';
import { requireAnswer } from '../common/answering_folder';
import type { Wording } from '../common/language';
import { hasErrorCode } from '../common/process_state';
import { Refusal } from '../common/refusal';
import { optionalNumber, optionalText, requiredText } from '../common/request_fields';
import { encodeText, keepLineEnds, keepMark } from '../common/text_encoding';
import type { ModelFunction, Proposal } from '../models/model_function';
import { findPlace, readContained, writeContained } from '../projects/contained_files';
import { isForPrograms } from '../projects/program_places';
import { listProjectFiles, MOST_FILES } from '../projects/project_files';
import type { SessionRecord } from '../sessions/session_records';
import { compareFile, diffOf, hasChanged, patchOf } from './file_change';
import { cutLines } from './long_text';
import { requireFolder } from './team_files';
import type { StoredTeam } from './team_store';
import type { TeamWork } from './team_work';

export interface GroupParts {
  teamWork: TeamWork;
}

type FileFunction = ModelFunction<GroupParts>;

const MOST_BYTES = 20 * 1024 * 1024;

const isOffered: FileFunction['isOffered'] = (daemon, session) =>
  daemon.teamWork.postOf(session)?.isAtWork === true;

const getReady = async (daemon: GroupParts, session: SessionRecord): Promise<void> => {
  const post = daemon.teamWork.postOf(session);
  if (post) await requireAnswer(post.team.assetFolder);
};

function teamOf(daemon: GroupParts, session: SessionRecord): StoredTeam {
  const post = daemon.teamWork.postOf(session);
  if (!post)
    throw new Refusal('failed_precondition', {
      zh: '你已不在项目组中。',
      en: 'You are in no project group any more.',
    });
  requireFolder(post.team);
  return post.team;
}

const path = { type: 'string', description: 'The path within the shared folder, like notes/plan.md' };

function readText(team: StoredTeam, name: string): string {
  const decoded = decodeText(readContained(team.assetFolder, name, MOST_BYTES));
  if (decoded) return decoded.text;
  throw new Refusal('failed_precondition', { zh: `${name} 不是文本文件。`, en: `${name} holds no text.` });
}

/** The text of a file from one line on, also of a document whose own form isn't text. */
async function readLines(
  team: StoredTeam,
  name: string,
  firstLine: number,
  signal: AbortSignal,
): Promise<string> {
  const readFile = () => cutLines(readText(team, name), firstLine);
  if (!isDocument({ name })) return readFile();
  const place = findPlace(team.assetFolder, name);
  const read = () => readContained(team.assetFolder, name, MOST_BYTES);
  const document = await readOnce({ name }, `${versionOf(place)} ${place}`, read, signal);
  if (!document) return readFile();
  const lack = lackOf(document);
  if (lack && document.text === '') throw new Refusal('failed_precondition', lack);
  return [cutLines(document.text, firstLine), ...listNotes(name, document)].join('\n');
}

/** The text after one place in it has been changed. */
function patchText(text: string, name: string, input: JsonRecord): string {
  const given = textOf(input, 'old_text');
  // Models write `\n`, also for a file with the line ends of Windows.
  const withReturns = (piece: string) => piece.replace(/\r?\n/g, '\r\n');
  const hasReturns = (/^.*\r\n/.test(text) || !text.includes(given)) && text.includes(withReturns(given));
  const inItsLineEnds = (piece: string) => (hasReturns ? withReturns(piece) : piece);
  const old = inItsLineEnds(given);
  const [before, after, ...others] = old === '' ? [] : text.split(old);
  if (before === undefined || after === undefined || others.length > 0) {
    const place =
      after === undefined ? { zh: '没有', en: 'is not' } : { zh: '不止一处', en: 'is more than once' };
    throw new Refusal('failed_precondition', {
      zh: `${name} 中${place.zh} old_text，请先读取文件再试。`,
      en: `old_text ${place.en} in ${name}; read it and try again.`,
    });
  }
  return before + inItsLineEnds(requireContent(input, 'new_text')) + after;
}

function requireContent(input: JsonRecord, name: string): string {
  const content = input[name];
  if (typeof content === 'string') return content;
  throw new Refusal('invalid_argument', `${name} is required.`);
}

/** Refuses git's own folder as a place to write: git runs what it finds there, and members run no commands. */
function findPlaceToWrite({ assetFolder }: StoredTeam, name: string): string {
  const place = findPlace(assetFolder, name);
  if (!/[\\/]\.git([\\/]|$)/i.test(place)) return place;
  throw new Refusal('permission_denied', {
    zh: 'git 自己的目录不能改动。',
    en: 'The folder of git itself is not for you to change.',
  });
}

/** The name of the file itself that would be written: a link to it may have one that sounds harmless. */
function nameToWrite(team: StoredTeam, path: string): string {
  const way = relative(findPlace(team.assetFolder, '.'), findPlaceToWrite(team, path));
  return way.split(sep).join('/');
}

const readPath: FileFunction['readInput'] = (daemon, session, input) => ({
  ...input,
  path: nameToWrite(teamOf(daemon, session), requiredText(input, 'path')),
});

/** Tells one state of a file from another; null where there is no file. */
function versionOf(place: string): string | null {
  const entry = lstatSync(place, { throwIfNoEntry: false });
  return entry ? [entry.ino, entry.size, entry.mtimeMs, entry.ctimeMs].join(' ') : null;
}

/** The text that a file holds now; null where it has none, is too large or not for this user to read. */
function findText({ assetFolder }: StoredTeam, name: string): DecodedText | null {
  try {
    return decodeText(readContained(assetFolder, name, MOST_BYTES));
  } catch {
    return null;
  }
}

/** The change as the user would see it, in the file that lies there now. */
function describeChange(
  team: StoredTeam,
  { name, place, content }: { name: string; place: string; content: string },
): FileChange {
  const size = lstatSync(place, { throwIfNoEntry: false })?.size;
  const before = size === undefined ? '' : findText(team, name)?.text;
  // A file without a readable text can be replaced all the same.
  if (before === undefined) return { ...compareFile(name, '', content), replacedBytes: size };
  return { ...compareFile(name, before, content), patch: patchOf(name, before, content) };
}

/** A file keeps its encoding, by which other programs know it. */
function encodeFor(name: string, content: string, before: DecodedText | null): Uint8Array {
  const encoding = before?.encoding ?? 'utf-8';
  const bytes = encodeText(content, encoding);
  if (bytes) return bytes;
  throw new Refusal('failed_precondition', {
    zh: `${name} 的编码是 ${encoding}，其中没有新内容里的某些字符。请不要使用它们。`,
    en: `${name} is written in ${encoding}, which lacks some signs of the new text. Write it without them.`,
  });
}

interface Writing {
  verb: Wording;
  content: string;
  /** Only where a piece of the text changes: whoever names just that hears what has become of its lines. */
  before?: string;
}

const isNoText = (name: string) =>
  new Refusal('invalid_argument', {
    zh: `不能把文本写成 ${name}，否则没有程序能打开它。给 Word 用请写 .html 或 .rtf，给 Excel 用请写 .csv。`,
    en: `Text can’t be written as ${name}: no program would open it. Write .html or .rtf for Word, or .csv for Excel.`,
  });

/** Asks whether a file may be written. A yes holds for the file as it is now, and for no other. */
function proposeWriting(
  daemon: GroupParts,
  session: SessionRecord,
  name: string,
  makeWriting: (team: StoredTeam, isNew: boolean) => Writing,
): Proposal {
  if (isDocument({ name })) throw isNoText(name);
  const askedTeam = teamOf(daemon, session);
  const place = findPlace(askedTeam.assetFolder, name);
  if (lstatSync(place, { throwIfNoEntry: false })?.isDirectory())
    throw new Refusal('failed_precondition', { zh: `${name} 是文件夹。`, en: `${name} is a folder.` });
  // Taken first: what is read after them may be newer, and then the file counts as changed.
  const seen = versionOf(place);
  const known = seen === null ? null : findText(askedTeam, name);
  const { verb, before, ...writing } = makeWriting(askedTeam, seen === null);
  const content = known ? keepLineEnds(keepMark(writing.content, known), known) : writing.content;
  const bytes = encodeFor(name, content, known);
  return {
    reason: {
      zh: `在项目组“${askedTeam.title}”的共享目录中${verb.zh} ${name}。`,
      en: `${verb.en} ${name} in the shared folder of ${askedTeam.title}.`,
    },
    ...(isForPrograms(findPlace(askedTeam.assetFolder, '.'), place) && { lasts: 'program' }),
    describe: () => ({ fileChange: describeChange(askedTeam, { name, place, content }) }),
    async run() {
      await getReady(daemon, session);
      const team = teamOf(daemon, session);
      // Programs that keep folders in step with others mark files without changing them.
      const hasSameText = () => known !== null && findText(team, name)?.text === known.text;
      const isSame =
        nameToWrite(team, name) === name &&
        (versionOf(findPlace(team.assetFolder, name)) === seen || hasSameText());
      if (!isSame) throw hasChanged({ zh: name, en: name });
      writeContained(team.assetFolder, name, bytes);
      return { ok: true, path: name, ...(before !== undefined && { diff: diffOf(name, before, content) }) };
    },
  };
}

const forbidden = (name: string) =>
  new Refusal('permission_denied', {
    zh: `系统不允许读取文件夹 ${name}。`,
    en: `The system doesn’t let this application read the folder ${name}.`,
  });

/** The functions of a project group's member for the folder that the group shares. */
export const fileFunctions: readonly FileFunction[] = [
  {
    name: 'file_list',
    toolName: 'file.list',
    description: 'Lists the files of the shared folder.',
    parameters: {
      type: 'object',
      properties: {
        path: { type: 'string', description: 'A folder in it, only to see less than everything' },
      },
      additionalProperties: false,
    },
    isOffered,
    getReady,
    async run(daemon, session, input) {
      const { assetFolder } = teamOf(daemon, session);
      const name = optionalText(input, 'path') ?? '.';
      const rootPath = findPlace(assetFolder, '.');
      const folder = findPlace(assetFolder, name === '/' ? '.' : name);
      if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory()) {
        throw new Refusal('not_found', { zh: `没有文件夹 ${name}。`, en: `There is no folder ${name}.` });
      }
      // macOS asks the user which programs may see his folders, and lists nothing to the others.
      await readdir(folder).catch((error) => {
        if (hasErrorCode(error, 'EPERM')) throw forbidden(name);
      });
      const folders = { rootPath, linkedDirectories: [] };
      const files = await listProjectFiles(folders, { subpath: relative(rootPath, folder), query: null });
      return { files, ...(files.length === MOST_FILES && { isIncomplete: true }) };
    },
  },
  {
    name: 'file_read',
    toolName: 'file.read',
    description: 'Reads a file of the shared folder: text, PDF, Word, Excel or PowerPoint.',
    parameters: {
      type: 'object',
      properties: { path, firstLine: { type: 'integer', description: 'Only to go on in a long file' } },
      required: ['path'],
      additionalProperties: false,
    },
    isOffered,
    getReady,
    async run(daemon, session, input, signal) {
      const firstLine = optionalNumber(input, 'firstLine') ?? 1;
      return readLines(teamOf(daemon, session), requiredText(input, 'path'), firstLine, signal);
    },
  },
  {
    name: 'file_write',
    toolName: 'file.write',
    description:
      'Writes a text file in the shared folder, as a whole. To change a part of a file use file_patch.',
    parameters: {
      type: 'object',
      properties: { path, content: { type: 'string' } },
      required: ['path', 'content'],
      additionalProperties: false,
    },
    isOffered,
    getReady,
    readInput: readPath,
    propose(daemon, session, input) {
      const content = requireContent(input, 'content');
      return proposeWriting(daemon, session, requiredText(input, 'path'), (_team, isNew) => ({
        verb: isNew ? { zh: '新建', en: 'Creates' } : { zh: '整体替换', en: 'Replaces all of' },
        content,
      }));
    },
  },
  {
    name: 'file_patch',
    toolName: 'file.patch',
    description: 'Replaces a piece of a text file in the shared folder.',
    parameters: {
      type: 'object',
      properties: {
        path,
        old_text: { type: 'string', description: 'Exactly as it stands in the file, which has it once' },
        new_text: { type: 'string' },
      },
      required: ['path', 'old_text', 'new_text'],
      additionalProperties: false,
    },
    isOffered,
    getReady,
    readInput: readPath,
    propose(daemon, session, input) {
      const name = requiredText(input, 'path');
      return proposeWriting(daemon, session, name, (team) => {
        const before = readText(team, name);
        return { verb: { zh: '修改', en: 'Changes' }, content: patchText(before, name, input), before };
      });
    },
  },
];
