import type { DiffRow } from '../../../shared/api/sessions/types';
import { isBlankLine, MOST_BLANK_LINES } from '../../texts/visible_controls';

export interface DiffRows {
  rows: readonly DiffRow[];
  additions: number;
  deletions: number;
}

/** The longest text that is compared or read as a diff. */
export const MAX_DIFF_INPUT_CHARS = 256 * 1024;

/** A line break at the end makes a last, empty line; the empty text has none. */
export const linesOf = (text: string): string[] => (text === '' ? [] : text.split(/\r\n|\r|\n/));

export function countRows(rows: readonly DiffRow[]): DiffRows {
  const count = (wanted: DiffRow['kind']) => rows.filter(({ kind }) => kind === wanted).length;
  return { rows, additions: count('add'), deletions: count('remove') };
}

export interface FoldedRow extends DiffRow {
  /** The row stands for so many blank lines, of which it is the first. */
  blankLines?: number;
}

/** The rows with each long run of blank lines as one: what comes after them would be taken for nothing. */
export function foldBlankRows(rows: readonly DiffRow[]): readonly FoldedRow[] {
  const folded: FoldedRow[] = [];
  let run: DiffRow[] = [];
  const endRun = () => {
    const [first] = run;
    if (first && run.length > MOST_BLANK_LINES) folded.push({ ...first, blankLines: run.length });
    else folded.push(...run);
    run = [];
  };
  for (const row of rows) {
    const isBlank = row.kind !== 'hunk' && row.kind !== 'meta' && isBlankLine(row.text);
    if (!isBlank || run[0]?.kind !== row.kind) endRun();
    if (isBlank) run.push(row);
    else folded.push(row);
  }
  endRun();
  return folded;
}
