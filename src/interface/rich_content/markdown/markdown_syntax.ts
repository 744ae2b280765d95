import {
  Lexer,
  type Links,
  Marked,
  type Token,
  type TokenizerAndRendererExtension,
  type Tokens,
  type TokensList,
} from 'marked';
import { parseWikiLinkRef } from '../entities/entity_ref';
import { hasKnownEnding } from '../links/file_endings';
import { readWrittenAddress } from '../links/written_address';
import { readFormula, readFormulaBlock } from './formula_syntax';
import { joinTableCells } from './table_cells';
import { AS_TYPED } from './typed_lines';
import { isSafeMarkdownUrl } from './url_filter';

const ALERT_KINDS = ['note', 'tip', 'important', 'warning', 'caution'] as const;
export type AlertKind = (typeof ALERT_KINDS)[number];

/** The tokens that our own syntax adds to the lexer's. */
export type ExtensionToken = { raw: string; tokens?: Token[] } & (
  | { type: 'openui'; text: string; closed: boolean }
  | { type: 'alert'; alertType: AlertKind; tokens: Token[] }
  | { type: 'blockMath' | 'inlineMath'; text: string }
  | { type: 'unfurlRef'; href: string; title?: string; text: string }
  | { type: 'footnoteRef'; label: string }
  | { type: 'asWritten'; text: string }
  | { type: 'footnoteDefinition'; label: string; tokens: Token[] }
);

/** How a text came to be: an answer that is whole, one that still grows, or what a person typed. */
export type Writing = 'whole' | 'growing' | 'typed';

interface SyntaxRule {
  name: string;
  level: 'block' | 'inline';
  /** Finds the rule's beginning in a running text; the lexer stops by itself at brackets, asterisks and backslashes. */
  start?: RegExp;
  read(
    source: string,
    lexer: BoundedLexer,
    /** The character before it. */
    before: string,
  ):
    | ExtensionToken
    | Tokens.Strong
    | Tokens.Em
    | Tokens.Link
    | Tokens.Image
    | Tokens.Escape
    | Tokens.Table
    | undefined;
}

const asWritten = (raw: string): Tokens.Escape => ({ type: 'escape', raw, text: raw });

// `2*3*4` and `x**2` are sums, `src/**/*.ts` are files: no stress.
export const ARITHMETIC = /(?<=[a-z\d)\]])(?:\*(?=[a-z\d(])|\*\*(?=[\d(]))|(?<=\/)\*{1,2}(?=[/.])/gi;

/** Footnotes are known among the places that links name, by names that no link can have. */
export const noteKey = (label: string) => `NOTE ${label}`;
/** While a text grows, each of them may still come. */
export const ANY_NOTE = noteKey('');
export const NOTE: Links[string] = { href: '', title: undefined };

const CJK_PUNCTUATION =
  '[\\u2014\\u2018-\\u201d\\u2026\\u3000-\\u303f\\uff00-\\uff0f\\uff1a-\\uff20\\uff3b-\\uff65]';
const CJK_PUNCTUATION_AT_EDGE = new RegExp(`^${CJK_PUNCTUATION}|${CJK_PUNCTUATION}$`);

/** How many letters the rules may look through in a block. What follows stands as it was written. */
const LETTERS_OF_BLOCK = 10_000_000;
/** Each place takes as long as so many letters, whatever follows it. */
const LETTERS_OF_PLACE = 1000;
/** A formula keeps the page busy, and the more so the longer its paragraph is. */
const READINGS_OF_FORMULA = 5;
/** No rule begins in such a text. */
const PLAIN = /^[\p{L}\p{N} ,;%()+-]+$/u;

const leftOver = (raw: string) => ({ type: 'asWritten' as const, raw, text: raw });

class BoundedLexer extends Lexer {
  #lettersLeft = LETTERS_OF_BLOCK;

  mayRead(source: string, times = 1): boolean {
    this.#lettersLeft -= times * source.length + LETTERS_OF_PLACE;
    return this.#lettersLeft > 0;
  }

  override blockTokens(source: string, tokens?: Token[], isClipped?: boolean): Token[];
  override blockTokens(source: string, tokens?: TokensList, isClipped?: boolean): TokensList;
  override blockTokens(source: string, tokens: Token[] = [], isClipped?: boolean): Token[] {
    if (this.mayRead(source)) return super.blockTokens(source, tokens, isClipped);
    tokens.push({ type: 'paragraph', raw: source, text: source, tokens: [leftOver(source)] });
    return tokens;
  }

  override inlineTokens(source: string, tokens: Token[] = []): Token[] {
    if (!PLAIN.test(source)) return super.inlineTokens(source, tokens);
    tokens.push({ type: 'text', raw: source, text: source, escaped: false });
    return tokens;
  }
}

const rules: SyntaxRule[] = [
  {
    name: 'asWritten',
    level: 'inline',
    read: (source, lexer) => (lexer.mayRead(source) ? undefined : leftOver(source)),
  },
  {
    name: 'openui',
    level: 'block',
    start: /(?<=\n)(?::::|```)openui/,
    read(source) {
      const closed = /^(:::|```)openui(?:[ \t][^\n]*)?\n(?:([\s\S]*?)\n)?\1[ \t]*(?:\n|$)/.exec(source);
      const [raw, , text = ''] = closed ?? /^(:::|```)openui(?:[ \t][^\n]*)?\n([\s\S]+)/.exec(source) ?? [];
      return raw ? { type: 'openui', raw, text: text.trim(), closed: closed !== null } : undefined;
    },
  },
  {
    name: 'alert',
    level: 'block',
    start: /(?<=\n)>\s*\[!/,
    read(source, lexer) {
      const [raw, written, title = '', rest = ''] =
        /^>[ \t]*\[!([a-z]+)\][ \t]*([^\n]*)(?:\n|$)((?:>[^\n]*(?:\n|$))*)/i.exec(source) ?? [];
      const alertType = ALERT_KINDS.find((kind) => kind === written?.toLowerCase());
      if (!raw || !alertType) return undefined;
      const body = `${title}\n${rest.replace(/^>\s?/gm, '')}`.trim();
      return { type: 'alert', raw, alertType, tokens: lexer.blockTokens(body) };
    },
  },
  {
    name: 'blockMath',
    level: 'block',
    start: /(?<=\n) {0,3}(?:\$\$|\\\[|\\begin\{)/,
    read: readFormulaBlock,
  },
  {
    name: 'inlineMath',
    level: 'inline',
    start: /\$/,
    read(source, lexer, before) {
      const formula = readFormula(source, before);
      return formula && lexer.mayRead(source, READINGS_OF_FORMULA) ? formula : undefined;
    },
  },
  {
    // To the standard rule every bar ends a cell, and what is too many in a row is lost.
    name: 'table',
    level: 'block',
    read(source, lexer) {
      const joined = joinTableCells(source);
      const table = joined === null ? undefined : lexer.options.tokenizer?.table(joined);
      const lineCount = table?.raw.split('\n').length;
      return table && { ...table, raw: source.split('\n', lineCount).join('\n') };
    },
  },
  {
    // The standard rule takes all up to the next blank, which may be the whole rest of a Chinese sentence.
    name: 'address',
    level: 'inline',
    read(source, lexer, before) {
      const [withoutPort] = /^https?:\/\/[\w.-]+:<[\w-]*port[\w-]*>/i.exec(source) ?? [];
      if (withoutPort) return asWritten(withoutPort);
      const address = lexer.state.inLink ? '' : readWrittenAddress(source, before);
      return address ? lexer.options.tokenizer?.url(address) : undefined;
    },
  },
  {
    // To the standard rule every word with a colon is an address: `vector<std::string>`, `<soap:Envelope>`.
    name: 'bracketedName',
    level: 'inline',
    read(source) {
      const [raw, name = ''] = /^<([a-z][\w+.-]*:[^\s<>]*)>/i.exec(source) ?? [];
      return raw && isSafeMarkdownUrl(name) === '' ? asWritten(raw) : undefined;
    },
  },
  {
    // The lexer would take the backslash of `C:\\Users\\me\\.ssh` for one that only protects the dot.
    name: 'path',
    level: 'inline',
    start: /[a-z]:\\|%\w+%\\/i,
    read(source, _, before) {
      const [path] = /^(?:[a-z]:|%\w+%|\\\\[\w.-]+)\\[^\s*?"<>|`]+|^\\\.(?=[a-z])/i.exec(source) ?? [];
      return path && !(/^\w/.test(path) && /\w/.test(before)) ? asWritten(path) : undefined;
    },
  },
  {
    // `handlers[i](event)` leads nowhere.
    name: 'call',
    level: 'inline',
    read(source, _, before) {
      const [call] = /[\w$\]]/.test(before) ? (/^\[[^[\]\n]+\]\([^()\n/:#.]*\)/.exec(source) ?? []) : [];
      return call ? asWritten(call) : undefined;
    },
  },
  {
    // To the standard rule an address ends at its first blank, and models write the names of files as they are.
    name: 'namedFile',
    level: 'inline',
    read(source, lexer) {
      const [raw, label, name = ''] =
        /^(!?\[[^[\]\n]*\])\(((?:[^()<>\n]|\([^()<>\n]*\))+)\)/.exec(source) ?? [];
      const isMeant = /\S\s+\S/.test(name) && hasKnownEnding(name) && isSafeMarkdownUrl(name) !== '';
      const link = isMeant ? lexer.options.tokenizer?.link(`${label}(<${name}>)`) : undefined;
      return raw && link ? { ...link, raw } : undefined;
    },
  },
  {
    name: 'unfurlRef',
    level: 'inline',
    read(source) {
      const [raw, inner = ''] = /^\[\[([^[\]\n]+)\]\]/.exec(source) ?? [];
      const reference = raw ? parseWikiLinkRef(inner) : null;
      if (!raw || !reference) return undefined;
      const { href, label } = reference;
      return { type: 'unfurlRef', raw, href, title: label, text: label ?? '' };
    },
  },
  {
    // The standard rule refuses a stressed text that ends in Chinese punctuation and goes on without a blank.
    name: 'cjkStrong',
    level: 'inline',
    read(source, lexer) {
      const [raw, marks = '', text = ''] = /^(\*{1,3})([^\s*](?:[^\n*]*[^\s*]))\1(?!\*)/.exec(source) ?? [];
      if (!raw || (marks !== '**' && !CJK_PUNCTUATION_AT_EDGE.test(text))) return undefined;
      const tokens = lexer.inlineTokens(text);
      if (marks === '*') return { type: 'em', raw, text, tokens };
      const strong: Tokens.Strong = { type: 'strong', raw, text, tokens };
      return marks === '**' ? strong : { type: 'em', raw, text, tokens: [strong] };
    },
  },
  {
    // From `3~5` to `7~10` nothing is struck out, and `__init__` is a name.
    name: 'sign',
    level: 'inline',
    read(source, _, before) {
      const [sign] = /^(?:\*{1,2}(?!\*)|~(?!~))/.exec(source) ?? [];
      if (sign === '~') return before === '~' ? undefined : asWritten(sign);
      if (sign) {
        const place = before + source.slice(0, sign.length + 1);
        return place.replace(ARITHMETIC, '') === place ? undefined : asWritten(sign);
      }
      const [name] = /^__[a-z\d]+(?:_[a-z\d]+)*__(?!\w)/.exec(source) ?? [];
      return name ? asWritten(name) : undefined;
    },
  },
  {
    name: 'footnoteRef',
    level: 'inline',
    read(source, lexer) {
      const [raw, label = ''] = /^\[\^([^\]\n]+)\](?![:+*?{])/.exec(source) ?? [];
      const { links } = lexer.tokens;
      // `[^a-z]` and `[^"]` are patterns.
      const mayCome = links[ANY_NOTE] && /^(?:\d+|[a-z][a-z\d_][\w -]*|[a-z])$/i.test(label);
      return raw && (links[noteKey(label)] ?? mayCome) ? { type: 'footnoteRef', raw, label } : undefined;
    },
  },
  {
    name: 'footnoteDefinition',
    level: 'block',
    start: /(?<=\n)\[\^[^\]\n]+\]:/,
    read(source, lexer) {
      const [raw, label = '', text = ''] =
        /^\[\^([^\]\n]+)\]:[ \t]*([^\n]*(?:\n(?!\[\^)[ \t]*[^\s][^\n]*|\n\s*\n[ \t]+[^\s][^\n]*)*)(?:\n|$)/.exec(
          source,
        ) ?? [];
      if (!raw) return undefined;
      const body = text.replace(/^[ \t]{1,4}/gm, '');
      lexer.tokens.links[noteKey(label)] = NOTE;
      return { type: 'footnoteDefinition', raw, label, tokens: lexer.blockTokens(body) };
    },
  },
];

/** A person means every character: markup that hides or replaces some of them is text. */
const typedRules: SyntaxRule[] = [
  {
    name: 'typed',
    level: 'inline',
    start: new RegExp(`&|${AS_TYPED}`),
    read(source) {
      const [indent] = source.startsWith(AS_TYPED) ? (/^.[ \t]*/.exec(source) ?? []) : [];
      if (indent) return { ...asWritten(indent), text: indent.slice(1) };
      const [raw] =
        /^(?:<(?!https?:|mailto:|[^\s<>]+@)[a-z/!?](?:"[^"]*"|'[^']*'|[^"'>]){0,400}>|&#?\w+;|\\[!-/:-@[-`{-~])/i.exec(
          source,
        ) ?? [];
      return raw ? asWritten(raw) : undefined;
    },
  },
];

/** `react@18.2.0` is a version, and `git@example.com:me/notes.git` a place. */
const isNoMail = (source: string): boolean => /^[\w.+-]+@(?:v?\d+\.(?:\d|x\b)|[\w.-]+:[\w~/])/i.test(source);

/** How far the lexer looks ahead for the beginning of a rule: for each word of a long line it does so again. */
const REACH = 300;

/** The next place for such a rule to begin. Without one near, the text is cut between words, which changes nothing. */
function findInlineStart(source: string, start: RegExp): number {
  const near = source.slice(0, REACH);
  const found = near.search(start);
  if (found >= 0 || near.length === source.length) return found;
  const end = /^[\s\S]*[\s\u3000-\u9fff]/.exec(near)?.[0].length;
  return end ?? source.search(start);
}

/** A paragraph ends at a blank line. Whoever looks further reads a long text once for each line. */
const findBlockStart = (source: string, start: RegExp): number =>
  source.slice(0, source.search(/\n *\n|$/)).search(start);

const toExtension = ({ name, level, start, read }: SyntaxRule): TokenizerAndRendererExtension => ({
  name,
  level,
  ...(start && {
    start(source: string) {
      if (level === 'inline') return findInlineStart(source, start);
      return this.lexer.state.top ? findBlockStart(source, start) : -1;
    },
  }),
  tokenizer(source, tokens) {
    const { lexer } = this;
    return lexer instanceof BoundedLexer ? read(source, lexer, tokens.at(-1)?.raw.at(-1) ?? '') : undefined;
  },
  childTokens: ['tokens'],
});

/** Whether a line begins with a tag only because somebody writes about it. */
function isSentenceWithTag(source: string, writing: Writing): boolean {
  if (/^\s*<!--/.test(source)) return writing === 'whole' && !source.includes('-->');
  if (/^\s*<[!?]/.test(source)) return true;
  const [, slash, name, behind = ''] = /^\s*<(\/?)([a-z][a-z\d-]*)\b[^>\n]*>?(.*)/i.exec(source) ?? [];
  if (!name || (!slash && new RegExp(`</${name}\\b`, 'i').test(source))) return false;
  return (
    /^(?:[ \t]+[^\s<]|[.,:;!?)，。、：；！？）])/.test(behind) ||
    (writing === 'whole' && /^(?:script|style|textarea|pre)$/i.test(name))
  );
}

const nothing = () => undefined;

function createOptions(writing: Writing) {
  const isTyped = writing === 'typed';
  const known = isTyped
    ? [...typedRules, ...rules.filter(({ name }) => !name.startsWith('footnote'))]
    : rules;
  return new Marked({
    gfm: true,
    breaks: true,
    extensions: known.map(toExtension),
    tokenizer: {
      url: (source) => (isNoMail(source) ? undefined : false),
      html: (source) => (isTyped || isSentenceWithTag(source, writing) ? undefined : false),
      ...(isTyped && { code: nothing, def: nothing, lheading: nothing, tag: nothing }),
    },
  }).defaults;
}

const options = {
  whole: createOptions('whole'),
  growing: createOptions('growing'),
  typed: createOptions('typed'),
};

export const createMarkdownLexer = (writing: Writing) => new BoundedLexer(options[writing]);
