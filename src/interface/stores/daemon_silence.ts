import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import type { DaemonStatusPayload } from '../../shared/api/daemon_status';
import { failureDetails, hostFailures } from '../../shared/api/failure';
import { getDaemonInfo } from '../data/daemon_status';
import { daemonStatus } from './daemon_status_store';
import { createLazyStore } from './lazy_store';

const ASK_AGAIN_MS = 3000;

interface DaemonSilenceClient {
  daemonStatus: ReadableAtom<DaemonStatusPayload | null>;
  /** Fails when the daemon doesn't answer within some seconds. */
  getDaemonInfo(): Promise<unknown>;
}

/** The link may stand while the daemon behind it hangs, so whoever shows that it is connected has it asked. */
export function createDaemonSilence({ daemonStatus, getDaemonInfo }: DaemonSilenceClient) {
  async function askDaemon(): Promise<void> {
    try {
      await getDaemonInfo();
      isSilent.set(false);
    } catch (failure) {
      isSilent.set(failureDetails(failure).code === hostFailures.notAnswering);
      throw failure;
    }
  }

  const isSilent = createLazyStore(atom(false), () => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let lastState: DaemonStatusPayload['state'] | undefined;
    let round = 0;

    async function ask(): Promise<void> {
      const mine = round;
      await askDaemon().catch(() => {}); // The status tells of every other failure.
      if (mine === round) timer = setTimeout(ask, ASK_AGAIN_MS);
    }
    function endRound(): void {
      round += 1;
      clearTimeout(timer);
    }

    const stopListening = daemonStatus.subscribe((status) => {
      if (status?.state === lastState) return;
      lastState = status?.state;
      endRound();
      isSilent.set(false);
      if (lastState === 'connected') void ask();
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
