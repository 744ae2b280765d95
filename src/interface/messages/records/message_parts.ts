import { type MessagePart, makeMessagePart, type TextPart, type ThoughtPart } from './chat_message';
import { divideLongText } from './long_text';
import { isText, isThought, isToolPart } from './message_reading';

export const isTextLike = (part: MessagePart): part is TextPart | ThoughtPart =>
  isText(part) || isThought(part);

export const isOpen = ({ state }: MessagePart): boolean =>
  state === 'running' || state === 'streaming' || state === 'pending_approval';

/** The list with some of its records changed, or the very same list when none was. */
export function changeEach<Item>(items: readonly Item[], change: (item: Item) => Item): readonly Item[] {
  let changed: Item[] | undefined;
  items.forEach((item, index) => {
    const next = change(item);
    if (next === item) return;
    changed ??= [...items];
    changed[index] = next;
  });
  return changed ?? items;
}

/** Ends the text and reasoning that was still being written. */
export function finalizeStreamingParts(parts: readonly MessagePart[]): readonly MessagePart[] {
  return changeEach(parts, (part) =>
    part.state === 'streaming' && isTextLike(part) ? { ...part, state: 'done' } : part,
  );
}

/** Settles what is still open when a turn ends, well or badly. */
export function closeOpenParts(
  parts: readonly MessagePart[],
  mode: 'complete' | 'cancel_or_error',
): readonly MessagePart[] {
  return changeEach(parts, (part) => {
    if (!isOpen(part)) return part;
    if (isTextLike(part)) return { ...part, state: 'done' };
    if (isToolPart(part) && (part.isError || part.errorText)) return { ...part, state: 'error' };
    return { ...part, state: mode === 'complete' ? 'done' : 'canceled' };
  });
}

export interface ServingModel {
  servingProvider?: string | null;
  servingModelId?: string | null;
}

/**
 * Adds a piece of text to the part that is being written, or opens a new part: text that resumes after a tool
 * call of the same step stands below the call, under an id of its own. So does what goes beyond a long text.
 */
export function appendStreamingDelta(
  parts: readonly MessagePart[],
  type: 'text' | 'reasoning',
  baseId: string,
  delta: string,
  serving: ServingModel = {},
): readonly MessagePart[] {
  if (delta === '') return parts;
  const last = parts.at(-1);
  const isContinued =
    last?.type === type &&
    last.state === 'streaming' &&
    (last.id === baseId || last.id.startsWith(`${baseId}_seg_`));
  if (isContinued) {
    const { servingProvider = last.servingProvider, servingModelId = last.servingModelId } = serving;
    const text = last.text + delta;
    const grown = parts.with(-1, { ...last, text, servingProvider, servingModelId });
    return divideLastPart(grown, baseId);
  }
  const id = unusedPartId(parts, baseId, parts.length);
  return divideLastPart(
    [
      ...finalizeStreamingParts(parts),
      makeMessagePart({ id, type, state: 'streaming', text: delta, ...serving }),
    ],
    baseId,
  );
}

function divideLastPart(parts: readonly MessagePart[], baseId: string): readonly MessagePart[] {
  const last = parts.at(-1);
  const isContinuation = parts.at(-2)?.type === last?.type;
  if (!last || !isTextLike(last)) return parts;
  const [first = '', ...others] = divideLongText(last.text, isContinuation);
  if (others.length === 0) return parts;
  const divided: MessagePart[] = [...parts.slice(0, -1), { ...last, text: first, state: 'done' }];
  for (const text of others) {
    divided.push({ ...last, id: unusedPartId(divided, baseId, divided.length), text, state: 'done' });
  }
  return divided.with(-1, { ...last, ...divided.at(-1), state: last.state });
}

/** Parts also leave a message, so the number of parts alone could name one twice. */
function unusedPartId(parts: readonly MessagePart[], baseId: string, segment: number): string {
  const isUsed = (id: string) => parts.some((part) => part.id === id);
  if (!isUsed(baseId)) return baseId;
  let number = segment;
  while (isUsed(`${baseId}_seg_${number}`)) number += 1;
  return `${baseId}_seg_${number}`;
}
