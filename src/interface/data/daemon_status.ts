/*
 * Keeps the last daemon status in one module variable, so that other code can ask for it without
 * waiting. The status arrives by an event on the page, by the bridge's own listener or by a direct
 * read, and each way stores it before passing it on.
 */
import type { DaemonStatusPayload } from '../../shared/api/daemon_status';
import { getBridge } from './bridge_access';
import { bridgeUnavailable, requestOperation } from './bridge_operation';
import { getPage } from './page';

const STATUS_EVENT = 'kyt:daemon-status-changed';

/** The last status that the data layer saw; retries of failed reads depend on it. */
let currentStatus: DaemonStatusPayload | null = null;

export function setCurrentDaemonStatus(status: DaemonStatusPayload | null): void {
  currentStatus = status;
}

/**
 * An unknown status also counts as not connected; `isDaemonStatusKnown` tells the two apart.
 */
export function isDaemonConnected(): boolean {
  return currentStatus?.state === 'connected';
}

export function isDaemonStatusKnown(): boolean {
  return currentStatus !== null;
}

function onStatusEvent(callback: (status: DaemonStatusPayload) => void): () => void {
  const page = getPage();
  const listener = (event: Event) => {
    // Events without a detail are ignored, so they can't wipe the status.
    if (event instanceof CustomEvent && event.detail) callback(event.detail);
  };
  page?.addEventListener(STATUS_EVENT, listener);
  return () => page?.removeEventListener(STATUS_EVENT, listener);
}

// Runs on import and is not removed, so the status follows the page event even while nobody
// subscribes.
onStatusEvent(setCurrentDaemonStatus);

export async function getDaemonStatus(): Promise<DaemonStatusPayload | null> {
  const status = await getBridge()?.getDaemonStatus?.();
  // An empty answer leaves the last known status in place.
  if (!status) return null;
  setCurrentDaemonStatus(status);
  return status;
}

export function onDaemonStatusChanged(callback: (status: DaemonStatusPayload) => void): () => void {
  const receive = (status: DaemonStatusPayload) => {
    // Stored first, so that a callback asking `isDaemonConnected` sees the new state.
    setCurrentDaemonStatus(status);
    callback(status);
  };
  // Both sources are heard; a change announced by both reaches the callback twice.
  const removeEventListener = onStatusEvent(receive);
  const removeBridgeListener = getBridge()?.onDaemonStatusChanged?.(receive);
  return () => {
    removeEventListener();
    removeBridgeListener?.();
  };
}

export const retryConnection = requestOperation('retryConnection', bridgeUnavailable);
export const getDaemonInfo = requestOperation('getDaemonInfo', bridgeUnavailable);
/** Answers whether every window found its way to the new daemon. */
export const restartDaemon = requestOperation('restartDaemon', () => false);
