/*
 * Runs the component against a scripted bridge and real canvases, from the empty state to drawn
 * frames. Events pushed on the bridge go through the shared frame cache to the viewport, and the
 * drawn pixels and the calls of `createImageBitmap` show which frames were painted. A last step
 * swaps the session for one that has no frames.
 */
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { scriptBridge } from '../../data/testing/scripted_bridge';
import '../../design/design.css';
import { activeLocale } from '../../texts/active_locale';
import BrowserFrameCanvas from './browser_frame_canvas';

/** Frames take their time on a busy machine. */
const eventually = (check: () => void) => vi.waitFor(check, 10_000);

const SIZE = { width: 40, height: 30 };

/** A picture of one colour, as base64. */
function pictureOf(colour: string): string {
  const canvas = Object.assign(document.createElement('canvas'), SIZE);
  const context = canvas.getContext('2d');
  if (context) context.fillStyle = colour;
  context?.fillRect(0, 0, SIZE.width, SIZE.height);
  // A data URL has its base64 after the comma.
  return canvas.toDataURL('image/png').split(',')[1] ?? '';
}

test('draws the latest picture of the first session that comes along', async () => {
  activeLocale.set('zh-CN');
  const bridge = scriptBridge();
  // The spy still calls through, so pictures are really decoded while the calls are counted.
  const decode = vi.spyOn(window, 'createImageBitmap');
  const send = (sessionId: string, frameSeq: number, colour: string) => {
    const event = {
      eventType: 'browser.frame',
      sessionId,
      frameSeq,
      mimeType: 'image/png',
      dataBase64: pictureOf(colour),
    };
    bridge.push('onChatStreamEvent', { requestId: `browser:${sessionId}`, sessionId, type: 'event', event });
  };
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(<BrowserFrameCanvas toolName="browser.open" />);
  await expect.element(page.getByTestId('browser-viewport-empty')).toHaveTextContent('浏览器未启动');
  const canvas = page.getByTestId('browser-viewport-canvas').element() as HTMLCanvasElement;
  const colourDrawn = () => [...(canvas.getContext('2d')?.getImageData(5, 5, 1, 1).data ?? [])].slice(0, 3);

  // 's1' is taken as the session, 's2' is dropped, and 7 replaces 5 before an animation frame can
  // run, so only blue is decoded.
  send('s1', 5, 'red');
  send('s2', 9, 'yellow');
  send('s1', 7, 'blue');
  await expect.element(page.getByTestId('browser-viewport-size')).toHaveTextContent('40×30');
  expect([colourDrawn(), decode.mock.calls.length]).toEqual([[0, 0, 255], 1]);
  // 6 is dropped because 7 was already accepted, which leaves one more decoding, for 8.
  send('s1', 6, 'red');
  send('s1', 8, 'lime');
  await eventually(() => expect(colourDrawn()).toEqual([0, 255, 0]));
  expect(decode).toHaveBeenCalledTimes(2);
  await expect.element(page.getByTestId('browser-viewport-session-id')).toHaveTextContent('s1');

  // The new id gives the inner component another key, so it starts afresh without a picture.
  root.render(<BrowserFrameCanvas sessionId="s3" hideWhenEmpty />);
  await expect.element(page.getByTestId('browser-viewport')).not.toBeVisible();
  root.unmount();
});
