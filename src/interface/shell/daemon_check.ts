import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import type { MobileCompanionStatus } from '../../shared/api/companion_records';
import type { DaemonConnectionState, DaemonStatusPayload } from '../../shared/api/daemon_status';

export interface DaemonCheckSurroundings {
  daemonStatus: ReadableAtom<DaemonStatusPayload | null>;
  refreshDaemonStatus(): Promise<unknown>;
  ensureDaemonStatus(): Promise<unknown>;
  /** `null` in a page without the desktop. */
  getCompanionStatus: (() => Promise<MobileCompanionStatus>) | null;
}

/** What the daemon page knows beside the daemon's status, and its check. */
export function createDaemonCheck({
  daemonStatus,
  refreshDaemonStatus,
  ensureDaemonStatus,
  getCompanionStatus,
}: DaemonCheckSurroundings) {
  const isChecking = atom(false);
  const hasFailed = atom(false);
  const companion = atom<MobileCompanionStatus | null>(null);
  const isConnected = () => daemonStatus.get()?.state === 'connected';

  async function loadCompanion(): Promise<void> {
    companion.set((await getCompanionStatus?.().catch(() => null)) ?? null);
  }

  return {
    isChecking: readonlyType(isChecking),
    hasFailed: readonlyType(hasFailed),
    companion: readonlyType(companion),

    /** Loads the companion's status each time that the daemon is connected and it isn't known. */
    start(): () => void {
      let lastState: DaemonConnectionState | undefined;
      return daemonStatus.subscribe((status) => {
        if (status?.state === lastState) return;
        lastState = status?.state;
        if (isConnected() && companion.get() === null) loadCompanion();
      });
    },

    async check(): Promise<void> {
      if (isChecking.get()) return;
      isChecking.set(true);
      hasFailed.set(false);
      try {
        await (isConnected() ? refreshDaemonStatus() : ensureDaemonStatus());
        await loadCompanion();
      } catch {
        hasFailed.set(true);
      }
      isChecking.set(false);
    },
  };
}
