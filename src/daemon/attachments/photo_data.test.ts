/*
 * Hides the same place in a JPEG, a PNG and a WebP file, then checks that clearPhotoData removes
 * it, keeps the turn and leaves the picture readable. The makers add the parts by hand, with the
 * lengths and checksums each format asks for.
 */
import { crc32 } from 'node:zlib';
import { decode, encode } from 'jpeg-js';
import { PNG } from 'pngjs';
import { expect, test } from 'vitest';
import { clearPhotoData } from './photo_data';

const PLACE = '48.13 N, 11.57 E';
/** A camera's data: turn 6, and a place. */
const CAMERA = `MM\0*\0\0\0\b\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0${PLACE}`;
const picture = { width: 16, height: 8, data: Buffer.alloc(512, 200) };

const join = (...parts: (Uint8Array | string)[]) =>
  Buffer.concat(parts.map((part) => (typeof part === 'string' ? Buffer.from(part, 'latin1') : part)));
const numberOf = (value: number) => Buffer.from([value >>> 24, value >>> 16, value >>> 8, value]);

/**
 * The length counts its own two bytes and is written in one, so a content may have 253 bytes at
 * most.
 */
function makeJpeg(): Buffer {
  const part = (code: number, content: string) =>
    join(Uint8Array.of(0xff, code, 0, content.length + 2), content);
  const { data } = encode(picture, 90);
  const parts = [part(0xe1, `Exif\0\0${CAMERA}`), part(0xe1, `http://ns.adobe.com/xap/1.0/\0${PLACE}`)];
  // Behind it a film, as some phones have it.
  return join(data.subarray(0, 2), ...parts, part(0xfe, PLACE), data.subarray(2), PLACE);
}

/**
 * The first 33 bytes are the signature, 8, and the header part, 25, which has to stay in front.
 */
function makePng(): Buffer {
  const part = (type: string, content: string) =>
    join(numberOf(content.length), type, content, numberOf(crc32(join(type, content))));
  const data = PNG.sync.write(Object.assign(new PNG(picture), picture));
  return join(
    data.subarray(0, 33),
    part('eXIf', CAMERA),
    part('tEXt', `Place\0${PLACE}`),
    data.subarray(33),
    PLACE,
  );
}

/**
 * Lengths stand with the low byte first here. The contents have 6, 42 and 16 bytes; an odd one
 * would need a byte of padding, which clearWebp steps over.
 */
function makeWebp(): Buffer {
  const part = (type: string, content: string) => join(type, numberOf(content.length).reverse(), content);
  const parts = join('WEBP', part('VP8 ', 'pixels'), part('EXIF', CAMERA), part('XMP ', PLACE));
  return join('RIFF', numberOf(parts.length).reverse(), parts);
}

test.each([
  ['JPEG', makeJpeg, (file: Buffer) => decode(file)],
  ['PNG', makePng, (file: Buffer) => PNG.sync.read(file)],
  ['WebP', makeWebp, (file: Buffer) => (file.includes('pixels') ? picture : null)],
])('a %s file says no more than its picture and the turn', (_, make, read) => {
  const file = make();
  // A file cut off at any byte must not make it throw. Each piece is a copy, because clearing
  // writes into the buffer it gets.
  for (const end of file.keys()) clearPhotoData(Buffer.from(file.subarray(0, end)));
  const cleared = clearPhotoData(file);
  expect(cleared.turn).toBe(6);
  expect(clearPhotoData(Buffer.from(cleared.picture)).turn).toBe(6);
  expect(cleared.picture.includes('48.13')).toBe(false);
  expect(read(cleared.picture)).toMatchObject({ width: 16, height: 8 });
});
