import { isSentence } from './formula_syntax';
import { ARITHMETIC } from './markdown_syntax';
import { CODE } from './preprocess_markdown';

/** A line that is only a mark yet: the text above it would flash up as a heading or lose its end. */
const BARE_MARK =
  /(^|\n)[ \t]*(?:[-=+*_]+|[-*+][ \t]+\[[ x]?\]?|\d{1,9}[.)]?|#{1,6}|>[ \t]*(?:\[(?:![a-z]*\]?)?)?|\|)[ \t]*$/i;
/** The first line of a code block or a card, until it is whole. */
const OPEN_FENCE = /(^|\n)[ \t>]*(?:(?:[-*+]|\d{1,9}[.)])[ \t]+)*(?:`{3,}[^`\n]*|~{3,}[^\n]*|:{1,3}[a-z]*)$/;
/** Of an element or a footnote. The one around a word with its reading mostly names a language. */
const OPEN_TAG =
  /(?:<\/?(?:[a-z][a-z\d-]*)?|<ruby(?:\s+[a-z-]+="[^"\n]*")*(?:\s+(?:[a-z-]+(?:=(?:"[^"\n]*)?)?)?)?|(?<!\\)\[(?:\^[^\]\n]*)?)$/i;
const OPEN_IMAGE = /!\[[^\]\n]*(?:\](?:\([^)\n]*)?)?$/;
/** Numbers in brackets are sources and places of a list. */
const OPEN_LINK = /(?<![\w\\])\[((?!\^|\d+\]?$)[^[\]\n]+)(?:\](?:\([^)\n]*)?)?$/;
/** Longer than any line that somebody reads at once. */
const REACH = 1000;
const CODE_SPAN = /(`+)[^`\n]+\1/g;

const WHOLE_FORMULA =
  /\$\$(?:(?!\$\$)[\s\S]){1,4000}\$\$|\\\[[\s\S]{1,4000}?\\\]|\\\([\s\S]{1,4000}?\\\)|\\begin\{(\w+\*?)\}[\s\S]*?\\end\{\1\}|(?<![a-z\d$])\$(?![\s$])(?:\\.|[^\\\n$])+(?<!\s)\$(?![\w{$])/gi;
/** Over several lines where it begins one, or its mark ends one. Also the first of its marks at the text's end. */
const OPEN_FORMULA =
  /(?<=(?:^|\n)[ \t>]*(?:(?:[-*+]|\d+[.)])[ \t]+)*)(?:(?:\$\$|\\\[|\\begin\{\w+\*?\})[\s\S]{0,4000}|\\(?:b[a-z]*(?:\{\w*\*?)?)?)$|(?:\$\$|\\\[)[ \t]*(?:\n(?:(?!\n\s*\n)[\s\S]){0,4000})?$|\$\$(?![\s$])[^\n]{0,4000}$|\\(?:[([][^\n]{0,4000})?$/;
/** No price and no variable of a shell begins like this: they show at once. */
const OPEN_DOLLAR = /(?<![a-z\d$])\$(?:|(?:\\|-?[a-z](?![a-z\d:./;])|\|)[^\n$]{0,400})$/i;

/** As any other letters, those of "$n$th" would leave the formula before them raw. */
const OPEN_ORDINAL = /(?:[snrt]|i(?:[eè]m?)?)$(?<=\$[^\s$]+\$\p{L}+)/u;

const blank = (text: string): string => ' '.repeat(text.length);

/** Nobody reads the source of a formula: it shows once it is whole. */
export function withoutOpenFormula(written: string): string {
  if (!/\$|\\[[(b]|\\$/.test(written)) return written;
  const block = written.replace(OPEN_ORDINAL, '');
  const text = block.replace(CODE, blank).replace(WHOLE_FORMULA, blank);
  const starts = [text.search(OPEN_FORMULA), text.search(OPEN_DOLLAR)].filter((start) => start >= 0);
  const start = Math.min(...starts);
  return starts.length === 0 || isSentence(block.slice(start)) ? block : block.slice(0, start);
}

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
  const text = withoutOpenTable(block);
  // Syntax that is open further up stays open.
  return text.slice(0, -REACH) + completeEnd(text.slice(-REACH));
}

/** The head of a table shows once the line below has said that it is one. */
function withoutOpenTable(block: string): string {
  const isLineOver = block.endsWith('\n');
  const lines = (isLineOver ? block.slice(0, -1) : block).split('\n');
  const rowCount = lines.length - 1 - lines.findLastIndex((line) => !/^[ \t]*\|/.test(line));
  const isHead = rowCount === 1 || (rowCount === 2 && !isLineOver && /^[ \t|:-]*$/.test(lines.at(-1) ?? ''));
  return isHead ? lines.slice(0, -rowCount).join('\n') : block;
}

/** The same inside of code: its closing fence is no line of it, not even while it is half written. */
export const completeOpenCode = (block: string): string => block.replace(/\n[ \t>]*(?:`+|~+)$/, '');

/** The part of the last line that is neither code nor a formula. */
const proseAtEnd = (text: string): string =>
  text
    .slice(text.lastIndexOf('\n') + 1)
    .replace(CODE_SPAN, '')
    .replace(WHOLE_FORMULA, '')
    .replace(ARITHMETIC, '');

function completeEnd(source: string): string {
  const block = source.replace(BARE_MARK, '').replace(OPEN_FENCE, '');
  const line = proseAtEnd(block);
  if (isOpen(line, '`')) return `${block}\``;

  const text = block
    .replace(OPEN_IMAGE, '')
    .replace(OPEN_TAG, '')
    .replace(OPEN_LINK, '$1')
    .replace(line.endsWith('`') ? /`+$/ : /(?:\*+|~+)$/, '');
  const prose = proseAtEnd(text);
  const open = ['**', '~~'].find((mark) => isOpen(prose, mark));
  if (open) return text.trimEnd() + open;
  return isOpen(prose.replaceAll('**', ''), '*') ? `${text.trimEnd()}*` : text;
}
