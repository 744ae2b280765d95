/*
 * Checks that `readAll`, which drains one buffer after each chunk, gives back the encoded values
 * in order however the bytes are split.
 */
import { expect, test } from 'vitest';
import { ConnectFrameBuffer, encodeEnvelope } from './connect_envelope';

const values = [{ text: 'Grüße, 世界 🎉' }, {}, { text: 'x'.repeat(100_000) }, { last: true }];
const bytes = Buffer.concat(values.map(encodeEnvelope));

function readAll(chunks: Buffer[]): unknown[] {
  const buffer = new ConnectFrameBuffer();
  const seen: unknown[] = [];
  for (const chunk of chunks) {
    buffer.append(chunk);
    for (let frame = buffer.next(); frame; frame = buffer.next()) seen.push(JSON.parse(frame.text));
  }
  return seen;
}

test('frames come out whole wherever the bytes are cut', () => {
  // The last frame takes 18 bytes, so the cut at 20 from the end still falls in the long text.
  const cuts = [...Array(100).keys(), bytes.length - 20, bytes.length - 3];
  for (const cut of cuts) expect(readAll([bytes.subarray(0, cut), bytes.subarray(cut)])).toEqual(values);
  expect(readAll([...bytes].map((byte) => Buffer.from([byte])))).toEqual(values);
});
