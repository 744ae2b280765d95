import type { DiffRow, FileChange } from '../../shared/api/sessions/types';
import { patchOfRows, wholeLinesOf } from '../../shared/line_comparison';
import type { Wording } from '../common/language';
import { Refusal } from '../common/refusal';
import { compareLines } from './compare_lines';

/** How many unchanged lines stand on either side of a change. */
const SURROUNDINGS = 3;
/** A row costs something besides its text. */
const ROW_SIZE = 32;
const MOST_SENT = 256 * 1024;

interface Lines {
  texts: readonly string[];
  /** Whether a carriage return stands before the line's break. Elsewhere it is a sign like others. */
  returns: readonly boolean[];
}

function linesOf(text: string): Lines {
  const lines = text === '' ? [] : text.split('\n');
  const returns = lines.map((line, index) => index < lines.length - 1 && line.endsWith('\r'));
  return { texts: lines.map((line, index) => (returns[index] ? line.slice(0, -1) : line)), returns };
}

/** The rows near a change, each piece below its place in both versions. */
function cutIntoHunks(rows: readonly DiffRow[]): DiffRow[] {
  const places: { start: number; end: number }[] = [];
  for (const [index, { kind }] of rows.entries()) {
    if (kind === 'context') continue;
    const start = Math.max(0, index - SURROUNDINGS);
    const end = index + SURROUNDINGS + 1;
    const last = places.at(-1);
    if (last && start <= last.end) last.end = end;
    else places.push({ start, end });
  }
  return places.flatMap(({ start, end }): DiffRow[] => {
    const hunk = rows.slice(start, end);
    const side = (name: 'oldLine' | 'newLine') => {
      const ofSide = hunk.filter((row) => row[name] !== undefined);
      return `${ofSide[0]?.[name] ?? 0},${ofSide.length}`;
    };
    return [{ kind: 'hunk', text: `@@ -${side('oldLine')} +${side('newLine')} @@` }, ...hunk];
  });
}

/** The lines between the first change and the last, with some around them; `from` and `rest` count those that are left out. */
function findChanged(old: readonly string[], next: readonly string[]) {
  const shorter = Math.min(old.length, next.length);
  let start = 0;
  while (start < shorter && old[start] === next[start]) start += 1;
  let tail = 0;
  while (tail < shorter - start && old.at(-1 - tail) === next.at(-1 - tail)) tail += 1;

  const from = Math.max(0, start - SURROUNDINGS);
  const rest = Math.max(0, tail - SURROUNDINGS);
  const contextOf = (first: number, end: number) =>
    old.slice(first, end).map((text) => ({ kind: 'context' as const, text }));
  const operations = [
    ...contextOf(from, start),
    ...compareLines(old.slice(start, old.length - tail), next.slice(start, next.length - tail)),
    ...contextOf(old.length - tail, old.length - rest),
  ];
  let [oldLine, newLine] = [from, from];
  const rows = operations.map(({ kind, text }): DiffRow => {
    if (kind === 'add') return { kind, text, newLine: ++newLine };
    if (kind === 'remove') return { kind, text, oldLine: ++oldLine };
    return { kind, text, oldLine: ++oldLine, newLine: ++newLine };
  });
  return { rows, from, rest };
}

/** The change as a diff that other programs apply to the file; nothing where it is long or there is none. */
export function patchOf(
  path: string,
  before: string,
  after: string,
  longest = MOST_SENT,
): string | undefined {
  const rows = cutIntoHunks(findChanged(wholeLinesOf(before), wholeLinesOf(after)).rows);
  const patch = patchOfRows(path, rows);
  return rows.length > 0 && patch.length <= longest ? patch : undefined;
}

/** The change of a file as the user would see it. A file that isn't there has an empty text. */
export function compareFile(path: string, before: string, after: string): FileChange {
  const [old, next] = [linesOf(before), linesOf(after)];
  const { rows, from, rest } = findChanged(old.texts, next.texts);

  let changedEndings = 0;
  const compareEndings = (oldIndex: number, newIndex: number) => {
    if (old.returns[oldIndex] !== next.returns[newIndex]) changedEndings += 1;
  };
  for (let index = 0; index < from; index += 1) compareEndings(index, index);
  for (const { kind, oldLine = 0, newLine = 0 } of rows)
    if (kind === 'context') compareEndings(oldLine - 1, newLine - 1);
  for (let index = 1; index <= rest; index += 1)
    compareEndings(old.texts.length - index, next.texts.length - index);

  let room = MOST_SENT;
  const hunks = cutIntoHunks(rows);
  const tooMuch = hunks.findIndex(({ text }) => {
    room -= text.length + ROW_SIZE;
    return room < 0;
  });
  const omitted = tooMuch < 0 ? [] : hunks.splice(tooMuch);
  const omittedLines = omitted.filter(({ kind }) => kind === 'add' || kind === 'remove').length;
  return { path, rows: hunks, omittedLines, changedEndings };
}

const LONGEST_DIFF = 8000;

/** The same for whoever made the change, and for the card of the call, where the last line break would show as a line. */
export const diffOf = (path: string, before: string, after: string): string | undefined =>
  patchOf(path, before, after, LONGEST_DIFF)?.slice(0, -1);

/** A yes holds for what the user has seen. */
export const hasChanged = ({ zh, en }: Wording) =>
  new Refusal('aborted', {
    zh: `询问用户之后，${zh} 已有变动。请先读取再试。`,
    en: `${en} has changed since the user was asked; read it and try again.`,
  });
