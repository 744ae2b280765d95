import { readFormula } from './formula_syntax';

/** Two lines, of which the second says that they are a table's head. */
const HEAD = /^[^\n]*\|[^\n]*\n {0,3}(?=[^\n]*\|)([ \t|:-]*-[ \t|:-]*)(?=\n|$)/;
const LINES = /^(?:[^\n]*\S[^\n]*(?:\n|$))+/;
const BAR = /(?<!\\)\|/g;

const countCells = (row: string): number =>
  row
    .trim()
    .replace(/^\||(?<!\\)\|$/g, '')
    .split(BAR).length;

/** As long as a row has too many cells, the bars within its code and formulas end none. */
function joinCells(row: string, columnCount: number): string {
  let joined = '';
  let rest = row;
  for (;;) {
    const start = rest.search(/[`$\\]/);
    if (start < 0 || countCells(joined + rest) <= columnCount) return joined + rest;
    const found = rest.slice(start);
    const [code] = /^(`+)[^`]+\1(?!`)/.exec(found) ?? [];
    const span = code ?? readFormula(found, rest.charAt(start - 1))?.raw;
    const [sign = ''] = /^(?:`+|\\.|.)/.exec(found) ?? [];
    joined += rest.slice(0, start) + (span?.replace(BAR, '\\|') ?? sign);
    rest = found.slice((span ?? sign).length);
  }
}

/** The table that a text begins with, such that each row has its cells; null where they are as written. */
export function joinTableCells(source: string): string | null {
  const [, delimiters] = HEAD.exec(source) ?? [];
  if (!delimiters) return null;
  const [table = ''] = LINES.exec(source) ?? [];
  const columnCount = countCells(delimiters);
  const joined = table
    .split('\n')
    .map((row) => joinCells(row, columnCount))
    .join('\n');
  return joined === table ? null : joined;
}
