/*
 * Builds pictures in memory, has them turned or scaled, and reads single pixels of the decoded
 * JPEG to see where each part went. As JPEG alters shades a little, they are rounded before being
 * compared.
 */
import { decode, encode } from 'jpeg-js';
import { PNG } from 'pngjs';
import { expect, test } from 'vitest';
import { scalePicture, turnPicture } from './scale_picture';

/** The shade at a place, which is given in parts of the picture's sides. */
function shadeAt(jpeg: Uint8Array | null, x: number, y: number): number {
  const { width, height, data } = decode(jpeg ?? []);
  // Four bytes a pixel, the first of which is read; x and y must stay below 1.
  return data[(Math.floor(y * height) * width + Math.floor(x * width)) * 4] ?? -1;
}

test.each([
  [1, 'abcd'],
  [2, 'badc'],
  [3, 'dcba'],
  [4, 'cdab'],
  [5, 'acbd'],
  [6, 'cadb'],
  [7, 'dbca'],
  [8, 'bdac'],
])('a photo of turn %i has its corners a, b, c and d in the order %s', async (turn, order) => {
  const [width, height] = [64, 32];
  const data = Buffer.alloc(width * height * 4);
  for (let at = 0; at < width * height; at += 1) {
    const corner = (at % width < width / 2 ? 0 : 1) + (at < data.length / 8 ? 0 : 2);
    data.fill(corner * 80, at * 4, at * 4 + 4);
  }
  const exif = `Exif\0\0MM\0*\0\0\0\b\0\x01\x01\x12\0\x03\0\0\0\x01\0${String.fromCharCode(turn)}\0\0\0\0\0\0`;
  const photo = { width, height, data, exifBuffer: Buffer.from(exif, 'latin1') };
  const upright = await turnPicture(encode(photo, 90).data);
  // Turn 6 makes the first row the last column, so a lands at the top right: cadb.
  const shades = [0.25, 0.75].flatMap((y) => [0.25, 0.75].map((x) => shadeAt(upright, x, y)));
  expect(shades.map((shade) => 'abcd'[Math.round(shade / 80)]).join('')).toBe(order);
});

test('the pieces of a long screenshot stand side by side, each with the end of the one before it', async () => {
  const screenshot = new PNG({ width: 400, height: 3200 });
  // The rows tell which they are, by their shade.
  for (const at of screenshot.data.keys())
    screenshot.data[at] = at % 4 === 3 ? 255 : Math.floor(at / 1600) % 250;
  const made = await scalePicture(PNG.sync.write(screenshot));
  const { width, height } = decode(made ?? []);
  // One piece would have to shrink 1.6 times; two fit unshrunk, 400 + 8 + 400 wide and (3200 + 400
  // / 6) / 2 high, rounded up.
  expect({ width, height }).toEqual({ width: 808, height: 1634 });
  // These are rows 1633, 1568 and 3177, with shades 133, 68 and 177. The second piece ends two
  // rows above the bottom, where only grey is left, hence 0.985.
  const shades = [shadeAt(made, 0.2, 0.9999), shadeAt(made, 0.8, 0), shadeAt(made, 0.8, 0.985)];
  expect(shades.map((shade) => Math.round(shade / 10) * 10)).toEqual([130, 70, 180]);
});
