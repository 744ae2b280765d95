import { Parser } from 'htmlparser2';
import { sanitizeMarkdownAttributes } from './html_attributes';
import { type HtmlPiece, names, PLAYERS, separateWrittenTags } from './html_words';
import { type MarkdownNode, type MarkdownNodes, withUnopenable } from './markdown_tree';
import { isSafeMarkdownUrl } from './url_filter';

/** Gone with all that is in them. */
const DROPPED = names(
  'script iframe object embed style link meta form input textarea select noscript template',
);
const SHOWN = names(`
  a abbr address article aside b bdi bdo blockquote br caption cite code col colgroup dd del details dfn div dl dt em
  figcaption figure footer h1 h2 h3 h4 h5 h6 header hgroup hr i ins kbd label legend li main mark menu meter nav ol
  output p pre progress q rp rt ruby s samp section small span strong sub summary sup table tbody td tfoot th thead tr
  u ul var wbr
`);

interface OpenElement {
  tag: string;
  attributes: Readonly<Record<string, string>>;
  children: MarkdownNode[];
  /** Of the last source inside a player. */
  source?: string;
}

/** Elements further in lose their tags. */
const MAX_DEPTH = 60;

function toNodes({ tag, attributes, children, source }: OpenElement): MarkdownNodes {
  const { src = '', alt = '', title = '', href = '' } = attributes;
  if (DROPPED.has(tag)) return [];
  const unopenable = tag === 'a' ? withUnopenable(href, children) : withUnopenable(src, [alt || title]);
  if (unopenable) return unopenable;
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
export function buildHtmlTree(pieces: readonly HtmlPiece[], isGrowing: boolean): MarkdownNodes {
  const root: OpenElement = { tag: '', attributes: {}, children: [] };
  const open = [root];
  const append = (node: MarkdownNode) => (open.at(-1) ?? root).children.push(node);

  const parser = new Parser({
    onopentag(tag, attributes) {
      const player = open.findLast((element) => PLAYERS.has(element.tag));
      if (tag === 'source' && player) player.source = attributes.src?.trim() || player.source;
      open.push({ tag, attributes, children: [] });
    },
    ontext: (text) => append(text),
    onclosetag(tag, isImplied) {
      // A tag without its end, as the last one of a growing text may be, is closed and was never open.
      const element = open.at(-1)?.tag === tag ? open.pop() : undefined;
      if (!element) return;
      for (const node of open.length > MAX_DEPTH ? element.children : toNodes(element)) append(node);
      // A player without an end would take the rest of the message with it.
      if (isImplied && PLAYERS.has(tag)) for (const node of element.children) append(node);
    },
  });
  for (const piece of separateWrittenTags(pieces, isGrowing)) {
    if ('html' in piece) parser.write(piece.html);
    else append(piece.node);
  }
  parser.end();
  return root.children.filter((node) => node !== '');
}
