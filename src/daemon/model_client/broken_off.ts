import type { ServiceFailure } from './model_request';

/** A request that this side broke off, and why. */
export class BrokenOff extends Error {
  constructor(
    private readonly reason:
      | { kind: 'endless' }
      | { kind: 'certificate' }
      | { kind: 'moved'; origin: string }
      | { kind: 'failed'; status: number | null; detail: string; hasHungUp?: boolean },
    message: string,
  ) {
    super(message);
  }

  describe(hasSpoken: boolean): ServiceFailure {
    return { ...this.reason, hasSpoken };
  }
}
