import { countRows, type DiffRow, type DiffRows, linesOf } from './diff_rows';

/** The most lines that either side of a comparison may have. */
export const MAX_DIFF_LINES = 4000;

interface LineOperation {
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

interface LineDiff extends DiffRows {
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
