/*
 * Checks how resources are named and classified, and what a preview makes of their bytes.
 * Addresses go through `describeResource` and `mediaKindOf`, in-memory blobs through
 * `readPreview`, with no cache or window involved.
 */
import { expect, test } from 'vitest';
import { describeResource, mediaKindOf } from './resource_details';
import { readPreview } from './resource_preview';

// A caption that is itself an address gives way to the file name, and an encoded one is decoded.
// An attachment called without a dot downloads as its id with `.bin`.
test.each([
  ['file://img/a.png', undefined, 'a.png', 'a.png', 'image'],
  ['file://docs/a%20b.md', '%E8%AE%A1%E5%88%92', '计划', 'a b.md', 'file'],
  ['audio://x.bin', 'file://x', 'x.bin', 'x.bin', 'audio'],
  ['attachment://a1', '照片.jpg', '照片.jpg', '照片.jpg', 'image'],
  ['attachment://a1', '照片', '照片', 'a1.bin', 'file'],
  ['task://t/artifacts/0/cut.mp4', '', 'cut.mp4', 'cut.mp4', 'video'],
])('%s called %j shows as %s', (href, caption, displayName, downloadName, kind) => {
  // With an empty scope and no loaded resource, the kind has to come from scheme, caption or path.
  const details = describeResource({ href, caption }, {});
  expect(details).toMatchObject({ displayName, downloadName });
  expect(details && mediaKindOf(details)).toBe(kind);
});

const MEBIBYTE = 1024 * 1024;
/**
 * 2000 bytes of the letter A with a single zero at the given index.
 */
const withZeroAt = (position: number) => new Uint8Array(2000).fill(65).fill(0, position, position + 1);

// A string as the expectation is the title of a refusal, an object is the whole preview. The bytes
// of `a.csv` are no valid UTF-8, so they show that other encodings are read too.
test.each([
  ['a.pdf', '', new Uint8Array(10 * MEBIBYTE), { mime: 'application/pdf' }],
  ['a.pdf', '', new Uint8Array(10 * MEBIBYTE + 1), 'chat.filePreviewTooLarge'],
  ['a.HTML', '', 'x', { mime: 'text/html' }],
  ['a.bin', 'video/webm', 'x', { mime: 'video/webm' }],
  ['a.log', '', 'x'.repeat(MEBIBYTE / 2 + 1), 'chat.filePreviewTooLarge'],
  ['a.zip', '', withZeroAt(1023), 'chat.filePreviewBinary'],
  ['a.docx', '', withZeroAt(0), 'chat.filePreviewOfficeFallback'],
  ['a.md', '', '中文', { mime: 'text/markdown', content: '中文' }],
  ['a.csv', '', Uint8Array.from([0x47, 0x72, 0xf6, 0xdf, 0x65]), { mime: 'text/plain', content: 'Größe' }],
])('previews %s (%s)', async (path, mime, bytes, expected) => {
  const preview = await readPreview({ path, mime, blob: new Blob([bytes]) });
  expect('reason' in preview ? preview.title : preview).toEqual(expected);
});

test('reads a text with a zero byte behind its first kilobyte', async () => {
  const preview = await readPreview({ path: 'a.txt', mime: '', blob: new Blob([withZeroAt(1024)]) });
  expect(preview).toMatchObject({ mime: 'text/plain' });
});
