export interface ProcessMetricsEntry {
  pid: number;
  type: string;
  serviceName: string | null;
  cpuPercent: number;
  idleWakeupsPerSecond: number;
  workingSetKb: number;
  privateBytesKb: number;
  /** Of the host's main process only. */
  eventLoopDelayMs?: number;
}

/** One sample of the application's own processes. */
export interface ProcessMetricsSnapshot {
  /** 0 before the first sample. */
  sampledAtUnixMs: number;
  entries: ProcessMetricsEntry[];
  eventLoopDelay: { maxMs: number; meanMs: number } | null;
  display: { id: number; refreshRateHz: number | null } | null;
}
