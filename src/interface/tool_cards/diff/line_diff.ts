import { countRows, type DiffRow, type DiffRows, linesOf } from './diff_rows';

/** The most lines that either side of a comparison may have. */
export const MAX_DIFF_LINES = 4000;

export interface LineOperation {
  kind: 'context' | 'add' | 'remove';
  text: string;
}

/** The changes that lead from the old lines to the new ones, over their longest common subsequence. */
export function lcsLineDiff(oldLines: readonly string[], newLines: readonly string[]): LineOperation[] {
  if (oldLines.length > MAX_DIFF_LINES || newLines.length > MAX_DIFF_LINES) return [];
  const addsFirst = compareLines(oldLines, newLines);
  const operations: LineOperation[] = [];
  let oldIndex = 0;
  let newIndex = 0;
  while (true) {
    const oldLine = oldLines[oldIndex];
    const newLine = newLines[newIndex];
    if (oldLine !== undefined && oldLine === newLine) {
      operations.push({ kind: 'context', text: oldLine });
      oldIndex += 1;
      newIndex += 1;
    } else if (newLine !== undefined && (oldLine === undefined || addsFirst(oldIndex, newIndex))) {
      operations.push({ kind: 'add', text: newLine });
      newIndex += 1;
    } else if (oldLine !== undefined) {
      operations.push({ kind: 'remove', text: oldLine });
      oldIndex += 1;
    } else return operations;
  }
}

/**
 * Tells for two places whether the common subsequence gets longer by adding the new line than by removing the old
 * one. Up to 16 million pairs are compared, so lines are numbered first and only the answers are kept.
 */
function compareLines(
  oldLines: readonly string[],
  newLines: readonly string[],
): (oldIndex: number, newIndex: number) => boolean {
  const numbers = new Map<string, number>();
  const numberOf = (line: string): number => {
    const number = numbers.get(line) ?? numbers.size;
    numbers.set(line, number);
    return number;
  };
  const oldNumbers = Uint16Array.from(oldLines, numberOf);
  const newNumbers = Uint16Array.from(newLines, numberOf);
  const width = newLines.length;
  const answers = new Uint8Array(oldLines.length * width);
  let below = new Uint16Array(width + 1);
  let lengths = new Uint16Array(width + 1);
  for (let oldIndex = oldLines.length - 1; oldIndex >= 0; oldIndex -= 1) {
    const oldNumber = oldNumbers[oldIndex];
    let right = 0;
    let diagonal = 0;
    for (let newIndex = width - 1; newIndex >= 0; newIndex -= 1) {
      const down = below[newIndex] ?? 0;
      if (right > down) answers[oldIndex * width + newIndex] = 1;
      right = newNumbers[newIndex] === oldNumber ? diagonal + 1 : Math.max(down, right);
      lengths[newIndex] = right;
      diagonal = down;
    }
    [below, lengths] = [lengths, below];
  }
  return (oldIndex, newIndex) => answers[oldIndex * width + newIndex] === 1;
}

export interface LineDiff extends DiffRows {
  unifiedDiff: string;
}

const signs = { hunk: '', meta: '', context: ' ', add: '+', remove: '-' };

/** Both texts whole as one hunk, or nothing when both are empty. */
export function buildLineDiff(path: string, oldText: string, newText: string): LineDiff | undefined {
  const oldLines = linesOf(oldText);
  const newLines = linesOf(newText);
  if (oldLines.length + newLines.length === 0) return undefined;

  const side = ({ length }: readonly string[]) => (length === 0 ? '0,0' : `1,${length}`);
  let oldLine = 1;
  let newLine = 1;
  const toRow = ({ kind, text }: LineOperation): DiffRow => {
    if (kind === 'add') return { kind, text, newLine: newLine++ };
    if (kind === 'remove') return { kind, text, oldLine: oldLine++ };
    return { kind, text, oldLine: oldLine++, newLine: newLine++ };
  };
  const rows: DiffRow[] = [
    { kind: 'meta', text: `--- ${path || 'a/file'}` },
    { kind: 'meta', text: `+++ ${path || 'b/file'}` },
    { kind: 'hunk', text: `@@ -${side(oldLines)} +${side(newLines)} @@` },
    ...lcsLineDiff(oldLines, newLines).map(toRow),
  ];
  return { ...countRows(rows), unifiedDiff: rows.map(({ kind, text }) => signs[kind] + text).join('\n') };
}
