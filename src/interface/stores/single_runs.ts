/**
 * One run at a time: whatever is asked meanwhile is served by one more, since the first may have come too early.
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
