/** A line that is only a mark yet: the text above it would flash up as a heading or lose its end. */
const BARE_MARK = /(^|\n)[ \t]*(?:[-=+*_]+|\d{1,9}[.)]?|#{1,6}|>[ \t]*(?:\[(?:![a-z]*\]?)?)?|\|)[ \t]*$/i;
/** The first line of a code block, until it is whole. */
const OPEN_FENCE = /(^|\n)[ \t>]*(?:(?:[-*+]|\d{1,9}[.)])[ \t]+)*(?:`{3,}[^`\n]*|~{3,}[^\n]*)$/;
const OPEN_IMAGE = /!\[[^\]\n]*(?:\](?:\([^)\n]*)?)?$/;
const OPEN_LINK_TARGET = /\[([^\]\n]+)\]\([^)\n]*$/;
/** Longer than any line that somebody reads at once. */
const REACH = 1000;
const CODE_SPAN = /(`+)[^`\n]+\1/g;

/** Whether the line's last such mark has opened something, with words behind it. */
function isOpen(line: string, mark: string): boolean {
  const parts = line.split(mark);
  return parts.length % 2 === 0 && /^\S/.test(parts.at(-1) ?? '');
}

/**
 * The text that a stream has brought so far, as if it ended well: bold words are bold from their first letter, and no
 * half address shows. Meant for the last block only, outside of code.
 */
export function completeOpenSyntax(block: string): string {
  // What is open further up stays open.
  const source = block.slice(-REACH);
  return block.slice(0, -REACH) + completeEnd(source);
}

/** The same inside of code: its closing fence is no line of it, not even while it is half written. */
export const completeOpenCode = (block: string): string => block.replace(/\n[ \t>]*(?:`+|~+)$/, '');

function completeEnd(source: string): string {
  const line = source.slice(source.lastIndexOf('\n') + 1).replace(CODE_SPAN, '');
  if (/\$|\\\(/.test(line)) return source; // An asterisk may be a formula's.

  const text = source
    .replace(BARE_MARK, '')
    .replace(OPEN_FENCE, '')
    .replace(OPEN_IMAGE, '')
    .replace(OPEN_LINK_TARGET, '$1')
    .replace(/(?:\*+|~+|`+)$/, '');
  const prose = text.slice(text.lastIndexOf('\n') + 1).replace(CODE_SPAN, '');
  if (isOpen(prose, '`')) return `${text}\``;
  const open = ['**', '~~'].find((mark) => isOpen(prose, mark));
  if (open) return text.trimEnd() + open;
  return isOpen(prose.replaceAll('**', ''), '*') ? `${text.trimEnd()}*` : text;
}
