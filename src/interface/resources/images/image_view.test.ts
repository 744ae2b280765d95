/*
 * Checks the arithmetic of the image view without a page: the room an image gets, and how zooming,
 * turning, dragging and swiping change a view.
 */
import { expect, it } from 'vitest';
import { dragTo, swipeStep, turn, viewportSize, WHOLE_IMAGE, zoomByWheel, zoomTo } from './image_view';

it.each([
  [
    { width: 1000, height: 800 },
    { width: 100, height: 50 },
    { width: 920, height: 640 },
  ],
  [{ width: 1000, height: 800 }, undefined, { width: 920, height: 680 }],
  [
    { width: 300, height: 300 },
    { width: 900, height: 900 },
    { width: 480, height: 420 },
  ],
  [
    { width: 2000, height: 1200 },
    { width: 500, height: 2000 },
    { width: 720, height: 1048 },
  ],
])('gives an image in a window of %j its room: %j', (page, image, room) => {
  // With a header of 40, the first window allows 920 by 680. Its image grows 9.2 times to 920 by
  // 460, and the height is then raised to 640.
  expect(viewportSize(page, 40, image)).toEqual(room);
});

it('zooms, turns, drags and turns the page', () => {
  const drag = { start: { x: 200, y: 100 }, from: { x: 5, y: 0 }, isOnImage: true };
  const left = { x: 100, y: 110 };
  expect([swipeStep(WHOLE_IMAGE, drag, left), swipeStep(WHOLE_IMAGE, drag, { x: 300, y: 90 })]).toEqual([
    1, -1,
  ]);
  // It goes 100 sideways but 200 down, so it is no swipe.
  expect(swipeStep(WHOLE_IMAGE, drag, { x: 100, y: 300 })).toBe(0);
  expect(dragTo(WHOLE_IMAGE, drag, left)).toBe(WHOLE_IMAGE);

  const near = zoomTo(WHOLE_IMAGE, 9);
  // The pan is 5 + 100 - 200 = -95 across and 0 + 110 - 100 = 10 down.
  expect(dragTo(near, drag, left)).toEqual({ zoom: 4, pan: { x: -95, y: 10 }, rotation: 0 });
  expect(swipeStep(near, drag, left)).toBe(0);
  expect(zoomTo(dragTo(near, drag, left), 0)).toEqual(WHOLE_IMAGE);
  expect(turn({ ...near, rotation: 270 }).rotation).toBe(0);
  // From zoom 2, a delta of -500 counts as one notch, like -100, and -10 as a tenth of one.
  expect([-100, -500, -10, 100].map((delta) => zoomByWheel(zoomTo(near, 2), delta).zoom)).toEqual([
    2.25, 2.25, 2.025, 1.75,
  ]);
});
