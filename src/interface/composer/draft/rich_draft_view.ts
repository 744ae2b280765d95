import { atom } from 'nanostores';
import {
  type Draft,
  type DraftAttachmentPart,
  type DraftPart,
  mergeAdjacentTextParts,
  textParts,
} from './draft_parts';

/** The caret can only rest in a text, so an empty one holds this character, which is no part of the draft. */
const FILLER = '\u200b';

/** The element that an attachment is drawn into. */
interface ChipPlace {
  key: string;
  part: DraftAttachmentPart;
  partIndex: number;
  element: HTMLElement;
}

interface Slot {
  element: HTMLElement;
  /** As it stands in the draft. */
  text: string;
}

/** A line feed at the end shows only when something follows it. */
const shownText = (text: string) => (text === '' || text.endsWith('\n') ? text + FILLER : text);

export const withoutFiller = (text: string) => text.replaceAll(FILLER, '');

const makeElement = (dataset: Record<string, string>) => {
  const element = document.createElement('span');
  Object.assign(element.dataset, dataset);
  return element;
};

/**
 * Draws a draft into an editable element: texts and attachments in turn, beginning and ending with a text. Only
 * what differs is touched, so the caret and a composition stay where they are.
 */
export function createRichDraftView(root: HTMLElement) {
  const chips = atom<readonly ChipPlace[]>([]);
  let slots: Slot[] = [];

  /** The texts and chips in the order of the page. */
  const pieces = (): (Slot | ChipPlace)[] =>
    slots.flatMap((slot, index) => [slot, ...chips.get().slice(index, index + 1)]);
  const lengthOf = (piece: Slot | ChipPlace) => ('text' in piece ? piece.text.length : 1);

  /** Answers whether a text had to be changed, which moves a caret in it. */
  function draw(parts: Draft): boolean {
    let isTextChanged = false;
    const oldChips = new Map(chips.get().map((chip) => [chip.key, chip]));
    const oldSlots = new Map(slots.map((slot, index) => [chips.get()[index - 1]?.key ?? '', slot]));
    const newChips: ChipPlace[] = [];
    const newSlots: Slot[] = [];
    const counts = new Map<string, number>();

    const addSlot = (text: string, partIndex: number | null) => {
      const before = newChips.at(-1);
      const slot = oldSlots.get(before?.key ?? '') ?? { element: makeElement({ textSlot: '' }), text: '' };
      const { element } = slot;
      element.dataset.beforeAttachment = before?.part.attachmentId ?? '';
      if (partIndex === null) delete element.dataset.partIndex;
      else element.dataset.partIndex = String(partIndex);
      if (element.childNodes.length !== 1 || element.textContent !== shownText(text)) {
        element.textContent = shownText(text);
        isTextChanged = true;
      }
      newSlots.push({ element, text });
    };

    if (parts[0]?.type !== 'text') addSlot('', null);
    for (const [partIndex, part] of parts.entries()) {
      if (part.type === 'text') {
        addSlot(part.text, partIndex);
        continue;
      }
      const count = (counts.get(part.attachmentId) ?? 0) + 1;
      counts.set(part.attachmentId, count);
      const key = `${part.attachmentId}#${count}`;
      const old = oldChips.get(key);
      if (old?.part === part && old.partIndex === partIndex) newChips.push(old);
      else {
        const element = old?.element ?? makeElement({ draftChip: '' });
        element.contentEditable = 'false';
        newChips.push({ key, part, partIndex, element });
      }
      if (parts[partIndex + 1]?.type !== 'text') addSlot('', null);
    }

    slots = newSlots;
    const drawn = chips.get();
    if (newChips.length !== drawn.length || newChips.some((chip, index) => chip !== drawn[index])) {
      chips.set(newChips);
    }
    let next = root.firstChild;
    for (const { element } of pieces()) {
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

  const isAsDrawn = ({ element, text }: Slot) => element.textContent === shownText(text);

  /** What the page holds after the browser has changed it by itself. */
  function read(): DraftPart[] {
    return mergeAdjacentTextParts(
      pieces().flatMap((piece): DraftPart[] => {
        if (!('text' in piece)) return [piece.part];
        return textParts(isAsDrawn(piece) ? piece.text : withoutFiller(piece.element.textContent ?? ''));
      }),
    );
  }

  function offsetIn(slot: Slot, node: Node, offset: number): number {
    const before = document.createRange();
    before.setStart(slot.element, 0);
    before.setEnd(node, offset);
    const text = before.toString();
    return isAsDrawn(slot) ? Math.min(text.length, slot.text.length) : withoutFiller(text).length;
  }

  /** The place in the draft of a place in the page. */
  function placeOf(node: Node, offset: number): number {
    // Around the texts and chips lies only their root; its own surroundings begin and end with it.
    const isOutside = node !== root && !root.contains(node);
    if (isOutside && offset === 0) return 0;
    let place = 0;
    for (const [index, piece] of pieces().entries()) {
      if (node === root && index === offset) return place;
      if (piece.element.contains(node))
        return 'text' in piece ? place + offsetIn(piece, node, offset) : place;
      place += lengthOf(piece);
    }
    return place;
  }

  /** The text node and offset at which the caret stands for a place. */
  function pointAt(place: number): { node: Node; offset: number } | null {
    let rest = place;
    for (const piece of pieces()) {
      if ('text' in piece && rest <= piece.text.length) {
        return { node: piece.element.firstChild ?? piece.element, offset: rest };
      }
      rest -= lengthOf(piece);
    }
    const last = slots.at(-1);
    return last ? { node: last.element.firstChild ?? last.element, offset: last.text.length } : null;
  }

  /** The text in which a node stands, as it is in the draft. */
  const textAround = (node: Node) => slots.find(({ element }) => element.contains(node))?.text ?? null;

  return { chips, draw, read, placeOf, pointAt, textAround };
}

export type RichDraftView = ReturnType<typeof createRichDraftView>;
