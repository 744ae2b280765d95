/*
 * Checks how loosely shaped message content becomes typed parts, and how those parts become a
 * prompt and a list of attachment ids. The tables cover single parts and the joining of text; the
 * remaining cases cover the composer's forms and ids given beside the content.
 */
import { expect, it } from 'vitest';
import {
  chatContentTransport,
  normalizeChatContentParts,
  normalizeChatOutgoingContent,
  resolveAssistantChatTransport,
} from './chat_content';

const attachment = (type: 'image' | 'file', attachmentId: string) => ({
  type,
  attachmentId,
  name: null,
  mimeType: null,
});
/**
 * Exactly at the limit for an id: it passes as it is, and one more letter gets it dropped.
 */
const longestId = 'a'.repeat(80);

// In the last row the name has 205 characters, so 195 letters, the ellipsis and `.pdf` remain, 200
// in all.
it.each([
  ['  kept  ', [{ type: 'text', text: '  kept  ' }]],
  [[' ', 5, { type: 'text', text: '\n', attachmentId: 'a' }, null], []],
  [[{ type: ' IMAGE ', attachment_id: ` ${longestId} ` }], [attachment('image', longestId)]],
  [
    [{ attachmentId: 'a' }, { type: 'attachment', attachmentId: 'b' }],
    [attachment('image', 'a'), attachment('file', 'b')],
  ],
  [[{ type: 'audio', attachmentId: 'a' }, { attachmentId: `${longestId}a` }, { attachmentId: 'a.b' }], []],
  [
    { type: 'file', attachmentId: 'a', name: `${'n'.repeat(201)}.pdf`, mime_type: ' text/plain ' },
    [{ type: 'file', attachmentId: 'a', name: `${'n'.repeat(195)}….pdf`, mimeType: 'text/plain' }],
  ],
])('takes the valid parts of %j', (raw, parts) => {
  expect(normalizeChatContentParts(raw)).toEqual(parts);
});

it('reads what a composer hands over in each of its forms', () => {
  const parts = [attachment('file', 'a')];
  expect(normalizeChatOutgoingContent(' hi ')).toEqual({ parts: [], text: ' hi ' });
  expect(normalizeChatOutgoingContent(parts)).toEqual({ parts, text: '' });
  expect(
    normalizeChatOutgoingContent({ attachments: parts, attachmentIds: ['a', 'b', 'b', '!'], prompt: 'p' }),
  ).toEqual({ parts: [...parts, attachment('image', 'b')], text: 'p' });
});

// The second row shows that a leading attachment puts no blank line before the text, the third
// that a blank fallback is kept but doesn't count as content.
it.each([
  [
    ['a', 'b', { attachmentId: 'x' }, 'c'],
    '',
    { userPrompt: 'ab\n\nc', attachmentIds: ['x'], hasContent: true },
  ],
  [[{ attachmentId: 'x' }, 'a'], 'unused', { userPrompt: 'a', attachmentIds: ['x'], hasContent: true }],
  [[' '], ' ', { userPrompt: ' ', attachmentIds: [], hasContent: false }],
])('joins %j with the fallback %j', (content, fallback, transport) => {
  expect(chatContentTransport(normalizeChatContentParts(content), fallback)).toEqual(transport);
});

// `content` keeps its single part: `b` shows up among the ids only.
it('adds bare attachment ids to those of the parts, each once', () => {
  const content = [attachment('image', 'a')];
  expect(resolveAssistantChatTransport({ content, userPrompt: '', attachmentIds: ['a', 'b', 'b'] })).toEqual({
    content,
    userPrompt: '',
    attachmentIds: ['a', 'b'],
    hasContent: true,
  });
});
