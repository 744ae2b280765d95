/*
 * Checks the two readers of tool calls against tables of inputs, each row ending with the expected
 * answer.
 */
import { expect, it } from 'vitest';
import { isBrowserScreenshotResult, resolveResourceUri } from './tool_resources';

// A padded ' Screenshot' inside `param` counts, and so does JSON text whose status mentions one,
// but the same words as plain text are no record.
it.each([
  ['browser', { param: { op: ' Screenshot' } }, undefined, true],
  ['browser', { op: 'click' }, '{"Status":"Screenshot saved"}', true],
  ['browser', null, { uri: 'image://a.png' }, true],
  ['browser', { op: 'click' }, 'Screenshot saved', false],
  ['file', { op: 'screenshot' }, undefined, false],
])('tells whether a %s call took a picture: %j, %j', (category, input, output, isScreenshot) => {
  expect(isBrowserScreenshotResult(category, input, output)).toBe(isScreenshot);
});

it.each([
  [{ uri: ' ', Uri: 'anything' }, undefined, undefined, 'anything'],
  ['{"attachmentId":"a1","path":"b.png"}', undefined, undefined, 'attachment://a1'],
  [{ path: 'out/a#1.png' }, { uri: 'b' }, 'image', 'image://out/a%231.png'],
  [{ path: 'task://t1/artifacts/0/a.mp3' }, undefined, 'music', 'task://t1/artifacts/0/a.mp3'],
  ['done', { param: { path: 'sandbox://a.txt' } }, 'music', 'file://a.txt'],
  ['done', { path: 'a.txt' }, undefined, null],
])('finds the resource of %j, %j', (output, input, kind, address) => {
  expect(resolveResourceUri(output, input, kind)).toBe(address);
});
