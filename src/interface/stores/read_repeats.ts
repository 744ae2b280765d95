import { onStart, onStop, type ReadableAtom } from 'nanostores';

const FIRST_PAUSE_MS = 2000;
const LONGEST_PAUSE_MS = 30_000;

/**
 * Has a failed read done again after 2, 4, 8 … 30 seconds until one succeeds, as long as somebody listens to the store
 * that shows its answer.
 */
export function createReadRepeats(shown: ReadableAtom, read: () => unknown) {
  let failures = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const pause = () => clearTimeout(timer);
  const readAfter = (pauseMs: number) => {
    pause();
    timer = setTimeout(read, pauseMs);
  };

  onStop(shown, pause);
  onStart(shown, () => {
    if (failures > 0) readAfter(FIRST_PAUSE_MS);
  });

  return {
    /** Answers whether the read before had not failed: the user is told of a failure once. */
    noteFailure(): boolean {
      failures += 1;
      if (shown.lc > 0) readAfter(Math.min(FIRST_PAUSE_MS * 2 ** (failures - 1), LONGEST_PAUSE_MS));
      return failures === 1;
    },

    /** The read has succeeded, or its answer isn't wanted any more. Answers whether it had failed before. */
    end(): boolean {
      const hadFailed = failures > 0;
      pause();
      failures = 0;
      return hadFailed;
    },
  };
}
