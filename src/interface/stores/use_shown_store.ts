import type { ReadableAtom } from 'nanostores';
import { use, useSyncExternalStore } from 'react';
import { PageShown } from '../design/page_shown';

const listenToNothing = () => () => {};

/** The value of a store to which only pages on show listen: nothing is read for the others. */
export function useShownStore<Value>(store: ReadableAtom<Value>): Value {
  return useSyncExternalStore(use(PageShown) ? store.listen : listenToNothing, store.get);
}
