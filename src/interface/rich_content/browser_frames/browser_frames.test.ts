/*
 * Checks how frame events are read and which frames the cache keeps. The cache gets a fake
 * `listen` that hands its receiver to the test, so envelopes can be sent by hand.
 */
import { expect, it } from 'vitest';
import { parseBrowserFrameEvent } from './browser_frame';
import { createBrowserFrameCache } from './browser_frame_cache';

const plain = {
  sessionId: 's1',
  frameSeq: 7,
  width: 800,
  height: 600,
  dataBase64: 'AA==',
  format: 'png',
  source: 'browser.frame',
  capturedAtUnixMs: 5,
};

// A payload that is no record gives null although the event itself has a picture, and `eventType`
// outranks `event`.
it.each([
  [{ type: 'event', event: { ...plain, eventType: 'browser.frame' } }, plain],
  [
    {
      event: 'browser.frame',
      payloadJson: JSON.stringify({
        dataBase64: 'AA==',
        frameId: 2,
        mimeType: 'image/png',
        capturedAtUnixMs: 5,
      }),
    },
    { ...plain, sessionId: '', frameSeq: 2, width: 0, height: 0 },
  ],
  [
    { type: 'browser.frame', data: { ...plain, format: undefined, deviceWidth: 1 } },
    { ...plain, format: 'jpeg' },
  ],
  [{ type: 'browser.frame', payloadJson: '[]', ...{ dataBase64: 'AA==' } }, null],
  [{ type: 'browser.frame', dataBase64: '' }, null],
  [{ eventType: 'text_delta', event: 'browser.frame', dataBase64: 'AA==' }, null],
  ['browser.frame', null],
])('reads the frame in %j', (event, frame) => {
  expect(parseBrowserFrameEvent(event)).toEqual(frame);
});

it('keeps the frames that are on show, and of others the last few', () => {
  let receive: (envelope: unknown) => void = () => {};
  const cache = createBrowserFrameCache((listener) => {
    receive = listener;
    return () => {};
  });
  cache.start();
  const kept = () => ['a', 'b', 'c', 'd'].filter((id) => cache.latest(id)).join('');
  const send = (ids: string) => {
    for (const sessionId of ids) receive({ ...plain, type: 'browser.frame', sessionId });
  };
  // With nobody watching, the third session pushes out 'a', the oldest, and without an id `latest`
  // finds nothing on show.
  send('abc');
  expect([kept(), cache.latest()]).toEqual(['bc', null]);
  // 'b' is watched twice, since ids are trimmed. The two watched sessions use up the allowance of
  // two, so 'c' and 'a' go as soon as they come.
  const stops = [cache.view('b'), cache.view(' b '), cache.view('d')];
  send('dcba');
  expect([kept(), cache.latest()?.sessionId]).toEqual(['bd', 'b']);
  stops[0]?.();
  expect(kept()).toBe('bd');
  // Only when its last viewer leaves is the frame of 'b' dropped.
  stops[1]?.();
  expect(kept()).toBe('d');
});
