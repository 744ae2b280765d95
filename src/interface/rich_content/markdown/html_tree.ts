import { Parser } from 'htmlparser2';
import { sanitizeMarkdownAttributes } from './html_attributes';
import type { MarkdownNode, MarkdownNodes } from './markdown_tree';
import { isSafeMarkdownUrl } from './url_filter';

const names = (text: string): ReadonlySet<string> => new Set(text.trim().split(/\s+/));

/** Gone with all that is in them. */
const DROPPED = names(
  'script iframe object embed style link meta form input textarea select noscript template',
);
const SHOWN = names(`
  a abbr address article aside b bdi bdo blockquote br caption cite code col colgroup dd del details dfn div dl dt em
  figcaption figure footer h1 h2 h3 h4 h5 h6 header hgroup hr i ins kbd label legend li main mark menu meter nav ol
  output p pre progress q rp rt ruby s samp section small span strong sub summary sup table tbody td tfoot th thead tr
  u ul var
`);
const PLAYERS = names('audio video');
const VOID = names('area base br col embed hr img input link meta param source track wbr');

/** A piece of a message in its order: raw HTML, or a node that markdown made. */
export type HtmlPiece = { html: string } | { node: MarkdownNode };

interface OpenElement {
  tag: string;
  attributes: Readonly<Record<string, string>>;
  children: MarkdownNode[];
  /** The tag as it was written. */
  written: string;
  /** Of the last source inside a player. */
  source?: string;
}

/** Elements further in lose their tags. */
const MAX_DEPTH = 60;

function toNodes({ tag, attributes, children, source }: OpenElement): MarkdownNodes {
  const { src = '', alt = '', title = '' } = attributes;
  if (DROPPED.has(tag)) return [];
  if (tag === 'img') return [{ type: 'image', href: isSafeMarkdownUrl(src), title, alt }];
  if (tag === 'audio' || tag === 'video') {
    return [
      { type: 'htmlMedia', tag, src: isSafeMarkdownUrl(src.trim() || source || ''), alt: alt || title },
    ];
  }
  if (!SHOWN.has(tag)) return children;
  return [{ type: 'html', tag, attributes: sanitizeMarkdownAttributes(attributes), children }];
}

/** The elements of a message's own HTML around what markdown made of the rest. */
export function buildHtmlTree(pieces: readonly HtmlPiece[]): MarkdownNodes {
  const root: OpenElement = { tag: '', attributes: {}, children: [], written: '' };
  let html = '';
  const open = [root];
  const append = (node: MarkdownNode) => (open.at(-1) ?? root).children.push(node);

  const parser = new Parser({
    onopentag(tag, attributes) {
      const player = open.findLast((element) => PLAYERS.has(element.tag));
      if (tag === 'source' && player) player.source = attributes.src?.trim() || player.source;
      const written = html.slice(parser.startIndex, parser.endIndex + 1);
      open.push({ tag, attributes, children: [], written });
    },
    ontext: (text) => append(text),
    onclosetag(tag, isImplied) {
      const element = open.pop();
      if (!element) return;
      // Somebody writes about an element, which would take the rest of the message with it, or about `List<String>`.
      const isUnfinished = isImplied && !SHOWN.has(tag) && !PLAYERS.has(tag) && !VOID.has(tag);
      if (isUnfinished) append(element.written);
      const isBare = isUnfinished || open.length > MAX_DEPTH;
      for (const node of isBare ? element.children : toNodes(element)) append(node);
    },
  });
  for (const piece of pieces) {
    if ('html' in piece) {
      html += piece.html;
      parser.write(piece.html);
    } else append(piece.node);
  }
  parser.end();
  return root.children.filter((node) => node !== '');
}
