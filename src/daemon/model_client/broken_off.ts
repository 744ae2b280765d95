/*
 * Carries a structured reason through a throw, so that the catcher can turn it into a failure.
 */
import type { ServiceFailure, ServiceRefusal } from './model_request';

/** A request that this side broke off, and why. */
export class BrokenOff extends Error {
  constructor(
    private readonly reason:
      | { kind: 'endless' }
      | { kind: 'certificate' }
      | { kind: 'proxy' | 'moved'; address: string }
      | Omit<ServiceRefusal, 'hasSpoken'>,
    message: string,
  ) {
    super(message);
  }

  /**
   * Only the catcher knows whether anything was heard before.
   */
  describe(hasSpoken: boolean): ServiceFailure {
    return { ...this.reason, hasSpoken };
  }
}
