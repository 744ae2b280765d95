/**
 * Turns copied elements into plain text. Each child becomes a piece with the number of line breaks
 * it wants around it, and two neighbours get the larger of their numbers. Elements are read by the
 * same functions in turn, so nested lists are built from the inside out.
 */
const APART = new Set('blockquote h1 h2 h3 h4 h5 h6 hr ol p pre table ul'.split(' '));
const LINES = new Set('dd div dl dt li tbody tfoot thead tr'.split(' '));

interface Piece {
  text: string;
  /** Lines between it and what stands beside it. */
  distance: 0 | 1 | 2;
}

/** Copied content as it reads without its looks. */
export function readAsText(element: Element): string {
  const pieces: Piece[] = [];
  let place = 0;
  for (const node of element.childNodes) {
    const piece = readPiece(node, place);
    // Counts elements only, so blank text between entries doesn't shift their numbers.
    if (node instanceof Element) place += 1;
    const latest = pieces.at(-1);
    if (piece.distance === 0 && latest?.distance === 0) latest.text += piece.text;
    else if (piece.distance === 0 || piece.text !== '') pieces.push(piece);
  }
  // Only plain blanks go; the non-breaking ones that hold an indentation stay.
  const shown = pieces
    .map(({ text, distance }) => ({ text: distance === 0 ? text.replace(/^ +| +$/gm, '') : text, distance }))
    .filter(({ text }) => text !== '');
  return shown.reduce((all, { text, distance }, index) => {
    const before = shown[index - 1]?.distance ?? 0;
    return index === 0 ? text : all + '\n'.repeat(Math.max(before, distance, 1)) + text;
  }, '');
}

function readPiece(node: Node, place: number): Piece {
  if (!(node instanceof Element)) return { text: node.textContent ?? '', distance: 0 };
  const tag = node.localName;
  const isInList = node.parentElement?.localName === 'li';
  // Inside an entry, a nested list or paragraph gets one line break instead of an empty line.
  const distance = APART.has(tag) && !isInList ? 2 : APART.has(tag) || LINES.has(tag) ? 1 : 0;
  return { text: readElement(node, tag, place), distance };
}

function readElement(element: Element, tag: string, place: number): string {
  switch (tag) {
    case 'br':
      return '\n';
    case 'img':
      return element.getAttribute('alt') ?? '';
    case 'pre':
      return (element.textContent ?? '').replace(/\n$/, '');
    case 'tr':
      return [...element.children].map(readAsText).join('\t');
    case 'li': {
      const mark = markOf(element, place);
      // Further lines line up behind the mark: three blanks after "3. ", none on empty lines.
      return mark + readAsText(element).replace(/\n(?=.)/g, `\n${' '.repeat(mark.length)}`);
    }
    default:
      return readAsText(element);
  }
}

function markOf(item: Element, place: number): string {
  const list = item.parentElement;
  if (!(list && list.localName === 'ol')) return '- ';
  // An own value wins; otherwise start 3 and place 1 give "4. ".
  return `${item.getAttribute('value') ?? Number(list.getAttribute('start') ?? 1) + place}. `;
}
