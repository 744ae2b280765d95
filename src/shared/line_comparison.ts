import type { DiffRow } from './api/sessions/file_change';

/** The most lines that either side of a comparison may have. */
export const MAX_DIFF_LINES = 4000;

export interface LineOperation {
  kind: 'context' | 'add' | 'remove';
  text: string;
}

/** How many lines the rests from each two places on have in common, in their order. */
function countCommonLines(oldLines: readonly string[], newLines: readonly string[]): Uint16Array {
  // There are millions of pairs, and numbers are compared faster than texts.
  const numbers = new Map([...oldLines, ...newLines].map((line, index) => [line, index]));
  const numberOf = (line: string) => numbers.get(line) ?? 0;
  const oldNumbers = Uint16Array.from(oldLines, numberOf);
  const newNumbers = Uint16Array.from(newLines, numberOf);
  const width = newNumbers.length + 1;
  const common = new Uint16Array((oldNumbers.length + 1) * width);
  for (let old = oldNumbers.length - 1; old >= 0; old -= 1) {
    const line = oldNumbers[old];
    let place = old * width + newNumbers.length;
    let beside = 0;
    let diagonal = 0;
    for (let next = newNumbers.length - 1; next >= 0; next -= 1) {
      place -= 1;
      const below = common[place + width] ?? 0;
      if (line === newNumbers[next]) beside = diagonal + 1;
      else if (below > beside) beside = below;
      common[place] = beside;
      diagonal = below;
    }
  }
  return common;
}

/** The fewest changes that lead from the old lines to the new ones; where two ways are as short, removals come first. */
export function lcsLineDiff(oldLines: readonly string[], newLines: readonly string[]): LineOperation[] {
  const [oldCount, newCount] = [oldLines.length, newLines.length];
  if (oldCount > MAX_DIFF_LINES || newCount > MAX_DIFF_LINES) return [];
  let start = 0;
  while (start < oldCount && start < newCount && oldLines[start] === newLines[start]) start += 1;

  const width = newCount - start + 1;
  const common = countCommonLines(oldLines.slice(start), newLines.slice(start));
  const commonFrom = (old: number, next: number) => common[(old - start) * width + next - start] ?? 0;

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

/** The rows as the text of a diff. */
export const textOfRows = (rows: readonly DiffRow[]): string =>
  rows.map(({ kind, text }) => signs[kind] + text).join('\n');

/** Each with its line break, which the last one may lack. */
export const wholeLinesOf = (text: string): string[] => (text === '' ? [] : text.split(/(?<=\n)/));

/** The change of whole lines as a diff that other programs apply to the file. */
export function patchOfRows(path: string, rows: readonly DiffRow[]): string {
  const name = path.replace(/\s/g, ' ');
  // Else a name would end at its first blank.
  const end = name.includes(' ') ? '\t' : '';
  const lines = rows.map(({ kind, text }) => {
    if (kind === 'hunk') return `${text}\n`;
    return signs[kind] + text + (text.endsWith('\n') ? '' : '\n\\ No newline at end of file\n');
  });
  return `--- a/${name}${end}\n+++ b/${name}${end}\n${lines.join('')}`;
}
