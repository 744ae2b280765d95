/*
 * Compares two texts line by line, once as numbered rows to look at and once as a patch to apply.
 * Both put the whole texts into a single hunk, but only the rows count an empty line after a final
 * line break. A diff that came ready-made is not compared again; its file names and its end are
 * adjusted.
 */
import type { DiffRow } from '../../../shared/api/sessions/types';
import {
  type LineOperation,
  lcsLineDiff,
  patchOfRows,
  textOfRows,
  wholeLinesOf,
} from '../../../shared/line_comparison';
import { countRows, type DiffRows, linesOf } from './diff_rows';

interface CopiedChange {
  path: string;
  oldText: string | null;
  newText: string | null;
  unifiedDiff: string;
}

interface LineDiff extends DiffRows {
  unifiedDiff: string;
}

const side = ({ length }: readonly string[]) => (length === 0 ? '0,0' : `1,${length}`);

const hunkOf = (oldLines: readonly string[], newLines: readonly string[]): DiffRow => ({
  kind: 'hunk',
  text: `@@ -${side(oldLines)} +${side(newLines)} @@`,
});

/** Both texts whole as one hunk, or nothing when both are empty. */
export function buildLineDiff(path: string, oldText: string, newText: string): LineDiff | undefined {
  const oldLines = linesOf(oldText);
  const newLines = linesOf(newText);
  if (oldLines.length + newLines.length === 0) return undefined;

  let oldLine = 1;
  let newLine = 1;
  // Moves a counter on only for the side that has the line, so the operations must be mapped once
  // and in order.
  const toRow = ({ kind, text }: LineOperation): DiffRow => {
    if (kind === 'add') return { kind, text, newLine: newLine++ };
    if (kind === 'remove') return { kind, text, oldLine: oldLine++ };
    return { kind, text, oldLine: oldLine++, newLine: newLine++ };
  };
  const rows: DiffRow[] = [
    { kind: 'meta', text: `--- ${path || 'a/file'}` },
    { kind: 'meta', text: `+++ ${path || 'b/file'}` },
    hunkOf(oldLines, newLines),
    ...lcsLineDiff(oldLines, newLines).map(toRow),
  ];
  return { ...countRows(rows), unifiedDiff: textOfRows(rows) };
}

/**
 * The hunk that must follow keeps a removed "-- x" and an added "++ y" in the midst of a hunk from
 * being taken for file names.
 */
const FILE_HEADER = /^--- (.*)\n\+\+\+ (.*)(?=\n@@ )/gm;

/** Other programs take the first folder off each name, so there has to be one. */
function nameFolders(header: string, before: string, after: string): string {
  const isNothing = (name: string) => name.startsWith('/dev/null');
  if ((isNothing(before) || /^"?a\//.test(before)) && (isNothing(after) || /^"?b\//.test(after)))
    return header;
  return `--- ${isNothing(before) ? '' : 'a/'}${before}\n+++ ${isNothing(after) ? '' : 'b/'}${after}`;
}

/** The change as other programs apply it to the file. */
export function patchOf({ path, oldText, newText, unifiedDiff }: CopiedChange): string {
  if (unifiedDiff === '') return '';
  // The texts are compared anew because the rows' diff may hold that extra empty line, which the
  // file doesn't have.
  if (oldText !== null && newText !== null) {
    const [before, after] = [wholeLinesOf(oldText), wholeLinesOf(newText)];
    return patchOfRows(path || 'file', [hunkOf(before, after), ...lcsLineDiff(before, after)]);
  }
  return unifiedDiff.replace(FILE_HEADER, nameFolders).replace(/\n?$/, '\n');
}
