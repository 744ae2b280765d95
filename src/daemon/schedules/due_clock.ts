import { followUp } from '../state/follow_up';

const TICK_MS = 1000;
/** Clocks that are set right by less than this were not wrong. */
const LEAST_CORRECTION_MS = 60_000;

/** After so long a gap the computer has slept, and its network needs a while to come back. */
const LEAST_NAP_MS = 2 * 60_000;
const WAKING_TICKS = 30;

/** Something that has jobs of its own and runs those whose time has come. */
interface JobOwner {
  runDue(now: number): void;
  /** Finds out anew when each job is due next. */
  reschedule(): void;
}

/** Asks every owner of jobs each second; the jobs' next times stand in their records. */
export class DueClock {
  private readonly timer: NodeJS.Timeout;

  constructor(owners: readonly JobOwner[]) {
    let latest = Date.now();
    let ticksToWait = 0;
    this.timer = setInterval(() => {
      const now = Date.now();
      // Times that come from a clock that was ahead may lie years away.
      const wasAhead = now < latest - LEAST_CORRECTION_MS;
      ticksToWait = now > latest + LEAST_NAP_MS ? WAKING_TICKS : Math.max(ticksToWait - 1, 0);
      latest = now;
      for (const owner of owners) {
        if (wasAhead) followUp(() => owner.reschedule());
        if (ticksToWait === 0) followUp(() => owner.runDue(now));
      }
    }, TICK_MS);
  }

  close(): void {
    clearInterval(this.timer);
  }
}
