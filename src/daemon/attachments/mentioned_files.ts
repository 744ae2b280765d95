import { createHash } from 'node:crypto';
import { readdirSync, statSync } from 'node:fs';
import { resolve } from 'node:path';
import { ATTACHMENT_DIALOG_EXTENSIONS } from '../../shared/api/attachment_budget';
import { listOf, parseRecord, recordOf, textOf } from '../../shared/api/json_record';
import { isSilent, noAnswer } from '../common/answering_folder';
import { toRefusal } from '../common/refusal';
import { asWritten } from '../common/written_path';
import { noSuchFile, readContained } from '../projects/contained_files';
import { mediaTypeOf, type ProjectFolders, rootsOf } from '../projects/project_files';
import type { AttachmentStore } from './attachment_store';

const MOST_BYTES = 20 * 1024 * 1024;
/** Chinese is written without blanks, so one may also stand behind any of its characters and marks. */
const MENTION = /(?<=^|[\s\p{Script=Han}\u3000-\u303f\uff00-\uffef])@(?=\S)/gu;
const LONGEST_PATH = 4096;
const LONGEST_NAME = 255;

/** A file that a message names with an @ before it: kept as it was then, or why it could not be had. */
export type MentionedFile = { path: string } & ({ attachmentId: string } | { problem: string });

const isFile = (path: string): boolean => {
  try {
    return statSync(asWritten(path), { throwIfNoEntry: false })?.isFile() ?? false;
  } catch {
    return false; // Out of reach.
  }
};

interface Name {
  /** Some systems take them for the same. There may be more of them than in the name. */
  smallLetters: string;
  length: number;
}

/** The names with which a path can go on in a folder. */
function readNames(folder: string): readonly Name[] {
  try {
    const names = ['.', '..', folder, ...readdirSync(asWritten(folder))];
    // Written by hand, a letter is one sign, for which a name from a Mac may have two.
    return [...new Set(names.flatMap((name) => [name, name.normalize()]))].map((name) => ({
      smallLetters: name.toLowerCase(),
      length: name.length,
    }));
  } catch {
    return [];
  }
}

interface Disk {
  readNames(folder: string): readonly Name[];
  isFile(path: string): boolean;
}

/** Answers the same path a second time without reading anew. */
function readOnce<Answer>(read: (path: string) => Answer): (path: string) => Answer {
  const known = new Map<string, Answer>();
  return (path) => {
    const answer = known.get(path) ?? read(path);
    known.set(path, answer);
    return answer;
  };
}

const longestOf = (texts: readonly string[]): string =>
  texts.reduce((longest, text) => (text.length > longest.length ? text : longest), '');

/**
 * The longest beginning of a text that is a file's path: names may hold blanks and line breaks, and words may follow without
 * any. Mostly an @ stands before the name of somebody, and a message may have thousands of them, so each path is read once.
 */
function findPath(folder: string, text: string, disk: Disk): string {
  const beginning = text.slice(0, LONGEST_NAME).toLowerCase();
  const paths = disk.readNames(folder).flatMap(({ smallLetters, length }) => {
    if (!beginning.startsWith(smallLetters)) return [];
    const path = text.slice(0, length);
    const place = resolve(folder, path);
    const [mark = ''] = /^[\\/]/.exec(text.slice(length)) ?? [];
    const rest = mark && findPath(place, text.slice(length + 1), disk);
    if (rest) return path + mark + rest;
    return !/^\w\w/.test(text.slice(length - 1, length + 1)) && disk.isFile(place) ? path : [];
  });
  return longestOf(paths);
}

/**
 * A text that looks like the name of a file that isn't there. People, servers and functions in code are written in
 * the same way, so it has to be of a kind that people give to models.
 */
const LOST_PATH = new RegExp(
  `^[^\\s,;:!?()'"，。；：！？、（）“”《》]*[\\p{L}\\p{N}_]\\.(?:${ATTACHMENT_DIALOG_EXTENSIONS.join('|')})(?![\\w(]|\\.\\w)`,
  'iu',
);

/** The files that a stored message has named. */
export function mentionedFilesOf({ metadataJson = '' }: { metadataJson?: string }): MentionedFile[] {
  const kept = listOf(parseRecord(metadataJson)?.mentionedFiles).map(recordOf);
  return kept.map((file) => {
    const [path, attachmentId, problem] = ['path', 'attachmentId', 'problem'].map((name) =>
      textOf(file, name),
    );
    return { path: path ?? '', ...(attachmentId ? { attachmentId } : { problem: problem ?? '' }) };
  });
}

/** Keeps the files that a text names with the session, none of them twice where it came with the message, too. */
export function keepMentionedFiles(
  attachments: AttachmentStore,
  sessionId: string,
  folders: ProjectFolders,
  message: { text: string; attachmentIds: readonly string[] },
  isShared = false,
): MentionedFile[] {
  const away = rootsOf(folders).find(isSilent);
  const roots = rootsOf(folders).filter((root) => !isSilent(root));
  const disk = { readNames: readOnce(readNames), isFile: readOnce(isFile) };
  const attached = new Map(
    message.attachmentIds.map((id) => [attachments.require(sessionId, id).content_hash, id]),
  );
  const files = new Map<string, MentionedFile>();
  let earlier: ReturnType<AttachmentStore['list']> | undefined;
  const findAttachment = (text: string) => {
    earlier ??= attachments.list(sessionId);
    const named = earlier.filter((each) => !each.is_copy && each.name !== '' && text.startsWith(each.name));
    return named.sort((left, right) => right.name.length - left.name.length)[0];
  };
  for (const { index } of message.text.matchAll(MENTION)) {
    const text = message.text.slice(index + 1, index + 1 + LONGEST_PATH);
    const found = longestOf(roots.map((root) => findPath(root, text, disk)));
    const attachment = found ? undefined : findAttachment(text);
    const path = found || attachment?.name || LOST_PATH.exec(text)?.[0];
    if (path === undefined || files.has(path)) continue;
    if (attachment) {
      files.set(path, { path, attachmentId: attached.get(attachment.content_hash) ?? attachment.id });
      continue;
    }
    try {
      const root = roots.find((folder) => found && isFile(resolve(folder, found)));
      if (root === undefined) throw away === undefined ? noSuchFile(path) : noAnswer(away);
      const bytes = readContained(root, path, MOST_BYTES);
      const file = { name: path, mimeType: mediaTypeOf(path), bytes, isCopy: true as const, isShared };
      const known = attached.get(createHash('sha256').update(bytes).digest('hex'));
      files.set(path, { path, attachmentId: known ?? attachments.add(sessionId, file).id });
    } catch (error) {
      files.set(path, { path, problem: toRefusal(error).message });
    }
  }
  return [...files.values()];
}
