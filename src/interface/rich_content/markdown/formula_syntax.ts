/** A formula as it stands in a text. */
interface WrittenFormula {
  type: 'blockMath' | 'inlineMath';
  raw: string;
  text: string;
}

/** With room of its own in the page, wherever it stands in the text. */
export const DISPLAYED =
  /\$\$(?:(?!\$\$)[\s\S]){1,4000}\$\$|\\\[(?:(?!\\\])[\s\S]){1,4000}\\\]|\\begin\{(?<environment>(?:equation|align|alignat|gather|CD)\*?)\}[\s\S]+?\\end\{\k<environment>\}/;

const startsWith = (pattern: RegExp) => new RegExp(`^(?:${pattern.source})`);
const displayed = startsWith(DISPLAYED);
const withoutSigns = (raw: string) => raw.replace(/^(?:\$\$|\\\[)([\s\S]*)..$/, '$1').trim();

/** A formula that has its lines for itself. */
export function readFormulaBlock(source: string): WrittenFormula | undefined {
  const [indent = ''] = /^ {0,3}(?=[$\\])/.exec(source) ?? [];
  const [formula] = displayed.exec(source.slice(indent.length)) ?? [];
  if (!formula) return undefined;
  const behind = /^[ \t]*(?:\n|$)/.exec(source.slice(indent.length + formula.length))?.[0];
  if (behind === undefined && !formula.startsWith('\\begin')) return undefined;
  return { type: 'blockMath', raw: indent + formula + (behind ?? ''), text: withoutSigns(formula) };
}

const COMMAND = /\\[a-z]/i;
/** A formula would run the words together. */
const SENTENCE = /\s[a-z]{2,}\s|[a-z]{3,}\s+[a-z]{3,}|^\s+\p{Script=Han}+\s+$/iu;
/** Between signs of arithmetic letters are a product: `mx`, `mgh`. */
const PRODUCT = /(?<=(?:^|\s)[-−+±*/·×÷=≠≈<>≤≥]\s)[a-z]{2,}(?=\s(?:[-−+±*/·×÷=≠≈<>≤≥]|$))/gi;

export function isSentence(text: string): boolean {
  if (COMMAND.test(text)) return false;
  // With nothing but hyphens between them, they are words: "$US - not - CA$".
  if (/^\$?\s*[a-z].*[^-a-z\s]/is.test(text)) return SENTENCE.test(text.replace(PRODUCT, ''));
  // Behind a price they may be words: "$5 - or 6$", "$ 12 + IR = $ 15".
  const others = text.replace(PRODUCT, (letters) => (letters.length === 2 ? '' : letters));
  const hasVariables = /(?<!\d)[a-z]/i.test(others) && !/[a-z]{3}/i.test(others);
  return SENTENCE.test(hasVariables ? others : text);
}

/**
 * A formula of several lines that begins within one, or as it is: the lexer would take its lines for those of a text.
 * Null for what only looks like one: two numbers of processes, or brackets that mustn't become a link.
 */
export function joinFormulaLines(formula: string, beginsLine: boolean): string | null {
  const hasOwnLines = /^..[ \t]*\n[\s\S]*\n[ \t>]*..$/.test(formula);
  if (!hasOwnLines && !COMMAND.test(formula)) return null;
  if (beginsLine || !formula.includes('\n')) return formula;
  // In a quote, each of them has its sign.
  const lineEnd = /\n(?![ \t]*>)/.test(formula) ? /\s*\n\s*/g : /\s*\n[ \t]*>\s*/g;
  const text = formula.replace(/(?<!\\)%[^\n]*/g, '').replace(lineEnd, ' ');
  return text.startsWith('$$') ? `\\[${withoutSigns(text)}\\]` : text;
}

const INLINE =
  /^(?:\\\(((?:(?!\\\))[\s\S]){1,4000})\\\)|\$`([^`\n$]+)`\$|\$(?!\$)((?:\\.|[^\\\n$，。；])+)\$(?!\d)|\$\$((?:\\.|[^\\\n$])+)\$\$)/;

/** Letters and digits of a price, a variable or a word stand right beside the sign; Chinese ones mean nothing. */
const WORD_BEFORE = /[\p{Script=Latin}\p{Nd}]$/u;
const WORD_BEHIND =
  /^(?!(?:st|nd|rd|th|te[mnrs]?|i[eè]mes?)(?![\p{L}\p{N}]))(?:[\p{Script=Latin}\p{Nd}{]|_\p{L})/u;
/** As many letters as the longest ending of an ordinal, and one more. */
const REACH_BEHIND = 6;
/** They do belong to a word: "H$_2$O", "10$\mu$m". */
const SCRIPT = /^(?:[_^](?:[a-z\d]|\{[^{}]*\}|\\[a-z]+)|\\[a-z]+)+$/i;

/** Whether code begins between the signs: then they are those of two variables. */
const holdsCode = (raw: string, source: string) =>
  raw.includes('`') && /^(`+)[^`\n]+\1/.test(source.slice(raw.indexOf('`')));

/** The formula that a running text begins with, to tell from prices and the variables of a shell. */
export function readFormula(source: string, before: string): WrittenFormula | undefined {
  if (/^\\[[b]/.test(source)) {
    const [raw] = displayed.exec(source) ?? [];
    const text = withoutSigns(raw ?? '');
    const isMeant = /\\[a-z]|[=^]|^..\s[\s\S]*\s..$/i.test(raw ?? '') && !isSentence(text);
    return raw && text && isMeant && source[raw.length] !== '('
      ? { type: 'blockMath', raw, text }
      : undefined;
  }
  const [raw, brackets, quoted, dollars, pairs] = INLINE.exec(source) ?? [];
  if (!raw) return undefined;
  const text = brackets ?? quoted ?? dollars ?? pairs ?? '';
  // Only what has room of its own can have a number.
  const type = pairs !== undefined && /\\tag\b/.test(pairs) ? 'blockMath' : 'inlineMath';
  const formula: WrittenFormula = { type, raw, text: text.trim() };
  if (brackets !== undefined || quoted !== undefined) return formula;
  const behind = source.slice(raw.length, raw.length + REACH_BEHIND);
  const isOther =
    ((WORD_BEFORE.test(before) || WORD_BEHIND.test(behind)) && !SCRIPT.test(text)) ||
    // Two prices with words between them have a blank on one side only.
    (dollars !== undefined && /^\s/.test(text) !== /\s$/.test(text)) ||
    // Two commands: $(a)$(b)
    (text.startsWith('(') && behind.startsWith('(')) ||
    isSentence(text) ||
    holdsCode(raw, source);
  return isOther ? undefined : formula;
}
