import type { DiffRow } from '../../../shared/api/sessions/types';
import { countRows, type DiffRows, linesOf, MAX_DIFF_INPUT_CHARS } from './diff_rows';

const HUNK = /^@@\s+-(\d+)(?:,(\d+))?\s+\+(\d+)(?:,(\d+))?\s+@@/;
const FILE_HEADER = /^(?:--- |\+\+\+ |diff --git )/;
const BETWEEN_HUNKS = /^(?:diff --git |index |--- |\+\+\+ )/;

export const isUnifiedDiff = (text: string): boolean => parseUnifiedDiff(text) !== undefined;

/** The rows of a diff text, or nothing when the text is none. */
export function parseUnifiedDiff(text: string): DiffRows | undefined {
  if (text.length > MAX_DIFF_INPUT_CHARS || !text.includes('@@')) return undefined;
  const diff = countRows(readRows(linesOf(text)));
  const hasFile = diff.rows.some(({ kind, text: line }) => kind === 'meta' && FILE_HEADER.test(line));
  return hasFile && diff.additions + diff.deletions > 0 ? diff : undefined;
}

function readRows(lines: readonly string[]): DiffRow[] {
  let isInHunk = false;
  let oldLine = 0;
  let newLine = 0;
  // The hunk's end by its header. Hand-written headers are often wrong, so lines beyond may still be its own.
  let oldEnd = 0;
  let newEnd = 0;

  return lines.map((line, index) => {
    const hunk = HUNK.exec(line);
    if (hunk) {
      isInHunk = true;
      oldLine = Number(hunk[1]);
      newLine = Number(hunk[3]);
      oldEnd = oldLine + Number(hunk[2] ?? 1);
      newEnd = newLine + Number(hunk[4] ?? 1);
      return { kind: 'hunk', text: line };
    }
    // The next file begins, however many lines the hunk before it has promised.
    const [first = '', second = '', third = ''] = lines.slice(
      line.startsWith('+++ ') ? index - 1 : index,
      index + 3,
    );
    const isFileHeader = first.startsWith('--- ') && second.startsWith('+++ ') && HUNK.test(third);
    const isCounted = !isFileHeader && (oldLine < oldEnd || newLine < newEnd);
    if (!isInHunk || (!isCounted && BETWEEN_HUNKS.test(line))) return { kind: 'meta', text: line };
    const source = line.slice(1);
    if (line.startsWith('+')) return { kind: 'add', text: source, newLine: newLine++ };
    if (line.startsWith('-')) return { kind: 'remove', text: source, oldLine: oldLine++ };
    // Editors strip the blank that an empty line has before it.
    if (line.startsWith(' ') || (line === '' && index < lines.length - 1))
      return { kind: 'context', text: source, oldLine: oldLine++, newLine: newLine++ };
    return { kind: 'meta', text: line };
  });
}
