import type { DiffRow } from './api/sessions/file_change';

/** The most lines that either side of a comparison may have. */
export const MAX_DIFF_LINES = 4000;

export interface LineOperation {
  kind: 'context' | 'add' | 'remove';
  text: string;
}

/** The fewest changes that lead from the old lines to the new ones; where two ways are as short, removals come first. */
export function lcsLineDiff(oldLines: readonly string[], newLines: readonly string[]): LineOperation[] {
  const [oldCount, newCount] = [oldLines.length, newLines.length];
  if (oldCount > MAX_DIFF_LINES || newCount > MAX_DIFF_LINES) return [];
  let start = 0;
  while (start < oldCount && start < newCount && oldLines[start] === newLines[start]) start += 1;

  // How many lines the rests from two places on have in common, in their order.
  const width = newCount - start + 1;
  const common = new Uint16Array((oldCount - start + 1) * width);
  const commonFrom = (old: number, next: number) => common[(old - start) * width + next - start] ?? 0;
  for (let old = oldCount - 1; old >= start; old -= 1) {
    for (let next = newCount - 1; next >= start; next -= 1) {
      common[(old - start) * width + next - start] =
        oldLines[old] === newLines[next]
          ? commonFrom(old + 1, next + 1) + 1
          : Math.max(commonFrom(old + 1, next), commonFrom(old, next + 1));
    }
  }

  const operations: LineOperation[] = [];
  let old = 0;
  let next = 0;
  while (old < oldCount || next < newCount) {
    const [oldLine, newLine] = [oldLines[old], newLines[next]];
    if (oldLine !== undefined && oldLine === newLine) {
      operations.push({ kind: 'context', text: oldLine });
      old += 1;
      next += 1;
    } else if (
      newLine !== undefined &&
      (oldLine === undefined || commonFrom(old, next + 1) > commonFrom(old + 1, next))
    ) {
      operations.push({ kind: 'add', text: newLine });
      next += 1;
    } else {
      operations.push({ kind: 'remove', text: oldLine ?? '' });
      old += 1;
    }
  }
  return operations;
}

const signs = { hunk: '', meta: '', context: ' ', add: '+', remove: '-' };

/** The rows as a diff that other programs read. */
export const textOfRows = (rows: readonly DiffRow[]): string =>
  rows.map(({ kind, text }) => signs[kind] + text).join('\n');
