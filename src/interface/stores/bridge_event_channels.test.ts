import { expect, it } from 'vitest';
import { createBridgeEventChannel } from './bridge_event_channels';

it('shares one subscription and replays the last event', () => {
  const sources: ((payload: string) => void)[] = [];
  let closed = 0;
  const channel = createBridgeEventChannel<string>('news', (receive) => {
    sources.push(receive);
    return () => {
      closed += 1;
    };
  });
  const seen: unknown[] = [];
  const removeBroken = channel.subscribe(() => {
    throw new Error('broken');
  });
  const remove = channel.subscribe((record) => seen.push(record && [record.seq, record.payload]));
  sources[0]?.('a');
  const removeHandler = channel.on((payload, { seq }) => seen.push([seq, `on ${payload}`]));
  sources[0]?.('b');
  expect(seen).toEqual([null, [1, 'a'], [2, 'b'], [2, 'on b']]);
  expect([sources.length, channel.subscriberCount(), closed]).toEqual([1, 3, 0]);

  for (const end of [removeBroken, remove, remove, removeHandler]) end();
  expect(closed).toBe(1);
  channel.subscribe((record) => seen.push(record?.payload));
  expect([sources.length, seen.at(-1)]).toEqual([2, 'b']);
});
