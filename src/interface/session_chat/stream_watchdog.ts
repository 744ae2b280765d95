const CHECK_INTERVAL_MS = 1000;
/** 45 seconds. Counted in checks, since no clock tells how long the computer slept or was set to another time. */
const LONGEST_SILENCE_CHECKS = 45;

interface WatchdogOwner {
  /** The turn waits for a tool or for the user's word: its stream is silent for a good reason. */
  isWaiting(requestId: string): boolean;
  onSilence(): void;
}

/** Notices that the stream of a request has fallen silent. */
export function createStreamWatchdog({ isWaiting, onSilence }: WatchdogOwner) {
  let watched: { requestId: string; silentChecks: number } | null = null;
  let timer: ReturnType<typeof setInterval> | undefined;

  function stop(): void {
    watched = null;
    clearInterval(timer);
    timer = undefined;
  }

  function check(): void {
    if (!watched) return;
    watched.silentChecks = isWaiting(watched.requestId) ? 0 : watched.silentChecks + 1;
    if (watched.silentChecks < LONGEST_SILENCE_CHECKS) return;
    stop();
    onSilence();
  }

  return {
    start(requestId: string): void {
      stop();
      watched = { requestId, silentChecks: 0 };
      timer = setInterval(check, CHECK_INTERVAL_MS);
    },
    noteEvent(requestId: string): void {
      if (watched?.requestId === requestId) watched.silentChecks = 0;
    },
    stop,
  };
}
