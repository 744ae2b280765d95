type DiffRowKind = 'hunk' | 'meta' | 'context' | 'add' | 'remove';

export interface DiffRow {
  kind: DiffRowKind;
  /** The line, of source lines without their sign. */
  text: string;
  oldLine?: number;
  newLine?: number;
}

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
  const count = (wanted: DiffRowKind) => rows.filter(({ kind }) => kind === wanted).length;
  return { rows, additions: count('add'), deletions: count('remove') };
}
