/*
 * Pins down how a draft, an ordered list of texts and attachments, is normalized, serialized,
 * edited and merged. The functions return new lists, so the cases can share one sample draft and
 * compare whole results by content. The expected lists also show the shape that edits keep: no
 * empty text, and no two texts side by side.
 */
import { describe, expect, it } from 'vitest';
import {
  applyPlainTextEdit,
  type DraftPart,
  insertDraftPartsAt,
  mergeDraftParts,
  normalizeComposerDraftParts,
  removeDraftPartAt,
  replaceDraftTextRange,
  serializeComposerDraft,
} from './draft_parts';

const text = (value: string): DraftPart => ({ type: 'text', text: value });
const image = (attachmentId = 'x'): DraftPart => ({
  type: 'image',
  attachmentId,
  name: 'a.png',
  mimeType: 'image/png',
});
/**
 * In plain text the picture takes no room: 'ab' covers 0 to 2 and 'cd' 2 to 4, so offset 2 lies on
 * both sides of it.
 */
const split = [text('ab'), image(), text('cd')];

it('keeps what is usable of a stored draft and joins its texts', () => {
  expect(normalizeComposerDraftParts('no list')).toEqual([]);
  // Texts are joined after unusable elements are gone, so 'a' and 'b' meet across the empty one.
  // Only blob: and data: previews pass, and a text of mere spaces stays.
  expect(
    normalizeComposerDraftParts([
      null,
      text('a'),
      text(''),
      text('b'),
      {
        type: 'image',
        attachmentId: ' x ',
        name: ' ',
        sizeBytes: -1,
        previewUrl: 'https://x/y.png',
        extra: 1,
      },
      {
        type: 'file',
        attachmentId: 'y',
        name: ' n ',
        mimeType: 'text/plain',
        sizeBytes: 3,
        previewUrl: 'blob:1',
      },
      { type: 'image', attachmentId: ' ' },
      { type: 'video', attachmentId: 'z' },
      text('  '),
    ]),
  ).toEqual([
    text('ab'),
    { type: 'image', attachmentId: 'x', name: 'attachment', mimeType: 'application/octet-stream' },
    {
      type: 'file',
      attachmentId: 'y',
      name: 'n',
      mimeType: 'text/plain',
      sizeBytes: 3,
      previewUrl: 'blob:1',
    },
    text('  '),
  ]);
});

it('sends texts and attachments in order, repeats included, without size and preview', () => {
  const shown = { ...image(), sizeBytes: 9, previewUrl: 'blob:1' };
  expect(serializeComposerDraft([text('see '), shown, text('this'), shown])).toEqual({
    text: 'see this',
    parts: [text('see '), image(), text('this'), image()],
    attachmentIds: ['x', 'x'],
  });
});

describe('changes', () => {
  // Offset 0 leaves an empty first half, which becomes no part at all. Index 9 is clamped to the
  // length, 1, and so appends.
  it.each<[string, DraftPart[], DraftPart[]]>([
    ['in a text', insertDraftPartsAt([text('abcd')], { partIndex: 0, textOffset: 2 }, [image()]), split],
    [
      'at the start of a text',
      insertDraftPartsAt([text('abcd')], { partIndex: 0, textOffset: 0 }, [image()]),
      [image(), text('abcd')],
    ],
    ['past the end', insertDraftPartsAt([text('ab')], { partIndex: 9 }, [image()]), [text('ab'), image()]],
    [
      'before an attachment, whatever the offset',
      insertDraftPartsAt([image()], { partIndex: 0, textOffset: 4 }, [text('a')]),
      [text('a'), image()],
    ],
  ])('inserts %s', (_, result, expected) => expect(result).toEqual(expected));

  it('joins the texts around a removed attachment, and removes nothing else', () => {
    expect(removeDraftPartAt(split, 1)).toEqual([text('abcd')]);
    expect(removeDraftPartAt(split, 5)).toEqual(split);
  });

  // For 1 to 3, 'ab' keeps 'a' and takes the replacement, the picture passes through, and 'cd' is
  // cut at 3 - 2 = 1. For 2 to 2, 'ab' ends before the range, so X waits for 'cd'.
  it.each<[string, number, number, string, DraftPart[]]>([
    ['fills an empty range behind the attachments', 2, 2, 'X', [text('ab'), image(), text('Xcd')]],
    ['keeps the attachments in a range', 1, 3, 'Y', [text('aY'), image(), text('d')]],
    ['takes the bounds in either order', 3, 1, '', [text('a'), image(), text('d')]],
    ['goes to the end past it', 9, 9, 'Z', [text('ab'), image(), text('cdZ')]],
  ])('%s', (_, start, end, replacement, expected) => {
    expect(replaceDraftTextRange(split, start, end, replacement)).toEqual(expected);
  });

  // From 'aaa' to 'aa', two characters match at either edge, but the tail is capped at 0, so just
  // the range 2 to 3 goes.
  it('brings a draft to a new text around its attachments', () => {
    expect(applyPlainTextEdit([text('see'), image()], 'see done')).toEqual([
      text('see'),
      image(),
      text(' done'),
    ]);
    // A repeated letter must not be counted from both ends.
    expect(applyPlainTextEdit([text('aa'), image(), text('a')], 'aa')).toEqual([text('aa'), image()]);
  });
});

// The space before the picture is added before the repeated mention is skipped, so it remains.
it.each<[string, DraftPart[], DraftPart[], DraftPart[]]>([
  [
    'leaves out a mention that is there',
    [text('see @a.png')],
    [image(), text('@a.png ')],
    [text('see @a.png '), image()],
  ],
  ['parts texts by a space', [text('hello')], [text('@x ')], [text('hello @x ')]],
  ['repeats attachments', [image()], [image()], [image(), image()]],
  ['begins with what is quoted', [], [image()], [image()]],
])('merging quotes %s', (_, base, added, expected) => {
  expect(mergeDraftParts(base, added)).toEqual(expected);
});
