/*
 * Passes pictures of one colour through a screen's `read` and `draw` and looks at the canvas and
 * the video after each stage. The stages build on each other: a still, a movement, its rest, then
 * no page.
 */
import { expect, it } from 'vitest';
import { createViewScreen } from './view_screen';

/**
 * The type chooses the way: a JPEG is taken for a movement and runs as a video, a PNG goes
 * straight to the canvas.
 */
async function paint(colour: string, type: string): Promise<Uint8Array<ArrayBuffer>> {
  const canvas = new OffscreenCanvas(40, 30);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('There is no canvas.');
  context.fillStyle = colour;
  context.fillRect(0, 0, canvas.width, canvas.height);
  return new Uint8Array(await (await canvas.convertToBlob({ type, quality: 1 })).arrayBuffer());
}

it('runs a movement as a video, rests on its last picture, and empties for another page', async () => {
  const canvas = document.createElement('canvas');
  const video = Object.assign(document.createElement('video'), { muted: true });
  document.body.append(canvas, video);
  const screen = createViewScreen({ canvas: { current: canvas }, video: { current: video } });
  const look = () => {
    // A new probe each time, as an emptied canvas drawn over an old colour would leave that colour
    // standing.
    const probe = new OffscreenCanvas(1, 1).getContext('2d');
    probe?.drawImage(canvas, 0, 0);
    return [video.style.visibility, video.paused, probe?.getImageData(0, 0, 1, 1).data.join()];
  };
  await screen.draw(await screen.read(await paint('rgb(200, 0, 0)', 'image/png')));
  expect(look()).toEqual(['hidden', true, '200,0,0,255']);
  for (const colour of ['rgb(0, 0, 200)', 'rgb(100, 100, 100)'])
    await screen.draw(await screen.read(await paint(colour, 'image/jpeg')));
  expect(look().slice(0, 2)).toEqual(['visible', false]);
  // The last picture reaches the canvas only after a second without another one, hence the
  // polling.
  await expect.poll(look, { timeout: 5000 }).toEqual(['hidden', true, '100,100,100,255']);
  await screen.draw(null);
  expect([...look(), video.srcObject]).toEqual(['hidden', true, '0,0,0,0', null]);
  screen.end();
});
