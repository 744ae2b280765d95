import type { ReadableAtom } from 'nanostores';
import { useCallback, useSyncExternalStore } from 'react';

/**
 * The value of a store that may change far more often than the screen is painted, such as the messages of a
 * conversation whose answer streams. The first change is drawn at once, those that follow it once a frame.
 */
export function useDrawnStore<Value>(store: ReadableAtom<Value>): Value {
  const subscribe = useCallback(
    (draw: () => void) => {
      let frame: number | undefined;
      let isBehind = false;
      const stop = store.listen(() => {
        if (frame === undefined) drawNow();
        else isBehind = true;
      });
      function drawNow(): void {
        isBehind = false;
        frame = requestAnimationFrame(() => {
          frame = undefined;
          if (isBehind) drawNow();
        });
        draw();
      }
      return () => {
        stop();
        if (frame !== undefined) cancelAnimationFrame(frame);
      };
    },
    [store],
  );
  return useSyncExternalStore(subscribe, () => store.get());
}
