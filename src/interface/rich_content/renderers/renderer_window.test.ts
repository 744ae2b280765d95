/*
 * Checks which hashes yield a target and in what order a window shows its sources. The second test
 * drives a window with a hand-made client, whose `push` and `answer` play the host's two ways of
 * handing over a payload, so the test decides the order itself.
 */
import { expect, it, vi } from 'vitest';
import type { PluginRendererPayload } from '../../../shared/api/window_records';
import { createRendererWindow, targetOfHash } from './renderer_window';

it.each([
  ['#plugin-renderer', null],
  ['#plugin-renderer?title=A&spaceId=s1', null],
  ['#plugin-renderer?uri=%20exec://1%20&title=A&mime=', { uri: 'exec://1', title: 'A' }],
])('finds the target of %s', (hash, target) => {
  expect(targetOfHash(hash)).toEqual(target);
});

it('shows what the address names, then what the host hands over, and reads the renderers for its space', async () => {
  let push: (payload: PluginRendererPayload) => void = () => {};
  let answer: (payload: PluginRendererPayload | null) => void = () => {};
  const loadRenderers = vi.fn(async () => {});
  const view = createRendererWindow({
    loadRenderers,
    onDaemonReconnected: () => () => {},
    getPayload: () => new Promise((resolve) => (answer = resolve)),
    onPayload(listener) {
      push = listener;
      return () => {};
    },
  });
  const titles: string[] = [];
  // The state also changes with the loading flag, so a title is recorded only when it differs from
  // the last.
  view.state.subscribe(({ title }) => titles.at(-1) !== title && titles.push(title));
  view.start('#plugin-renderer?path=a.md&title=A');
  push({ rendererId: 'r', target: { path: 'b.md', spaceId: 's1' } });
  answer({ title: 'C', target: { path: 'c.md', title: 'See' } });
  // The second empty title belongs to the pushed payload, which has none.
  await vi.waitFor(() => expect(titles).toEqual(['', 'A', '', 'C']));
  await vi.waitFor(() =>
    expect(view.state.get()).toEqual({
      target: { path: 'c.md', title: 'See' },
      title: 'C',
      isLoading: false,
    }),
  );
  expect(loadRenderers.mock.calls).toEqual([[undefined], ['s1'], [undefined]]);
});
