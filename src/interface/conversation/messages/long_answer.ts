/*
 * Shortens a long answer: neighbouring text items are gathered into runs, and the middle of an
 * overlong run becomes one item that carries the hidden parts. Other items keep their place and
 * end a run.
 */
import type { TextPart } from '../../messages/records/chat_message';
import { LONG_TEXT } from '../../messages/records/long_text';
import type { MessageItem } from './message_items';

const PIECES_AT_END = 2;

export const countCharacters = (parts: readonly TextPart[]): number =>
  parts.reduce((sum, { text }) => sum + text.length, 0);

const textPartOf = (item?: MessageItem): TextPart | null =>
  item?.kind === 'single' && item.part.type === 'text' ? item.part : null;

/** Of an overlong text its beginning and its end are drawn; what lies between waits until somebody wants it. */
export function foldLongText(items: readonly MessageItem[]): readonly MessageItem[] {
  const folded: MessageItem[] = [];
  for (let start = 0, end = 0; start < items.length; start = end) {
    const run: TextPart[] = [];
    for (let part = textPartOf(items[end]); part; part = textPartOf(items[end])) {
      run.push(part);
      end += 1;
    }
    // Of five parts, 0, 3 and 4 stay and 1 and 2 are folded. A run of three or fewer has no middle
    // and stays whole, whatever its length.
    const between = countCharacters(run) > LONG_TEXT ? run.slice(1, -PIECES_AT_END) : [];
    if (between.length === 0) {
      // An item that isn't text leaves end at start; without this step the loop would never move
      // on.
      end = Math.max(end, start + 1);
      folded.push(...items.slice(start, end));
    } else {
      const key = `folded:${between[0]?.id}`;
      folded.push(...items.slice(start, start + 1), { kind: 'folded-text', key, parts: between });
      folded.push(...items.slice(end - PIECES_AT_END, end));
    }
  }
  return folded;
}
