import type { ActiveStreamRecord } from './active_stream_record';

const DEFAULT_DRAIN_REASON = 'Connection lost or window closed while streaming';

export type ActiveStreams = Map<string, ActiveStreamRecord>;

export interface DrainOptions {
  reason?: string;
  /** Tells the window of every stream whose turn was not over. */
  emitError?: boolean;
}

export function createStreamRecord({
  requestId,
  sessionId,
  projectId,
}: Pick<ActiveStreamRecord, 'requestId' | 'sessionId' | 'projectId'>): ActiveStreamRecord {
  return {
    requestId,
    sessionId,
    projectId,
    subscription: null,
    hasSeenTurnCompleted: false,
    isTerminal: false,
    isStopping: false,
    stopOutcome: null,
    pendingComplete: false,
    pendingError: null,
    waitingChunk: null,
    isWindowBusy: false,
  };
}

export function hasActiveForegroundStream(streams: ActiveStreams, sessionId: string): boolean {
  for (const record of streams.values()) {
    if (record.sessionId === sessionId) return true;
  }
  return false;
}

/** Ends a record once; the window hears of it only when nothing of the stream is left. */
export function terminateStreamSession(
  streams: ActiveStreams,
  record: ActiveStreamRecord,
  emitTerminal?: (record: ActiveStreamRecord) => void,
): void {
  if (record.isTerminal) return;
  record.isTerminal = true;
  if (streams.get(record.requestId) === record) streams.delete(record.requestId);
  disposeSubscription(record);
  emitTerminal?.(record);
}

/** Ends every record of a window. */
export function drainStreamSessions(
  streams: ActiveStreams,
  options: DrainOptions,
  emitError: (record: ActiveStreamRecord, reason: string) => void,
): void {
  const records = [...streams.values()];
  streams.clear();
  for (const record of records) {
    if (record.isTerminal) continue;
    record.isTerminal = true;
    disposeSubscription(record);
    if (options.emitError && !record.hasSeenTurnCompleted) {
      emitError(record, options.reason || DEFAULT_DRAIN_REASON);
    }
  }
}

function disposeSubscription(record: ActiveStreamRecord): void {
  try {
    record.subscription?.dispose();
  } catch {
    // A stream that cannot be cancelled any more is over all the same.
  }
}
