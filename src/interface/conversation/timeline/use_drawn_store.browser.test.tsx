/*
 * Checks in a real browser that `useDrawnStore` redraws far less often than its store changes
 * without losing the final value. The component records each render, so the length of `drawn`
 * counts the draws.
 */
import { atom } from 'nanostores';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { useDrawnStore } from './use_drawn_store';

it('draws a store that changes all the time once a frame, and its last value', async () => {
  const words = atom(0);
  const drawn: number[] = [];
  function Count() {
    drawn.push(useDrawnStore(words));
    return null;
  }
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(<Count />);
  await vi.waitFor(() => expect(drawn).toEqual([0]));
  await new Promise(requestAnimationFrame);
  for (let word = 1; word <= 100; word += 1) {
    words.set(word);
    await Promise.resolve(); // React draws what has changed before the next event comes.
  }
  await vi.waitFor(() => expect(drawn.at(-1)).toBe(100));
  // One draw for each change would make more than 100 entries.
  expect(drawn.length).toBeLessThan(10);
  root.unmount();
});
