/*
 * Turns the timing of one call into a degradation or undefined, while keeping a count of failures
 * in a row for each category between calls.
 */
import type { BridgeCallTiming } from '../../../data/bridge_call_timings';
import type { Degradation } from './degradations';
import { getMonitorTexts } from './monitor_texts';
import { PERF_THRESHOLDS } from './perf_thresholds';

/** Finds calls that take too long, and calls that fail one after the other. */
export class RequestWatch {
  private readonly failures = { daemon: 0, bridge: 0 };

  check({ method, category, durationMs, ok }: BridgeCallTiming): Degradation | undefined {
    const texts = getMonitorTexts();
    const limit =
      category === 'daemon' ? PERF_THRESHOLDS.daemonSlowRequestMs : PERF_THRESHOLDS.bridgeSlowRequestMs;
    // Counted before the duration is judged, so a slow failed call still lengthens the streak, and
    // a success sets only its own category back to 0.
    const failures = ok ? 0 : this.failures[category] + 1;
    this.failures[category] = failures;
    const reason =
      durationMs >= limit
        ? texts.slowRequest(Math.round(durationMs))
        : failures >= PERF_THRESHOLDS.daemonFailureStreak
          ? texts.failedRequests(failures)
          : undefined;
    return reason === undefined
      ? undefined
      : { category, value: durationMs, unit: 'ms', detail: method, reason };
  }
}
