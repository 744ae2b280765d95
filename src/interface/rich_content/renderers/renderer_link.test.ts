/*
 * Plays the orders in which a page can load, say that it listens and be closed, and counts the
 * ports it is sent. Each step word names an act run in turn; afterwards a message goes through
 * each port and must come back answered.
 */
import { once } from 'node:events';
import { afterEach, expect, it, vi } from 'vitest';
import { createRendererLink } from './renderer_link';

afterEach(() => vi.useRealTimers());

/**
 * Longer than the link's wait of 50 ms after a load.
 */
const pause = () => vi.advanceTimersByTime(1000);

it.each<[string, number, string]>([
  ['says so while it loads', 1, 'ready ready load pause ready'],
  ['says so right after it has loaded', 1, 'load ready pause ready'],
  ['never says so', 1, 'load pause'],
  ['says so late, for its own reasons', 1, 'load pause use ready'],
  ['says so late, and could not hear before', 2, 'load pause ready ready'],
  ['loads itself anew at once', 1, 'load close load pause'],
  ['is closed before it listens', 0, 'load close pause'],
])('a page that %s gets %i ports', async (_page, count, steps) => {
  // Only the timeouts are faked; the message ports still deliver in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const ports: MessagePort[] = [];
  const link = createRendererLink({
    getFrameWindow: () => ({ postMessage: ({ port }: { port: MessagePort }) => ports.push(port) }),
    createInit: () => ({
      ...{ rendererId: '@a.b:c', pluginId: '@a.b', placement: 'window', locale: 'en-US', target: {} },
      theme: { mode: 'dark', tokens: {} },
    }),
    answer: async (data) => ({ id: 1, result: data }),
  });
  const ask = async (port: MessagePort) => {
    const answered = once(port, 'message');
    port.postMessage('?');
    return (await answered)[0];
  };
  const acts: Record<string, () => unknown> = {
    ...{ ready: link.noteReady, load: link.noteLoad, close: link.close, pause },
    // A message from the page proves that it has its port, so a later ready brings no second one.
    use: () => Promise.all(ports.map(ask)),
  };
  for (const step of steps.split(' ')) await acts[step]?.();
  // Whichever the page uses, it is answered.
  expect(await Promise.all(ports.map(ask))).toEqual(Array(count).fill({ id: 1, result: '?' }));
  link.close();
});
