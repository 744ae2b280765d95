/** Stands before what the lexer would take for markup or take away at the beginning of a line. */
export const AS_TYPED = '\ue000';

/** With more blanks behind it, a sign stands in a changed line of code. */
const ENTRY = /^([ \t]*)(?:[-*+>]|\d{1,9}[.)])(?:[ \t]{1,4}(?=\S)|[ \t]*$)/;
/** Comments, elements and a prompt that people paste. */
const CODE_SIGN = /^(?: {0,3}(?:#{1,6}(?:\s|$)|<|[-+*][ \t]{5})|>>>)/;
/** Signs below such a line are no entries of a list: the stars of a comment, or the values of a key. */
const CODE_HEAD = /^\s*(?:\/\*|[\w."'-]+:\s*$)/;

/**
 * Keeps the lines of what a person typed or pasted: nobody marks code as such there. Only what belongs to a list or a
 * quote loses the blanks that say so. Takes the pieces of one text in their order.
 */
export function createLineKeeper(): (text: string, beginsLine: boolean) => string {
  /** How far the text of the last entry is indented; null outside of lists. */
  let entryStart: number | null = null;
  let isFirstOfEntry = false;
  let before = '';
  let isBelowCodeHead = false;

  function keepLine(line: string): string {
    const [previous, indent] = [before, /^[ \t]*/.exec(line)?.[0].length ?? 0];
    before = line.trimEnd();
    if (before === '') return line;
    if (previous === '' || indent === 0) isBelowCodeHead = false;
    isBelowCodeHead ||= entryStart === null && CODE_HEAD.test(previous);
    if (CODE_SIGN.test(line)) return AS_TYPED + line;

    const [mark] = ENTRY.exec(line) ?? [];
    if (mark && !isBelowCodeHead && (entryStart !== null || indent < 4)) {
      entryStart = mark.length;
      isFirstOfEntry = true;
      return line;
    }
    if (indent === 0) {
      if (previous === '') entryStart = null;
      return line;
    }
    // The rows of a table may stand anywhere.
    if (line[indent] === '|') return line;
    // Some indent a sentence that goes on further than where it has begun.
    if (entryStart !== null && isFirstOfEntry && previous !== '') entryStart = Math.max(entryStart, indent);
    isFirstOfEntry = false;
    const kept = Math.min(entryStart ?? 0, indent);
    return kept === indent ? line : line.slice(0, kept) + AS_TYPED + line.slice(kept);
  }

  return (text, beginsLine) =>
    text
      .split('\n')
      .map((line, index) => (index > 0 || beginsLine ? keepLine(line) : line))
      .join('\n');
}
