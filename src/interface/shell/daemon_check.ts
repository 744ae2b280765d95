import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import type { MobileCompanionStatus } from '../../shared/api/companion_records';
import type { DaemonStatusPayload } from '../../shared/api/daemon_status';

interface DaemonCheckSurroundings {
  daemonStatus: ReadableAtom<DaemonStatusPayload | null>;
  refreshDaemonStatus(): Promise<unknown>;
  ensureDaemonStatus(): Promise<unknown>;
  /** Fails when the daemon doesn't answer within some seconds. */
  askDaemon(): Promise<unknown>;
  /** Answers whether there is a new daemon that every window has reached. */
  restartDaemon(): Promise<boolean>;
  /** `null` in a page without the desktop. */
  getCompanionStatus: (() => Promise<MobileCompanionStatus>) | null;
}

/** The daemon page's companion status and check, and a restart as the way out when nothing else helps. */
export function createDaemonCheck({
  daemonStatus,
  refreshDaemonStatus,
  ensureDaemonStatus,
  askDaemon,
  restartDaemon,
  getCompanionStatus,
}: DaemonCheckSurroundings) {
  const isChecking = atom(false);
  const hasFailed = atom(false);
  const isRestarting = atom(false);
  const companion = atom<MobileCompanionStatus | null>(null);
  const isConnected = () => daemonStatus.get()?.state === 'connected';

  async function loadCompanion(): Promise<void> {
    companion.set((await getCompanionStatus?.().catch(() => null)) ?? null);
  }

  return {
    isChecking: readonlyType(isChecking),
    hasFailed: readonlyType(hasFailed),
    isRestarting: readonlyType(isRestarting),
    companion: readonlyType(companion),

    /** Looks for the companion's status as soon as there is a daemon that knows it. */
    start: (): (() => void) =>
      daemonStatus.subscribe(() => {
        if (isConnected() && companion.get() === null) loadCompanion();
      }),

    async check(): Promise<void> {
      if (isChecking.get()) return;
      isChecking.set(true);
      hasFailed.set(false);
      try {
        await (isConnected() ? refreshDaemonStatus() : ensureDaemonStatus());
        if (isConnected()) await askDaemon();
        await loadCompanion();
      } catch {
        hasFailed.set(true);
      }
      isChecking.set(false);
    },

    async restart(): Promise<void> {
      if (isRestarting.get()) return;
      isRestarting.set(true);
      hasFailed.set(false);
      const isBack = await restartDaemon().catch(() => false);
      hasFailed.set(!isBack);
      isRestarting.set(false);
    },
  };
}
