/**
 * Runs something one at a time. Calls during a run share one more run, since the first may have begun too early.
 * Each call resolves once a run has ended that began after it.
 */
export function createSingleRuns(run: () => Promise<unknown>) {
  let running: Promise<void> | null = null;
  let isWanted = false;

  async function runWhileWanted(): Promise<void> {
    try {
      while (isWanted) {
        isWanted = false;
        await run();
      }
    } finally {
      running = null;
    }
  }

  return {
    running: (): Promise<void> | null => running,
    start(): Promise<void> {
      isWanted = true;
      running ??= runWhileWanted();
      return running;
    },
  };
}
