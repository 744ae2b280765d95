/*
 * Checks that a text in a regional encoding survives reading and writing, that line ends are kept,
 * and that bytes which don't fit the region are turned down. `encodeText` and `decodeText` are run
 * against each other, with the first bytes given as an independent check.
 */
import { expect, test } from 'vitest';
import { decodeText } from '../../shared/text_decoding';
import { encodeText, keepLineEnds } from './text_encoding';

test.each([
  ['de-DE', 'windows-1252', 'Größe;5 €;„ja“', [0x47, 0x72, 0xf6, 0xdf, 0x65]],
  ['zh-CN', 'gb18030', '你好，“世界”;5', [0xc4, 0xe3, 0xba, 0xc3]],
  ['zh-TW', 'big5', '你好', [0xa7, 0x41, 0xa6, 0x6e]],
  ['ja-JP', 'shift_jis', 'ｱ日本', [0xb1, 0x93, 0xfa]],
  ['ru-RU', 'windows-1251', 'Привет', [0xcf, 0xf0]],
  ['en-US', 'utf-16le', '\ufeff你 é', [0xff, 0xfe]],
])('a text from %s is read, and written as it was', (tag, encoding, text, start) => {
  const bytes = encodeText(text, encoding);
  expect([...(bytes ?? [])].slice(0, start.length)).toEqual(start);
  expect(decodeText(bytes ?? new Uint8Array(), tag)).toEqual({ text, encoding });
  // Each of the regional tables lacks some sign of this text. In gb18030 the emoji takes four
  // bytes, and the table holds signs of one or two; UTF-16 can write them all.
  expect(encodeText('Größe 你 😀', encoding)).toEqual(encoding === 'utf-16le' ? expect.anything() : null);
});

// In the first row only `b` became `c`, so both breaks end up as `\r\n`. In the second nothing but
// the line ends differs, so the change is taken as meant and stays.
test.each([
  ['another text', 'a\r\nb\r\n', 'a\nc\r\n', 'a\r\nc\r\n'],
  ['nothing but other line ends', 'a\r\nb\r\n', 'a\nb\n', 'a\nb\n'],
  ['another text where only some lines have them', 'a\r\nb\n', 'a\nc\n', 'a\nc\n'],
  ['a second line', 'a', 'a\nb', 'a\nb'],
])('a text with the line ends of Windows keeps them when it gets %s', (_what, before, text, written) => {
  expect(keepLineEnds(text, { text: before, encoding: 'utf-8' })).toBe(written);
});

// The Chinese row has the same bytes that stand for `你好` above. Windows-1252 has a letter or sign
// for each of them, so decoding without an error isn't enough to accept a text.
test.each([
  ['a picture', 'de-DE', [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 0x07, 0xff]],
  ['Chinese on a German system', 'de-DE', [0xc4, 0xe3, 0xba, 0xc3]],
  ['German on a Chinese system', 'zh-CN', [0x47, 0x72, 0xf6, 0x0a]],
  ['a text in Unicode that was cut off', 'de-DE', [...Buffer.from('für fünf Bücher über Köln'), 0xc3]],
  ['a Chinese one with a damage', 'zh-CN', [...Buffer.from('你好，世界'), 0xe5, 0xa5]],
])('nobody takes %s for a text of the region', (_what, tag, bytes) => {
  expect(decodeText(Uint8Array.from(bytes), tag)).toBeNull();
});
