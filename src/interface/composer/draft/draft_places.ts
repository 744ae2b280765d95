import {
  countSameCharacters,
  type Draft,
  type DraftCursor,
  type DraftPart,
  mergeAdjacentTextParts,
} from './draft_parts';

/**
 * A place in a draft is a number: how many characters and attachments stand before it. So one range of places can
 * hold both.
 */
export interface DraftChange {
  start: number;
  removed: DraftPart[];
  added: DraftPart[];
}

const partLength = (part: DraftPart) => (part.type === 'text' ? part.text.length : 1);

export const draftLength = (parts: Draft): number =>
  parts.reduce((length, part) => length + partLength(part), 0);

export function sliceDraft(parts: Draft, start: number, end: number): DraftPart[] {
  let partStart = 0;
  return parts.flatMap((part) => {
    const from = Math.max(0, start - partStart);
    const to = end - partStart;
    partStart += partLength(part);
    if (to <= from || from >= partLength(part)) return [];
    return part.type === 'text' ? { type: 'text', text: part.text.slice(from, to) } : part;
  });
}

export function replaceDraftRange(parts: Draft, start: number, end: number, added: Draft): DraftPart[] {
  return mergeAdjacentTextParts([
    ...sliceDraft(parts, 0, start),
    ...added,
    ...sliceDraft(parts, end, Number.POSITIVE_INFINITY),
  ]);
}

/** The place as screens know it; between a text and an attachment it is the end of the text. */
export function draftCursorAtOffset(parts: Draft, place: number): DraftCursor {
  let rest = place;
  for (const [partIndex, part] of parts.entries()) {
    if (part.type === 'text' && rest <= part.text.length) return { partIndex, textOffset: rest };
    if (rest === 0) return { partIndex };
    rest -= partLength(part);
  }
  return { partIndex: parts.length };
}

const isSamePart = (left: DraftPart | undefined, right: DraftPart | undefined): boolean => {
  if (left === right) return true;
  if (!left || !right || left.type !== right.type) return false;
  if (left.type === 'text' || right.type === 'text') {
    return left.type === 'text' && right.type === 'text' && left.text === right.text;
  }
  const fields = ['attachmentId', 'name', 'mimeType', 'sizeBytes', 'previewUrl'] as const;
  return fields.every((field) => left[field] === right[field]);
};

const isSameDraft = (left: Draft, right: Draft): boolean =>
  left === right ||
  (left.length === right.length && left.every((part, index) => isSamePart(part, right[index])));

/** How many places at the start, or at the end, are the same in both drafts. */
function countSamePlaces(left: Draft, right: Draft, edge: 'start' | 'end'): number {
  let count = 0;
  for (let index = 0; index < Math.min(left.length, right.length); index += 1) {
    const at = edge === 'start' ? index : -1 - index;
    const [leftPart, rightPart] = [left.at(at), right.at(at)];
    if (leftPart && isSamePart(leftPart, rightPart)) {
      count += partLength(leftPart);
      continue;
    }
    if (leftPart?.type !== 'text' || rightPart?.type !== 'text') return count;
    return count + countSameCharacters(leftPart.text, rightPart.text, edge);
  }
  return count;
}

/** The one range in which two drafts differ, as small as it can be; nothing for equal ones. */
export function changeBetween(before: Draft, after: Draft): DraftChange | null {
  if (isSameDraft(before, after)) return null;
  const [lengthBefore, lengthAfter] = [draftLength(before), draftLength(after)];
  const start = countSamePlaces(before, after, 'start');
  const sameEnd = countSamePlaces(before, after, 'end');
  const tail = Math.min(sameEnd, lengthBefore - start, lengthAfter - start);
  return {
    start,
    removed: sliceDraft(before, start, lengthBefore - tail),
    added: sliceDraft(after, start, lengthAfter - tail),
  };
}

export const applyChange = (parts: Draft, { start, removed, added }: DraftChange): DraftPart[] =>
  replaceDraftRange(parts, start, start + draftLength(removed), added);

export const invertChange = ({ start, removed, added }: DraftChange): DraftChange => ({
  start,
  removed: added,
  added: removed,
});

/** The position of a place after a change. What is put in at the very place pushes it along, unless it shall stay. */
export function movePlace(place: number, { start, removed, added }: DraftChange, stays = false): number {
  if (place < start || (stays && place === start)) return place;
  const end = start + draftLength(removed);
  return Math.max(place, end) - end + start + draftLength(added);
}
