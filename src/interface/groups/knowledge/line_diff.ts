import { lcsLineDiff, MAX_DIFF_LINES } from '../../../shared/line_comparison';

export interface DiffRow {
  kind: 'equal' | 'remove' | 'add';
  text: string;
  /** From 1. */
  oldLine?: number;
  newLine?: number;
}

/** Above this product of changed lines the changed part is shown as a whole. */
const DIFF_LCS_PRODUCT_LIMIT = 160_000;

/** A line break at the end begins no further line. */
function splitDiffLines(text = ''): string[] {
  return text === '' ? [] : text.replaceAll('\r\n', '\n').replace(/\n$/, '').split('\n');
}

function findChange(oldLines: readonly string[], newLines: readonly string[]) {
  const shorter = Math.min(oldLines.length, newLines.length);
  let start = 0;
  while (start < shorter && oldLines[start] === newLines[start]) start += 1;
  let oldEnd = oldLines.length;
  let newEnd = newLines.length;
  while (oldEnd > start && newEnd > start && oldLines[oldEnd - 1] === newLines[newEnd - 1]) {
    oldEnd -= 1;
    newEnd -= 1;
  }
  return { start, oldEnd, newEnd };
}

/** The difference of two texts, line by line. */
export function diffLines(oldText: string, newText: string): DiffRow[] {
  const oldLines = splitDiffLines(oldText);
  const newLines = splitDiffLines(newText);
  const { start, oldEnd, newEnd } = findChange(oldLines, newLines);
  const removed = oldLines.slice(start, oldEnd);
  const added = newLines.slice(start, newEnd);
  const isComparable =
    removed.length * added.length <= DIFF_LCS_PRODUCT_LIMIT &&
    Math.max(removed.length, added.length) <= MAX_DIFF_LINES;

  let oldLine = 0;
  let newLine = 0;
  const equal = (text: string): DiffRow => ({
    kind: 'equal',
    text,
    oldLine: ++oldLine,
    newLine: ++newLine,
  });
  const remove = (text: string): DiffRow => ({ kind: 'remove', text, oldLine: ++oldLine });
  const add = (text: string): DiffRow => ({ kind: 'add', text, newLine: ++newLine });
  return [
    ...oldLines.slice(0, start).map(equal),
    ...(isComparable
      ? lcsLineDiff(removed, added).map(({ kind, text }) => ({ context: equal, remove, add })[kind](text))
      : [...removed.map(remove), ...added.map(add)]),
    ...oldLines.slice(oldEnd).map(equal),
  ];
}

/** More rows one by one would hold up the page. */
const MOST_ROWS = 2000;

/** The rows as they are drawn: of a long text, what stands together and has the same sign is one. */
export function joinRows(rows: readonly DiffRow[]): readonly Pick<DiffRow, 'kind' | 'text'>[] {
  if (rows.length <= MOST_ROWS) return rows;
  const runs: { kind: DiffRow['kind']; lines: string[] }[] = [];
  for (const { kind, text } of rows) {
    const last = runs.at(-1);
    if (last?.kind === kind) last.lines.push(text);
    else runs.push({ kind, lines: [text] });
  }
  return runs.map(({ kind, lines }) => ({ kind, text: lines.join('\n') }));
}

export function countDiffChanges(rows: readonly DiffRow[]): { added: number; removed: number } {
  const count = (wanted: DiffRow['kind']) => rows.filter(({ kind }) => kind === wanted).length;
  return { added: count('add'), removed: count('remove') };
}
