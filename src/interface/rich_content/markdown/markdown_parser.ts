import { decodeHTMLStrict } from 'entities';
import type { Links, MarkedToken, Token, Tokens } from 'marked';
import { isKnownIdentifier } from '../../messages/names/internal_identifiers';
import { isImageHref } from '../links/image_href';
import { replaceEmojiShortcodes } from './emoji_shortcodes';
import { buildHtmlTree } from './html_tree';
import type { HtmlPiece } from './html_words';
import {
  ANY_NOTE,
  createMarkdownLexer,
  type ExtensionToken,
  NOTE,
  noteKey,
  type Writing,
} from './markdown_syntax';
import {
  asWritten,
  type MarkdownElement,
  type MarkdownNode,
  type MarkdownNodes,
  plainText,
  withUnopenable,
} from './markdown_tree';
import { preprocessMarkdown } from './preprocess_markdown';
import { AS_TYPED } from './typed_lines';
import { sanitizeMarkdownUrl } from './url_filter';

/** The addresses of texts in brackets that a message defines at another place. */
export type LinkDefinitions = Links;

const IDENTIFIER =
  /(?<![\p{L}\p{N}_./-])(?:@[\w.-]+(?:\/[\w-]+)?[/:][\w.-]+|(?:agt_|ch_|mail_|task-event-)[a-z\d][\w-]*)(?![\w.-])/giu;

const APP_SCHEME = /^(?:file|attachment|task|exec|agent|plan|team|image|video|audio|tessarin-ref):\/\//i;

/** Only with its semicolon: `?page=1&section=2` is an address without any character reference. */
const decode = (text: string) => (text.includes('&') ? decodeHTMLStrict(text) : text);

/** Ids that people shouldn't have to read become nodes of their own. */
function splitText(written: string): MarkdownNodes {
  const text = replaceEmojiShortcodes(decode(written));
  const nodes: MarkdownNode[] = [];
  let end = 0;
  for (const { 0: identifier, index } of text.matchAll(IDENTIFIER)) {
    if (!isKnownIdentifier(identifier)) continue;
    nodes.push(text.slice(end, index), { type: 'identifier', text: identifier });
    end = index + identifier.length;
  }
  return [...nodes, text.slice(end)].filter((node) => node !== '');
}

const headingId = (text: string) =>
  text
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\s_-]/gu, '')
    .replace(/\s/g, '-');

/** Whether a code block's fence is still without its end. */
function isFenceOpen(raw: string): boolean {
  const fence = /^\s*(`{3,}|~{3,})/.exec(raw)?.[1];
  const lines = raw.trimEnd().split('\n');
  return fence !== undefined && (lines.length === 1 || !lines.at(-1)?.trim().startsWith(fence));
}

/** Shown as a block of their own: files of the project, attachments and players. */
function isResource(node: MarkdownNode): boolean {
  if (typeof node === 'string') return false;
  if (node.type === 'htmlMedia') return true;
  if (node.type === 'image') return !/^https?:\/\//i.test(node.href);
  if (node.type === 'link') return /^(?:file|attachment|image|video|audio):\/\//i.test(node.href);
  return 'children' in node && node.children.some(isResource);
}

function linkNode(href: string, text: string, title = '', children: MarkdownNodes = []): MarkdownElement {
  return { type: 'link', href: sanitizeMarkdownUrl(href), title, text, children };
}

/** Code that holds nothing but an image, or an address of the application, shows what it names. */
function linkInCode(code: string): MarkdownNode | null {
  const text = code.trim();
  if (APP_SCHEME.test(text)) return /[\s\p{Cc}]/u.test(text) ? null : linkNode(text, text);
  if (!/^!?\[.*\]\(.*\)$/s.test(text)) return null;
  const [paragraph, ...others] = parseMarkdown(text);
  if (others.length > 0 || typeof paragraph !== 'object' || paragraph.type !== 'paragraph') return null;
  const [link] = paragraph.children;
  if (paragraph.children.length > 1 || typeof link !== 'object') return null;
  if (link.type !== 'image' && link.type !== 'link') return null;
  const { href, title } = link;
  // In code such a name is no address.
  if (/\s/.test(href) && text.includes(`(${href})`)) return null;
  if (isImageHref(href))
    return { type: 'image', href, title, alt: link.type === 'image' ? link.alt : link.text };
  return link.type === 'link' && APP_SCHEME.test(href) ? link : null;
}

/** The entries' own numbers, where they say more than their order: answers to the first and the third question. */
function ownNumbers({ ordered, items }: Tokens.List): readonly number[] {
  if (!ordered) return [];
  const numbers = items.map(({ raw }) => Number.parseInt(raw, 10));
  const isRising = numbers.every((number, index) => index === 0 || number > (numbers[index - 1] ?? 0));
  return isRising && numbers.some((number, index) => number !== (numbers[0] ?? 0) + index) ? numbers : [];
}

function listNode(list: Tokens.List): MarkdownElement {
  const numbers = ownNumbers(list);
  return {
    type: 'list',
    start: list.ordered ? Number(list.start || 0) : null,
    isLoose: list.loose,
    items: list.items.map(({ task, checked = false, tokens }, index) => ({
      ...(task && { isDone: checked }),
      ...(numbers[index] !== undefined && { number: numbers[index] }),
      children: toNodes(tokens),
    })),
  };
}

function tableNode({ header, rows }: Tokens.Table): MarkdownElement {
  const toCell = ({ align, tokens }: Tokens.TableCell) => ({ align, children: toNodes(tokens) });
  return { type: 'table', header: header.map(toCell), rows: rows.map((cells) => cells.map(toCell)) };
}

const isBreak = (node: MarkdownNode) => typeof node === 'object' && node.type === 'break';
const isDisplayed = (node: MarkdownNode) =>
  typeof node === 'object' && node.type === 'math' && node.isDisplay;

/** A formula with room of its own stands between two paragraphs, also where it has begun within a line. */
function paragraphNodes(children: MarkdownNodes): MarkdownNodes {
  const index = children.findIndex(isDisplayed);
  if (index < 0) return [{ type: 'paragraph', hasResource: children.some(isResource), children }];
  const before = children.slice(0, children.findLastIndex((node, at) => at < index && !isBreak(node)) + 1);
  const behind = children.slice(index + 1);
  const start = behind.findIndex((node) => !isBreak(node));
  return [
    ...(before.length > 0 ? paragraphNodes(before) : []),
    ...children.slice(index, index + 1),
    ...(start < 0 ? [] : paragraphNodes(behind.slice(start))),
  ];
}

const isKnown = (token: Token): token is MarkedToken | ExtensionToken => token.type !== '';

function toNode(token: Token): MarkdownNodes {
  if (!isKnown(token)) return [];
  switch (token.type) {
    case 'text':
      return token.tokens ? toNodes(token.tokens) : splitText(token.text);
    case 'escape':
      return [token.text.replaceAll(AS_TYPED, '')];
    case 'br':
      return [{ type: 'break' }];
    case 'hr':
      return [{ type: 'rule' }];
    case 'strong':
      return [{ type: 'strong', children: toNodes(token.tokens) }];
    case 'em':
      return [{ type: 'emphasis', children: toNodes(token.tokens) }];
    case 'del':
      return [{ type: 'deletion', children: toNodes(token.tokens) }];
    case 'blockquote':
      return [{ type: 'quote', children: toNodes(token.tokens) }];
    case 'paragraph':
      return paragraphNodes(toNodes(token.tokens));
    case 'heading': {
      const children = toNodes(token.tokens);
      const isRuled = /\n *-+\s*$/.test(token.raw);
      return [{ type: 'heading', depth: token.depth, id: headingId(plainText(children)), isRuled, children }];
    }
    case 'code': {
      const language = /^\S*/.exec(decode(token.lang ?? ''))?.[0] ?? '';
      const text = token.text.replace(/\n$/, '');
      const isOpen = isFenceOpen(token.raw);
      // However its fence is written: the rule for such cards knows only the usual one.
      if (language.toLowerCase() === 'openui') return [{ type: 'openui', text, isOpen }];
      return [{ type: 'code', language, text, isOpen }];
    }
    case 'codespan':
      return [linkInCode(token.text) ?? { type: 'codespan', text: token.text.replaceAll(AS_TYPED, '') }];
    case 'list':
      return [listNode(token)];
    case 'table':
      return [tableNode(token)];
    case 'link': {
      // Addresses written as such hold no character references.
      const href = token.autolink ? token.href : decode(token.href);
      const children = toNodes(token.tokens);
      const link = linkNode(href, plainText(children), decode(token.title ?? ''), children);
      return withUnopenable(href, children) ?? [link];
    }
    case 'image': {
      const href = sanitizeMarkdownUrl(decode(token.href));
      const alt = plainText(toNodes(token.tokens));
      return withUnopenable(href, [alt]) ?? [{ type: 'image', href, title: decode(token.title ?? ''), alt }];
    }
    case 'openui':
      return [{ type: 'openui', text: token.text, isOpen: !token.closed }];
    case 'alert':
      return [{ type: 'alert', alertKind: token.alertType, children: toNodes(token.tokens) }];
    case 'blockMath':
    case 'inlineMath':
      return [
        { type: 'math', text: token.text.replaceAll(AS_TYPED, ''), isDisplay: token.type === 'blockMath' },
      ];
    case 'unfurlRef':
      return [linkNode(token.href, token.text, token.title)];
    case 'asWritten':
      return [{ type: 'asWritten', text: token.text.replaceAll(AS_TYPED, '') }];
    case 'footnoteRef':
      return [{ type: 'footnoteReference', label: token.label }];
    case 'footnoteDefinition':
      return [{ type: 'footnotes', definitions: [{ label: token.label, children: toNodes(token.tokens) }] }];
    case 'def':
      // "[Todo]: later" leads nowhere.
      return /[/.:#]/.test(token.href)
        ? []
        : [{ type: 'paragraph', hasResource: false, children: [token.raw] }];
    default:
      return []; // Blank lines, definitions of links and the boxes of tasks, which their entries draw.
  }
}

/** Footnotes that follow each other are one list. */
function joinFootnotes(nodes: MarkdownNodes): MarkdownNodes {
  const joined: MarkdownNode[] = [];
  for (const node of nodes) {
    const last = joined.at(-1);
    const isContinued =
      typeof node === 'object' &&
      node.type === 'footnotes' &&
      typeof last === 'object' &&
      last.type === 'footnotes';
    if (isContinued) {
      joined[joined.length - 1] = { ...last, definitions: [...last.definitions, ...node.definitions] };
    } else joined.push(node);
  }
  return joined;
}

/** Nobody reads deeper; the page could not even lay it out. */
const MAX_DEPTH = 60;
let depth = 0;
let isGrowing = false;

function toNodes(tokens: readonly Token[]): MarkdownNodes {
  if (depth >= MAX_DEPTH) return [tokens.map(({ raw }) => raw).join('')];
  depth += 1;
  try {
    return convertTokens(tokens);
  } finally {
    depth -= 1;
  }
}

function convertTokens(tokens: readonly Token[]): MarkdownNodes {
  if (!tokens.some(({ type }) => type === 'html')) return joinFootnotes(tokens.flatMap(toNode));
  const pieces = tokens.flatMap((token): HtmlPiece[] =>
    token.type === 'html'
      ? [{ html: token.raw, isInline: !token.block }]
      : toNode(token).map((node) => ({ node })),
  );
  return joinFootnotes(buildHtmlTree(pieces, isGrowing));
}

/** Those that the text itself brings. */
export function readDefinitions(source: string): LinkDefinitions {
  const lexer = createMarkdownLexer('whole');
  const definitions: LinkDefinitions = {};
  for (const token of lexer.blockTokens(preprocessMarkdown(source))) {
    if (!isKnown(token)) continue;
    if (token.type === 'def') definitions[token.tag] ??= { href: token.href, title: token.title };
    if (token.type === 'footnoteDefinition') definitions[noteKey(token.label)] = NOTE;
  }
  return definitions;
}

export function parseMarkdown(
  source: string,
  known: LinkDefinitions = {},
  writing: Writing = 'whole',
): MarkdownNodes {
  try {
    return readMarkdown(source, known, writing);
  } catch {
    // Marks within marks, thousands deep: nobody meant them.
    return asWritten(source);
  }
}

/** A label as the lexer names its definition: "ß" is the same as "SS", but "ı" no "i". */
const definitionKey = (label: string): string =>
  label
    .trim()
    .replace(/[ \t\r\n]+/g, ' ')
    .toLowerCase()
    .replace(/[^ı]+/g, (letters) => letters.toUpperCase().toLowerCase());

/** Of thousands of definitions a block names few, and each block would take its time for all. */
function definitionsNamedIn(text: string, known: LinkDefinitions): LinkDefinitions {
  const named: LinkDefinitions = {};
  for (const [, label = ''] of text.matchAll(/\[((?:\\[\s\S]|[^[\]\\])+)\]/g)) {
    const key = label.startsWith('^') ? noteKey(label.slice(1)) : definitionKey(label);
    const definition = Object.hasOwn(known, key) && known[key];
    if (definition) named[key] = definition;
  }
  return named;
}

function readMarkdown(source: string, known: LinkDefinitions, writing: Writing): MarkdownNodes {
  const lexer = createMarkdownLexer(writing);
  const text = preprocessMarkdown(source, writing === 'typed');
  Object.assign(lexer.tokens.links, definitionsNamedIn(text, known));
  if (known[ANY_NOTE]) lexer.tokens.links[ANY_NOTE] = NOTE;
  const tokens = lexer.lex(text);
  // Code may hold a link, which is a text of its own.
  const outer = isGrowing;
  isGrowing = writing === 'growing';
  try {
    return toNodes(tokens);
  } finally {
    isGrowing = outer;
  }
}
