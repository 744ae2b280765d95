/** From where on the application counts as slow. */
export const PERF_THRESHOLDS = {
  daemonSlowRequestMs: 1000,
  bridgeSlowRequestMs: 2000,
  /** Failed calls in a row, of the daemon and of the bridge alike. */
  daemonFailureStreak: 3,
  processCpuPercent: 60,
  processIdleWakeupsPerSecond: 30,
  /** Samples in a row. */
  processStreakSamples: 2,
  mainEventLoopDelayMs: 200,
} as const;
