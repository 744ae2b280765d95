import { atom } from 'nanostores';
import { heightOfPiece } from '../../rich_content/text_pieces';
import {
  type Draft,
  type DraftAttachmentPart,
  type DraftPart,
  mergeAdjacentTextParts,
  textParts,
} from './draft_parts';
import { divideIntoParagraphs } from './long_drafts';

/**
 * The caret can only rest in a text, so an empty one holds this character, which is no part of the draft. Other signs
 * without width are a part of words in some languages.
 */
const FILLER = '\ufeff';

/** The element that an attachment is drawn into. */
interface ChipPlace {
  key: string;
  part: DraftAttachmentPart;
  partIndex: number;
  element: HTMLElement;
}

/** A text, or a piece of a long one. */
interface Slot {
  element: HTMLElement;
  /** As it stands in the draft. */
  text: string;
  /** The text that the page was given for it. */
  shown: string;
  /** The line feed that is no part of what is shown, since the next slot begins a line anyway. */
  lineEnd: '' | '\n';
}

type Piece = Slot | ChipPlace;

const isSlot = (piece: Piece | undefined): piece is Slot => piece !== undefined && 'text' in piece;
const lengthOf = (piece: Piece) => (isSlot(piece) ? piece.text.length : 1);

export const withoutFiller = (text: string) => text.replaceAll(FILLER, '');

const makeElement = (dataset: Record<string, string>) => {
  const element = document.createElement('span');
  Object.assign(element.dataset, dataset);
  return element;
};

/** The slots of a text. Those before and behind what has changed stay as they are. */
function divideIntoSlots(text: string, drawn: readonly Slot[]): Slot[] {
  const before: Slot[] = [];
  let start = 0;
  for (const slot of drawn) {
    if (slot.text === '' || !text.startsWith(slot.text, start)) break;
    before.push(slot);
    start += slot.text.length;
  }
  const behind: Slot[] = [];
  let end = text.length;
  for (const slot of drawn.slice(before.length).reverse()) {
    if (slot.text === '' || end - slot.text.length < start || !text.endsWith(slot.text, end)) break;
    behind.unshift(slot);
    end -= slot.text.length;
  }
  const spare = drawn.slice(before.length, drawn.length - behind.length);
  // Where the line feed between two slots has gone, they are one.
  if (start < end && before.length === drawn.length && !before.at(-1)?.text.endsWith('\n'))
    start -= before.pop()?.text.length ?? 0;
  if (start < end && text[end - 1] !== '\n' && (spare.at(-1)?.text ?? '\n').endsWith('\n'))
    end += behind.shift()?.text.length ?? 0;
  const changed = text.slice(start, end);
  const texts = changed || !text ? divideIntoParagraphs(changed) : [];
  const between = texts.map((piece, index): Slot => {
    const element = spare[index]?.element ?? makeElement({ textSlot: '' });
    if (texts.length > 1) {
      element.style.contentVisibility = 'auto';
      element.style.containIntrinsicBlockSize = heightOfPiece(piece);
    }
    return { element, text: piece, shown: '', lineEnd: '' };
  });
  return [...before, ...between, ...behind];
}

/**
 * Draws a draft into an editable element: texts and attachments in turn, beginning and ending with a text. Only
 * what differs is touched, so the caret and a composition stay where they are. A long text stands in paragraphs, since
 * the browser lays out anew only the one that changes.
 */
export function createRichDraftView(root: HTMLElement) {
  const chips = atom<readonly ChipPlace[]>([]);
  /** The texts and chips in the order of the page. */
  let pieces: Piece[] = [];
  let waiting: number | null = null;

  /** Answers whether a text had to be changed, which moves a caret in it. */
  function draw(parts: Draft): boolean {
    const oldChips = new Map(chips.get().map((chip) => [chip.key, chip]));
    const oldSlots = new Map<string, Slot[]>([['', []]]);
    let keyBefore = '';
    for (const piece of pieces) {
      if (isSlot(piece)) oldSlots.get(keyBefore)?.push(piece);
      else {
        keyBefore = piece.key;
        oldSlots.set(keyBefore, []);
      }
    }
    const newChips: ChipPlace[] = [];
    const newPieces: Piece[] = [];
    const counts = new Map<string, number>();

    const addText = (text: string, partIndex: number | null) => {
      const before = newChips.at(-1);
      for (const slot of divideIntoSlots(text, oldSlots.get(before?.key ?? '') ?? [])) {
        const { dataset } = slot.element;
        dataset.beforeAttachment = before?.part.attachmentId ?? '';
        if (partIndex === null) delete dataset.partIndex;
        else dataset.partIndex = String(partIndex);
        newPieces.push(slot);
      }
    };

    if (parts[0]?.type !== 'text') addText('', null);
    for (const [partIndex, part] of parts.entries()) {
      if (part.type === 'text') {
        addText(part.text, partIndex);
        continue;
      }
      const count = (counts.get(part.attachmentId) ?? 0) + 1;
      counts.set(part.attachmentId, count);
      const key = `${part.attachmentId}#${count}`;
      let chip = oldChips.get(key);
      if (chip?.part !== part || chip.partIndex !== partIndex) {
        const element = chip?.element ?? makeElement({ draftChip: '' });
        element.contentEditable = 'false';
        chip = { key, part, partIndex, element };
      }
      newChips.push(chip);
      newPieces.push(chip);
      if (parts[partIndex + 1]?.type !== 'text') addText('', null);
    }

    pieces = newPieces;
    waiting ??= requestIdleCallback(layOutMore);
    const drawn = chips.get();
    if (newChips.length !== drawn.length || newChips.some((chip, index) => chip !== drawn[index])) {
      chips.set(newChips);
    }
    return putIntoPage();
  }

  /**
   * A million letters at once would take the page a second. Until all are laid out, keys may find nothing beyond those
   * in view.
   */
  function layOutMore(idle: IdleDeadline): void {
    const hidden = pieces.filter(({ element }) => element.style.contentVisibility !== '');
    do {
      const element = hidden.pop()?.element;
      element?.removeAttribute('style');
      element?.getBoundingClientRect();
    } while (hidden.length > 0 && idle.timeRemaining() > 0);
    waiting = hidden.length > 0 ? requestIdleCallback(layOutMore) : null;
  }

  /** Beside an attachment a text stands in the same line. */
  function isParagraph(index: number): boolean {
    const around = [pieces[index - 1], pieces[index + 1]].filter((piece) => piece !== undefined);
    return around.length > 0 && around.every(isSlot);
  }

  function drawSlot(slot: Slot, index: number): boolean {
    const { element, text } = slot;
    const goesOn = isSlot(pieces[index + 1]);
    const isBlock = isParagraph(index);
    const endsLine = !goesOn || isBlock || isParagraph(index + 1);
    slot.lineEnd = goesOn && endsLine && text.endsWith('\n') ? '\n' : '';
    const own = text.slice(0, text.length - slot.lineEnd.length);
    // An empty line at the end shows only when something follows it.
    const isOpen = endsLine && (own === '' || own.endsWith('\n'));
    slot.shown = isOpen && !isBlock ? own + FILLER : own;
    element.classList.toggle('block', isBlock);
    const needsBreak = isOpen && isBlock;
    const nodeCount = (slot.shown ? 1 : 0) + (needsBreak ? 1 : 0);
    const isSame = element.childNodes.length === nodeCount && element.textContent === slot.shown;
    if (isSame && needsBreak === element.lastChild instanceof HTMLBRElement) return false;
    element.textContent = slot.shown;
    if (needsBreak) element.append(document.createElement('br'));
    return true;
  }

  function putIntoPage(): boolean {
    let isTextChanged = false;
    let next = root.firstChild;
    for (const [index, piece] of pieces.entries()) {
      const { element } = piece;
      if (isSlot(piece) && drawSlot(piece, index)) isTextChanged = true;
      if (element === next) next = next.nextSibling;
      else root.insertBefore(element, next);
    }
    while (next) {
      const rest = next.nextSibling;
      next.remove();
      next = rest;
    }
    return isTextChanged;
  }

  const isAsDrawn = ({ element, shown }: Slot) => element.textContent === shown;

  /** The draft as the page holds it after the browser has changed it by itself. */
  function read(): DraftPart[] {
    return mergeAdjacentTextParts(
      pieces.flatMap((piece): DraftPart[] => {
        if (!isSlot(piece)) return [piece.part];
        if (!isAsDrawn(piece)) piece.text = withoutFiller(piece.element.textContent ?? '') + piece.lineEnd;
        return textParts(piece.text);
      }),
    );
  }

  function offsetIn(slot: Slot, node: Node, offset: number): number {
    const before = document.createRange();
    before.setStart(slot.element, 0);
    before.setEnd(node, offset);
    const text = before.toString();
    // The line feed that isn't shown stands behind every place.
    const end = slot.text.length - slot.lineEnd.length;
    return isAsDrawn(slot) ? Math.min(text.length, end) : withoutFiller(text).length;
  }

  /** The place in the draft of a place in the page. */
  function placeOf(node: Node, offset: number): number {
    // Around the texts and chips lies only their root; its own surroundings begin and end with it.
    const isOutside = node !== root && !root.contains(node);
    if (isOutside && offset === 0) return 0;
    let place = 0;
    for (const [index, piece] of pieces.entries()) {
      if (node === root && index === offset) return place;
      if (piece.element.contains(node)) return isSlot(piece) ? place + offsetIn(piece, node, offset) : place;
      place += lengthOf(piece);
    }
    return place;
  }

  /** The text node and offset at which the caret stands for a place. */
  function pointAt(place: number): { node: Node; offset: number } | null {
    let rest = place;
    for (const [index, piece] of pieces.entries()) {
      const length = lengthOf(piece);
      const isLast = !isSlot(pieces[index + 1]);
      if (isSlot(piece) && (rest < length || (rest === length && isLast))) {
        return { node: piece.element.firstChild ?? piece.element, offset: rest };
      }
      rest -= length;
    }
    const last = pieces.at(-1);
    return isSlot(last) ? { node: last.element.firstChild ?? last.element, offset: last.text.length } : null;
  }

  /** The text that is shown around a node. */
  const textAround = (node: Node) =>
    withoutFiller(pieces.filter(isSlot).find(({ element }) => element.contains(node))?.shown ?? '');

  const disconnect = () => cancelIdleCallback(waiting ?? 0);

  return { chips, draw, read, placeOf, pointAt, textAround, disconnect };
}

export type RichDraftView = ReturnType<typeof createRichDraftView>;
