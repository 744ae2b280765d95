import type { DiffRow } from '../../../shared/api/sessions/types';
import { type LineOperation, lcsLineDiff, textOfRows } from '../../../shared/line_comparison';
import { countRows, type DiffRows, linesOf } from './diff_rows';

interface LineDiff extends DiffRows {
  unifiedDiff: string;
}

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
  return { ...countRows(rows), unifiedDiff: textOfRows(rows) };
}
