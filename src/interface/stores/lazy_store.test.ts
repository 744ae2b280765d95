/*
 * Writes starts, stops and heard values into one list, so that their order is checked too.
 */
import { atom } from 'nanostores';
import { expect, it } from 'vitest';
import { createLazyStore } from './lazy_store';

it('works only while someone listens', () => {
  const happened: string[] = [];
  const store = createLazyStore(atom('old'), () => {
    happened.push('start');
    store.set('new');
    return () => happened.push('stop');
  });
  expect(store.get()).toBe('old');
  const removeFirst = store.listen((value) => happened.push(value));
  const removeSecond = store.subscribe((value) => happened.push(`second ${value}`));
  // One listener remains, so nothing stops yet.
  removeFirst();
  expect(happened).toEqual(['start', 'new', 'second new']);
  removeSecond();
  // Removing the same listener again must not stop the store a second time.
  removeSecond();
  store.subscribe(() => {})();
  expect(happened.slice(3)).toEqual(['stop', 'start', 'stop']);
});
