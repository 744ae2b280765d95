import { createHash } from 'node:crypto';
import { readdirSync, statSync } from 'node:fs';
import { resolve } from 'node:path';
import { ATTACHMENT_DIALOG_EXTENSIONS } from '../../shared/api/attachment_budget';
import { listOf, parseRecord, recordOf, textOf } from '../../shared/api/json_record';
import { toRefusal } from '../common/refusal';
import { noSuchFile, readContained } from '../projects/contained_files';
import { mediaTypeOf, type ProjectFolders, rootsOf } from '../projects/project_files';
import type { AttachmentStore } from './attachment_store';

const MOST_BYTES = 20 * 1024 * 1024;
const LONGEST_PATH = 300;

/** A file that a message names with an @ before it: kept as it was then, or why it could not be had. */
export type MentionedFile = { path: string } & ({ attachmentId: string } | { problem: string });

const isFile = (path: string): boolean => {
  try {
    return statSync(path, { throwIfNoEntry: false })?.isFile() ?? false;
  } catch {
    return false; // Below something that is no folder, or out of reach.
  }
};

interface Root {
  path: string;
  /** What lies in it, in small letters as some systems take them for the same. */
  names: readonly string[];
}

function openRoot(path: string): Root {
  try {
    return { path, names: readdirSync(path).map((name) => name.toLowerCase()) };
  } catch {
    return { path, names: [] };
  }
}

/**
 * Mostly an @ stands before the name of somebody, and a message may have thousands of them. What begins like a path of the
 * network isn't looked up, which would be to log in there.
 */
function mayHold({ names }: Root, text: string): boolean {
  if (/^[\\/]{2}/.test(text)) return false;
  const beginning = text.toLowerCase();
  return /^[./\\]/.test(text) || names.some((name) => beginning.startsWith(name));
}

/** The longest beginning of a text that is a file's path: names may hold blanks, and words may follow without any. */
function findFile(allRoots: readonly Root[], text: string): { root: string; path: string } | null {
  const roots = allRoots.filter((root) => mayHold(root, text)).map(({ path }) => path);
  if (roots.length === 0) return null;
  for (let end = text.length; end > 0; end -= 1) {
    if (/^\w\w/.test(text.slice(end - 1, end + 1))) continue;
    const path = text.slice(0, end);
    const root = roots.find((folder) => isFile(resolve(folder, path)));
    if (root !== undefined) return { root, path };
  }
  return null;
}

/**
 * What looks like the name of a file that isn't there. People, servers and functions in code are written in the same way, so
 * it has to be of a kind that people give to models.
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

/** Keeps the files that a text names with the session, but for those that came with the message, too. */
export function keepMentionedFiles(
  attachments: AttachmentStore,
  sessionId: string,
  folders: ProjectFolders,
  message: { text: string; attachmentIds: readonly string[] },
): MentionedFile[] {
  const roots = rootsOf(folders).map(openRoot);
  const attached = message.attachmentIds.map((id) => attachments.require(sessionId, id).content_hash);
  const files = new Map<string, MentionedFile>();
  let earlier: ReturnType<AttachmentStore['list']> | undefined;
  const findAttachment = (text: string) => {
    earlier ??= attachments.list(sessionId);
    const named = earlier.filter((each) => !each.is_copy && each.name !== '' && text.startsWith(each.name));
    return named.sort((left, right) => right.name.length - left.name.length)[0];
  };
  for (const [, text = ''] of message.text.matchAll(/(?<=^|\s)@(?=(\S.*))/g)) {
    const found = findFile(roots, text.slice(0, LONGEST_PATH));
    const attachment = found ? undefined : findAttachment(text);
    const path = found?.path ?? attachment?.name ?? LOST_PATH.exec(text)?.[0];
    if (path === undefined || files.has(path)) continue;
    if (attachment) {
      if (!attached.includes(attachment.content_hash)) files.set(path, { path, attachmentId: attachment.id });
      continue;
    }
    try {
      if (!found) throw noSuchFile(path);
      const bytes = readContained(found.root, path, MOST_BYTES);
      if (attached.includes(createHash('sha256').update(bytes).digest('hex'))) continue;
      const file = { name: path, mimeType: mediaTypeOf(path), bytes, isCopy: true as const };
      files.set(path, { path, attachmentId: attachments.add(sessionId, file).id });
    } catch (error) {
      files.set(path, { path, problem: toRefusal(error).message });
    }
  }
  return [...files.values()];
}
