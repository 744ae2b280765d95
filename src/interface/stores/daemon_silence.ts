import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import type { DaemonStatusPayload } from '../../shared/api/daemon_status';
import { failureDetails, hostFailures } from '../../shared/api/failure';
import { getDaemonInfo } from '../data/daemon_status';
import { daemonStatus } from './daemon_status_store';
import { createRuns } from './latest_run';
import { createLazyStore } from './lazy_store';

const ASK_AGAIN_MS = 3000;

interface DaemonSilenceClient {
  daemonStatus: ReadableAtom<DaemonStatusPayload | null>;
  /** Fails when the daemon doesn't answer within some seconds. */
  getDaemonInfo(): Promise<unknown>;
}

/** The link may stand while the daemon behind it hangs, so whoever shows that it is connected has it asked. */
export function createDaemonSilence({ daemonStatus, getDaemonInfo }: DaemonSilenceClient) {
  const startQuestion = createRuns();

  async function askDaemon(): Promise<void> {
    const isLatest = startQuestion();
    const note = (isSilentNow: boolean) => {
      if (isLatest()) isSilent.set(isSilentNow);
    };
    try {
      await getDaemonInfo();
      note(false);
    } catch (failure) {
      note(failureDetails(failure).code === hostFailures.notAnswering);
      throw failure;
    }
  }

  const isSilent = createLazyStore(atom(false), () => {
    const startRound = createRuns();
    let timer: ReturnType<typeof setTimeout> | undefined;
    let lastState: DaemonStatusPayload['state'] | undefined;

    async function ask(isCurrent: () => boolean): Promise<void> {
      await askDaemon().catch(() => {}); // The status tells of every other failure.
      if (isCurrent()) timer = setTimeout(ask, ASK_AGAIN_MS, isCurrent);
    }
    /** Whoever was asked before may no longer be there. */
    function endRound(): void {
      startRound();
      startQuestion();
      clearTimeout(timer);
    }

    const stopListening = daemonStatus.subscribe((status) => {
      if (status?.state === lastState) return;
      lastState = status?.state;
      endRound();
      isSilent.set(false);
      if (lastState === 'connected') void ask(startRound());
    });
    return () => {
      endRound();
      stopListening();
    };
  });

  return {
    /** Whether the daemon is connected, but doesn't answer. Asked every few seconds while somebody listens. */
    isDaemonSilent: readonlyType(isSilent),
    askDaemon,
  };
}

export const { isDaemonSilent, askDaemon } = createDaemonSilence({ daemonStatus, getDaemonInfo });
