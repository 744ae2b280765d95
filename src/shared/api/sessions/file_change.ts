/** A line of a comparison, or what stands between lines that lie apart. */
export interface DiffRow {
  kind: 'hunk' | 'meta' | 'context' | 'add' | 'remove';
  /** The line, of source lines without their sign. */
  text: string;
  oldLine?: number;
  newLine?: number;
}

/** The change that a call makes to a file once it may run: the member `fileChange` of its approval's target. */
export interface FileChange {
  /** For a text that is no file, what the user knows it by. */
  path: string;
  /** The whole lines that change, with some around them. */
  rows: readonly DiffRow[];
  /** How many further lines change, when there are too many to be sent. */
  omittedLines: number;
  /** How many lines stay as they are but for the way in which they end. */
  changedEndings: number;
  /** The same as a diff that other programs apply to the file, unless it is too long to be sent. */
  patch?: string;
  /** How much is replaced that holds no text, and so has no lines. */
  replacedBytes?: number;
}
