import type { MarkdownNode } from './markdown_tree';

export const names = (text: string): ReadonlySet<string> => new Set(text.trim().split(/\s+/));

export const PLAYERS = names('audio video');
const VOID = names('area base br col embed hr img input link meta param source track wbr');
/** Part of another element, and shows nothing by itself. */
const HELPERS = names('area col param source track');
/** Stands in a line and may be open while the answer is being written. */
const FORMATTING = names('a b code del em i ins kbd mark q rp rt ruby s small span strong sub sup u');
/** Nobody puts a working one of them into a sentence. */
const NEVER_IN_A_LINE = names(
  'script iframe object embed style link meta form input textarea select noscript template',
);
/** Elements that may stay open, each with those that it then stands in. */
const OPEN_ENDED = new Map<string, ReadonlySet<string>>([
  ['li', names('ul ol menu')],
  ...['dt', 'dd'].map((name) => [name, names('dl')] as const),
  ...['td', 'th', 'tr', 'thead', 'tbody', 'tfoot', 'caption', 'colgroup'].map(
    (name) => [name, names('table')] as const,
  ),
  ...['rt', 'rp'].map((name) => [name, names('ruby')] as const),
  ['p', names('div section article blockquote td li details')],
]);

/** A piece of a message in its order: raw HTML, or a node that markdown made. */
export type HtmlPiece = { html: string; isInline: boolean } | { node: MarkdownNode };

interface Tag {
  pieceIndex: number;
  start: number;
  written: string;
  name: string;
  isInline: boolean;
}

/** Comments and the content of scripts and the like hold no tags. */
const TAG =
  /<!--[\s\S]*?(?:-->|$)|<[!?][^>]*>|<(script|style|textarea)\b[\s\S]*?<\/\1\s*>|<(\/?)([a-z][^\s/>]*)(?:"[^"]*"|'[^']*'|[^"'>])*>/gi;

const hasSource = (tag: string) => /\ssrc\s*=/i.test(tag);
const isText = (piece: HtmlPiece | undefined, pattern: RegExp) =>
  piece !== undefined && 'node' in piece && typeof piece.node === 'string' && pattern.test(piece.node);

/**
 * People and models write about elements, `<div>` or `List<String>`, and forget to mark them as code. Such a tag stays
 * a word: one without an end, one that could not work where it stands, or two that stand around words of the sentence.
 */
export function separateWrittenTags(pieces: readonly HtmlPiece[], isGrowing: boolean): readonly HtmlPiece[] {
  const written = new Set<Tag>();
  const open: Tag[] = [];
  const openCounts = new Map<string, number>();
  const count = (name: string, change: number) => openCounts.set(name, (openCounts.get(name) ?? 0) + change);
  const isWithin = (names: ReadonlySet<string> | undefined) =>
    names !== undefined && [...names].some((name) => openCounts.get(name));

  const close = (tag: Tag) => {
    if (!openCounts.get(tag.name)) {
      if (tag.isInline) written.add(tag);
      return;
    }
    for (let opening = open.pop(); opening; opening = open.pop()) {
      count(opening.name, -1);
      if (opening.name === tag.name) {
        const isSentence =
          tag.isInline &&
          !/\s/.test(opening.written) &&
          isText(pieces[opening.pieceIndex + 1], /^\s+\S/) &&
          isText(pieces[tag.pieceIndex - 1], /\S\s+$/);
        if (isSentence || (tag.isInline && NEVER_IN_A_LINE.has(tag.name))) written.add(opening).add(tag);
        return;
      }
      if (!isWithin(OPEN_ENDED.get(opening.name))) written.add(opening);
    }
  };

  pieces.forEach((piece, pieceIndex) => {
    if (!('html' in piece)) return;
    const { html, isInline } = piece;
    for (const { 0: text, 2: slash, 3: writtenName, index } of html.matchAll(TAG)) {
      if (writtenName === undefined) {
        if (isInline) written.add({ pieceIndex, start: index, written: text, name: '', isInline });
        continue;
      }
      const name = writtenName.toLowerCase();
      const tag: Tag = { pieceIndex, start: index, written: text, name, isInline };
      if (slash) close(tag);
      else if (VOID.has(name)) {
        const works =
          /^w?br$/.test(name) ||
          (name === 'img' && hasSource(text)) ||
          (HELPERS.has(name) && open.length > 0);
        if (isInline && !works) written.add(tag);
      } else {
        open.push(tag);
        count(name, 1);
      }
    }
  });
  for (const tag of open) {
    const isTypeParameter =
      /^<[A-Z]/.test(tag.written) || (/^<.>$/.test(tag.written) && isText(pieces[tag.pieceIndex - 1], /\w$/));
    const mayEnd = isGrowing && !isTypeParameter && (!tag.isInline || FORMATTING.has(tag.name));
    const isWorking = PLAYERS.has(tag.name) && hasSource(tag.written);
    if (!mayEnd && !isWorking && (tag.isInline || !OPEN_ENDED.has(tag.name))) written.add(tag);
  }
  return written.size === 0 ? pieces : takeOut(pieces, [...written]);
}

function takeOut(pieces: readonly HtmlPiece[], tags: readonly Tag[]): HtmlPiece[] {
  const inOrder = tags.toSorted(
    (left, right) => left.pieceIndex - right.pieceIndex || left.start - right.start,
  );
  let next = 0;
  return pieces.flatMap((piece, index) => {
    if (!('html' in piece)) return [piece];
    const parts: HtmlPiece[] = [];
    let end = 0;
    for (let tag = inOrder[next]; tag?.pieceIndex === index; tag = inOrder[++next]) {
      parts.push({ ...piece, html: piece.html.slice(end, tag.start) }, { node: tag.written });
      end = tag.start + tag.written.length;
    }
    return [...parts, { ...piece, html: piece.html.slice(end) }];
  });
}
