/** Stands before what the lexer would take for markup or take away at the beginning of a line. */
export const AS_TYPED = '\ue000';

/** With more blanks behind it, a sign stands in a changed line of code. */
const ENTRY = /^([ \t]*)(?:[-*+>]|\d{1,9}[.)])(?:[ \t]{1,4}(?=\S)|[ \t]*$)/;
/** Comments, elements and a prompt that people paste. */
const CODE_SIGN = /^(?: {0,3}(?:#{1,6}(?:\s|$)|<|[-+*][ \t]{5})|>>>)/;

/**
 * Keeps the lines of what a person typed or pasted: nobody marks code as such there. Only what belongs to a list or a
 * quote loses the blanks that say so. Takes the pieces of one text in their order.
 */
export function createLineKeeper(): (text: string, beginsLine: boolean) => string {
  /** How far the text of the last entry is indented; null outside of lists. */
  let entryStart: number | null = null;
  let isAfterBlankLine = true;

  function keepLine(line: string): string {
    const indent = /^[ \t]*/.exec(line)?.[0].length ?? 0;
    if (indent === line.length) {
      isAfterBlankLine = true;
      return line;
    }
    const startsText = isAfterBlankLine;
    isAfterBlankLine = false;
    const [mark] = ENTRY.exec(line) ?? [];
    if (CODE_SIGN.test(line)) return AS_TYPED + line;
    if (mark && (indent === 0 || entryStart !== null || (startsText && indent < 4))) {
      entryStart = mark.length;
      return line;
    }
    if (indent === 0) {
      if (startsText) entryStart = null;
      return line;
    }
    // The rows of a table may stand anywhere.
    if (line[indent] === '|') return line;
    const kept = Math.min(entryStart ?? 0, indent);
    return kept === indent ? line : line.slice(0, kept) + AS_TYPED + line.slice(kept);
  }

  return (text, beginsLine) =>
    text
      .split('\n')
      .map((line, index) => (index > 0 || beginsLine ? keepLine(line) : line))
      .join('\n');
}
