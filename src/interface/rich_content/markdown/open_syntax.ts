/** A line that is only a mark yet: the text above it would flash up as a heading or lose its end. */
const BARE_MARK = /(^|\n)[ \t]*(?:[-=+*]+|\d{1,9}[.)]?|#{1,6}|>[ \t]*(?:\[![a-z]*\]?)?|\|)[ \t]*$/i;
const OPEN_IMAGE = /!\[[^\]\n]*(?:\](?:\([^)\n]*)?)?$/;
const OPEN_LINK_TARGET = /\[([^\]\n]+)\]\([^)\n]*$/;
const CODE_SPAN = /(`+)[^`\n]+\1/g;

/** Closes a mark that the last line opened, or leaves it out when nothing follows it. */
function closeMark(text: string, line: string, mark: string): string {
  const isOpen = line.split(mark).length % 2 === 0;
  if (!isOpen) return text;
  return text.endsWith(mark) ? text.slice(0, -mark.length) : `${text.trimEnd()}${mark}`;
}

/**
 * The text that a stream has brought so far, as if it ended well: bold words are bold from their first letter, and no
 * half address shows. Meant for the last block only, outside of code.
 */
export function completeOpenSyntax(source: string): string {
  const text = source.replace(BARE_MARK, '').replace(OPEN_IMAGE, '').replace(OPEN_LINK_TARGET, '$1');
  const lastLine = text.slice(text.lastIndexOf('\n') + 1);
  const prose = lastLine.replace(CODE_SPAN, '');
  if (prose.includes('`')) return closeMark(text, prose, '`');
  if (/\$|\\\(/.test(prose)) return text; // An asterisk may be a formula's.

  const strong = closeMark(text, prose, '**');
  if (strong !== text) return strong;
  return closeMark(text, prose, '~~');
}
