import { diffArrays } from 'diff';
import { countRows, type DiffRow, type DiffRows, linesOf } from './diff_rows';

/** The most lines that either side of a comparison may have. */
export const MAX_DIFF_LINES = 4000;

interface LineOperation {
  kind: 'context' | 'add' | 'remove';
  text: string;
}

/** The fewest changes that lead from the old lines to the new ones; a changed line as its old form, then its new one. */
export function lcsLineDiff(oldLines: readonly string[], newLines: readonly string[]): LineOperation[] {
  if (oldLines.length > MAX_DIFF_LINES || newLines.length > MAX_DIFF_LINES) return [];
  return diffArrays([...oldLines], [...newLines]).flatMap(({ value, added, removed }) => {
    const kind = added ? 'add' : removed ? 'remove' : 'context';
    return value.map((text) => ({ kind, text }) as const);
  });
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
