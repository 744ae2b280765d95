import { onStop, type PreinitializedWritableAtom } from 'nanostores';

/**
 * Makes a store work only while someone listens: the first listener starts it, and when the last one leaves,
 * it is stopped. Reading its value alone starts nothing.
 */
export function createLazyStore<Value>(
  store: PreinitializedWritableAtom<Value>,
  start: () => (() => void) | void,
): PreinitializedWritableAtom<Value> {
  const { listen } = store;
  let stop: (() => void) | void;
  store.get = () => store.value;
  store.listen = (listener) => {
    const remove = listen(listener);
    // After the listener is in place, so that it also hears what the start itself changes.
    if (store.lc === 1) stop = start();
    return remove;
  };
  onStop(store, () => {
    stop?.();
    stop = undefined;
  });
  return store;
}
