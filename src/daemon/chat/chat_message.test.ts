/*
 * Checks where text and pictures end up when `replaceText` swaps a message's words and
 * `joinMessages` merges several messages.
 */
import { expect, it } from 'vitest';
import { joinMessages, replaceText } from './chat_message';

const picture = { type: 'image', attachmentId: 'a' };
const text = (words: string) => ({ type: 'text', text: words });

it('keeps the place of a picture in messages that are edited or sent together', () => {
  const contentParts = [text('Before'), picture, text('after')];
  // The new text takes the place of the first one, and later texts go.
  expect(replaceText(contentParts, 'Instead')).toEqual([text('Instead'), picture]);
  expect(replaceText([picture, text('below')], 'Instead')).toEqual([picture, text('Instead')]);
  expect(replaceText([picture], 'Words')).toEqual([picture, text('Words')]);
  const shown = { text: 'Before\n\nafter', attachmentIds: ['a'], contentParts };
  // The second message has no parts, so its text joins the last text part.
  expect(joinMessages([shown, { text: 'Next', attachmentIds: [] }])).toEqual({
    text: 'Before\n\nafter\n\nNext',
    attachmentIds: ['a'],
    contentParts: [text('Before'), picture, text('after\n\nNext')],
  });
});
