import { countRows, type DiffRow, type DiffRows, linesOf, MAX_DIFF_INPUT_CHARS } from './diff_rows';

const HUNK = /^@@\s+-(\d+)(?:,\d+)?\s+\+(\d+)(?:,\d+)?\s+@@/;
const FILE_HEADER = /^(?:--- |\+\+\+ |diff --git )/;
const CHANGE = /^(?:\+(?!\+\+)|-(?!--))/;
const META = /^(?:diff --git |index |--- |\+\+\+ |\\ No newline)/;

export function isUnifiedDiff(text: string): boolean {
  if (text.length > MAX_DIFF_INPUT_CHARS || !text.includes('@@')) return false;
  const lines = linesOf(text);
  return [HUNK, FILE_HEADER, CHANGE].every((form) => lines.some((line) => form.test(line)));
}

/** The rows of a diff text, or nothing when the text is none. */
export function parseUnifiedDiff(text: string): DiffRows | undefined {
  if (!isUnifiedDiff(text)) return undefined;
  let isInHunk = false;
  let oldLine = 0;
  let newLine = 0;

  const readRow = (line: string): DiffRow => {
    const hunk = HUNK.exec(line);
    if (hunk) {
      isInHunk = true;
      [oldLine, newLine] = [Number(hunk[1]), Number(hunk[2])];
      return { kind: 'hunk', text: line };
    }
    if (!isInHunk || META.test(line)) return { kind: 'meta', text: line };
    const source = line.slice(1);
    if (line.startsWith('+')) return { kind: 'add', text: source, newLine: newLine++ };
    if (line.startsWith('-')) return { kind: 'remove', text: source, oldLine: oldLine++ };
    if (line.startsWith(' '))
      return { kind: 'context', text: source, oldLine: oldLine++, newLine: newLine++ };
    return { kind: 'meta', text: line };
  };
  return countRows(linesOf(text).map(readRow));
}
