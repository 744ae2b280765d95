const TICK_MS = 1000;

/** Something that has jobs of its own and runs those whose time has come. */
interface JobOwner {
  runDue(now: number): void;
}

/** Asks every owner of jobs each second; the jobs' next times stand in their records. */
export class DueClock {
  private readonly timer: NodeJS.Timeout;

  constructor(owners: readonly JobOwner[]) {
    this.timer = setInterval(() => {
      for (const owner of owners) owner.runDue(Date.now());
    }, TICK_MS);
  }

  close(): void {
    clearInterval(this.timer);
  }
}
