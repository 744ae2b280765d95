const ASSISTANT_STREAM_IDLE_MS = 45_000;
const CHECK_INTERVAL_MS = 1000;

interface WatchedStream {
  requestId: string;
  lastEventAtUnixMs: number;
}

function isStreamWatchdogExpired(
  stream: WatchedStream | null,
  now: number,
  limit = ASSISTANT_STREAM_IDLE_MS,
): boolean {
  return stream !== null && stream.requestId !== '' && limit > 0 && now - stream.lastEventAtUnixMs >= limit;
}

interface WatchdogOwner {
  /** The turn waits for a tool or for the user's word: its stream is silent for a good reason. */
  isWaiting(requestId: string): boolean;
  onSilence(): void;
}

/** Notices that the stream of a request has fallen silent. */
export function createStreamWatchdog({ isWaiting, onSilence }: WatchdogOwner) {
  let watched: WatchedStream | null = null;
  let timer: ReturnType<typeof setInterval> | undefined;

  function stop(): void {
    watched = null;
    clearInterval(timer);
    timer = undefined;
  }

  function check(): void {
    if (watched && isWaiting(watched.requestId)) watched.lastEventAtUnixMs = Date.now();
    if (!isStreamWatchdogExpired(watched, Date.now())) return;
    stop();
    onSilence();
  }

  return {
    start(requestId: string): void {
      watched = { requestId, lastEventAtUnixMs: Date.now() };
      timer ??= setInterval(check, CHECK_INTERVAL_MS);
    },
    noteEvent(requestId: string): void {
      if (watched?.requestId === requestId) watched.lastEventAtUnixMs = Date.now();
    },
    stop,
  };
}
