import type { DiffRow, FileChange } from '../../shared/api/sessions/types';
import { textOfRows } from '../../shared/line_comparison';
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

/** The change of a file as the user would see it. A file that isn't there has an empty text. */
export function compareFile(path: string, before: string, after: string): FileChange {
  const [old, next] = [linesOf(before), linesOf(after)];
  const shorter = Math.min(old.texts.length, next.texts.length);
  let start = 0;
  while (start < shorter && old.texts[start] === next.texts[start]) start += 1;
  let tail = 0;
  while (tail < shorter - start && old.texts.at(-1 - tail) === next.texts.at(-1 - tail)) tail += 1;

  const from = Math.max(0, start - SURROUNDINGS);
  const rest = Math.max(0, tail - SURROUNDINGS);
  const middle = ({ texts }: Lines) => texts.slice(start, texts.length - tail);
  const contextOf = (first: number, end: number) =>
    old.texts.slice(first, end).map((text) => ({ kind: 'context' as const, text }));
  const operations = [
    ...contextOf(from, start),
    ...compareLines(middle(old), middle(next)),
    ...contextOf(old.texts.length - tail, old.texts.length - rest),
  ];

  let changedEndings = 0;
  const compareEndings = (oldIndex: number, newIndex: number) => {
    if (old.returns[oldIndex] !== next.returns[newIndex]) changedEndings += 1;
  };
  for (let index = 0; index < from; index += 1) compareEndings(index, index);
  let [oldLine, newLine] = [from, from];
  const rows = operations.map(({ kind, text }): DiffRow => {
    if (kind === 'add') return { kind, text, newLine: ++newLine };
    if (kind === 'remove') return { kind, text, oldLine: ++oldLine };
    compareEndings(oldLine, newLine);
    return { kind, text, oldLine: ++oldLine, newLine: ++newLine };
  });
  for (; oldLine < old.texts.length; oldLine += 1, newLine += 1) compareEndings(oldLine, newLine);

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

/** The change as a diff, for whoever made it and for the card of the call; nothing where it is long or changes no line. */
export function diffOf(path: string, before: string, after: string): string | undefined {
  const { rows, omittedLines } = compareFile(path, before, after);
  const name = path.replace(/\s/g, ' ');
  const diff = `--- ${name}\n+++ ${name}\n${textOfRows(rows)}`;
  return rows.length > 0 && omittedLines === 0 && diff.length <= LONGEST_DIFF ? diff : undefined;
}

/** A yes holds for what the user has seen. */
export const hasChanged = ({ zh, en }: Wording) =>
  new Refusal('aborted', {
    zh: `询问用户之后，${zh} 已有变动。请先读取再试。`,
    en: `${en} has changed since the user was asked; read it and try again.`,
  });
