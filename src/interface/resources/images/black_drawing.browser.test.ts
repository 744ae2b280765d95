/*
 * Runs isBlackDrawing on small drawings in a real browser. Each row holds the expected answer, a
 * description and SVG content, which is wrapped into a drawing of 64 by 64, loaded as an image and
 * judged.
 */
import { expect, it } from 'vitest';
import { isBlackDrawing } from './black_drawing';

/**
 * The filter's region is twice as wide and high as the shape, so that the blurred shadow is not
 * cut off at the default margin.
 */
const SOFT =
  '<filter id="s" x="-50%" y="-50%" width="200%" height="200%"><feDropShadow dy="1" stdDeviation="3" flood-opacity=".5"/></filter>';

it.each([
  [true, 'lines', '<path d="M2 5h60v50" fill="none" stroke="black"/>'],
  [
    true,
    'white boxes with black lines between them',
    '<g stroke="black" fill="white"><path d="M2 2h20v20h-20z"/><path d="M40 40h20v20h-20z"/></g><path d="M22 12L40 50" stroke="black"/>',
  ],
  [true, 'a part of a web page', '<foreignObject width="64" height="64"/>'],
  [
    false,
    'a white face with black eyes',
    '<circle cx="32" cy="32" r="30" fill="white"/><circle cx="32" cy="32" r="9"/>',
  ],
  [false, 'a night that fills all of it', '<path d="M0 0h64v64H0z"/>'],
  [
    false,
    'a light window with its soft shadow',
    `${SOFT}<path d="M12 10h40v36H12z" fill="white" filter="url(#s)"/>`,
  ],
  [
    true,
    'light boxes with soft shadows, and a line between them',
    `${SOFT}<g fill="white" filter="url(#s)"><path d="M6 20h16v20H6z"/><path d="M42 20h16v20H42z"/></g><path d="M22 30h20" stroke="black"/>`,
  ],
  [true, 'a soft black brush', `${SOFT}<path d="M12 10l40 40" stroke="black" filter="url(#s)"/>`],
])('finds that it is %s that a drawing is lost on a dark page: %s', async (expected, _, content) => {
  const image = new Image();
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64">${content}</svg>`;
  image.src = URL.createObjectURL(new Blob([drawing], { type: 'image/svg+xml' }));
  // An image that is not decoded yet would draw nothing, and a canvas without marks counts as not
  // black.
  await image.decode();
  expect(isBlackDrawing(image)).toBe(expected);
});
