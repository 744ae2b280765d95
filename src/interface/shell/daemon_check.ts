import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import type { MobileCompanionStatus } from '../../shared/api/companion_records';
import type { DaemonConnectionState, DaemonStatusPayload } from '../../shared/api/daemon_status';
import { failureDetails, hostFailures } from '../../shared/api/failure';

interface DaemonCheckSurroundings {
  daemonStatus: ReadableAtom<DaemonStatusPayload | null>;
  refreshDaemonStatus(): Promise<unknown>;
  ensureDaemonStatus(): Promise<unknown>;
  /** Fails when the daemon doesn't answer within some seconds. */
  getDaemonInfo(): Promise<unknown>;
  /** Answers whether there is a new daemon that every window has reached. */
  restartDaemon(): Promise<boolean>;
  /** `null` in a page without the desktop. */
  getCompanionStatus: (() => Promise<MobileCompanionStatus>) | null;
}

/** What the daemon page knows beside the daemon's status, its check, and the way out when nothing else helps. */
export function createDaemonCheck({
  daemonStatus,
  refreshDaemonStatus,
  ensureDaemonStatus,
  getDaemonInfo,
  restartDaemon,
  getCompanionStatus,
}: DaemonCheckSurroundings) {
  const isChecking = atom(false);
  const hasFailed = atom(false);
  const isSilent = atom(false);
  const isRestarting = atom(false);
  const companion = atom<MobileCompanionStatus | null>(null);
  const isConnected = () => daemonStatus.get()?.state === 'connected';

  async function loadCompanion(): Promise<void> {
    companion.set((await getCompanionStatus?.().catch(() => null)) ?? null);
  }

  /** The link may stand while the daemon behind it hangs. */
  async function askDaemon(): Promise<void> {
    try {
      await getDaemonInfo();
      isSilent.set(false);
    } catch (failure) {
      isSilent.set(failureDetails(failure).code === hostFailures.notAnswering);
      throw failure;
    }
  }

  return {
    isChecking: readonlyType(isChecking),
    hasFailed: readonlyType(hasFailed),
    /** The daemon is connected, but doesn't answer. */
    isSilent: readonlyType(isSilent),
    isRestarting: readonlyType(isRestarting),
    companion: readonlyType(companion),

    /** Looks each time that the daemon is connected whether it answers, and for the companion's status. */
    start(): () => void {
      let lastState: DaemonConnectionState | undefined;
      return daemonStatus.subscribe((status) => {
        if (status?.state === lastState) return;
        lastState = status?.state;
        isSilent.set(false);
        if (!isConnected()) return;
        askDaemon().catch(() => {}); // The status tells of every other failure.
        if (companion.get() === null) loadCompanion();
      });
    },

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
      if (isBack) isSilent.set(false);
      hasFailed.set(!isBack);
      isRestarting.set(false);
    },
  };
}
