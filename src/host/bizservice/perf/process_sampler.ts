/*
 * Samples the figures of the application's processes on a timer, adds the host's event loop delay
 * and the display in use, and hands the snapshot to observers. Both the timer and a display change
 * lead to publish, which stores the snapshot before it calls the listeners. Stopping also forgets
 * the observers, so they must register again to hear of a later start.
 */
import { type IntervalHistogram, monitorEventLoopDelay } from 'node:perf_hooks';
import type { AppPort, ProcessMetrics } from '../../../platform/app_port';
import type { WindowsPort } from '../../../platform/window_port';
import type { ProcessMetricsEntry, ProcessMetricsSnapshot } from '../../../shared/api/process_metrics';

const PROCESS_SAMPLE_INTERVAL_MS = 2000;
const EVENT_LOOP_DELAY_RESOLUTION_MS = 500;

/** In nanoseconds, and each with the time between two measurements in it. */
type DelayHistogram = Pick<IntervalHistogram, 'max' | 'mean' | 'enable' | 'disable' | 'reset'>;

interface ProcessSamplerOptions {
  app: Pick<AppPort, 'getProcessMetrics'>;
  windows: Pick<WindowsPort, 'getAll' | 'getFocused' | 'displayChanged'>;
  createDelayHistogram?: () => DelayHistogram;
}

const emptySnapshot: ProcessMetricsSnapshot = {
  sampledAtUnixMs: 0,
  entries: [],
  eventLoopDelay: null,
  display: null,
};

const roundTo2 = (value: number): number => Math.round(value * 100) / 100;

/**
 * Answers undefined for a process whose figures can't be used, and buildSnapshot filters those
 * out. Private bytes are the exception: missing or not finite, they become 0 and the entry stays.
 */
function toEntry(metrics: ProcessMetrics): ProcessMetricsEntry | undefined {
  const {
    pid,
    type,
    serviceName,
    cpuPercent,
    idleWakeupsPerSecond,
    workingSetKb,
    privateBytesKb = 0,
  } = metrics;
  if (workingSetKb === undefined) return undefined;
  if (![pid, cpuPercent, idleWakeupsPerSecond, workingSetKb].every(Number.isFinite)) return undefined;
  return {
    pid: Math.round(pid),
    type: type || 'Unknown',
    serviceName: serviceName || null,
    cpuPercent: roundTo2(cpuPercent),
    idleWakeupsPerSecond: roundTo2(idleWakeupsPerSecond),
    workingSetKb: Math.round(workingSetKb),
    privateBytesKb: Number.isFinite(privateBytesKb) ? Math.round(privateBytesKb) : 0,
  };
}

/** Reads every two seconds what the application's processes use, and tells its observers. */
export class ProcessSampler {
  /**
   * Each listener sits in an object of its own, so a function registered twice is two observers,
   * and removing one leaves the other.
   */
  private readonly observers = new Set<{ listener: (snapshot: ProcessMetricsSnapshot) => void }>();
  private latest = emptySnapshot;
  private timer: NodeJS.Timeout | undefined;
  private histogram: DelayHistogram | undefined;
  /**
   * Does nothing until a start replaces it, so that a stop without a start can call it.
   */
  private stopFollowingDisplays = () => {};
  /**
   * True from the request for metrics to its answer; a publish that comes in between is skipped.
   */
  private isSampling = false;

  constructor(private readonly options: ProcessSamplerOptions) {}

  /** The answer removes the observer again. */
  observeProcessMetrics(listener: (snapshot: ProcessMetricsSnapshot) => void): () => void {
    const observer = { listener };
    this.observers.add(observer);
    return () => this.observers.delete(observer);
  }

  /** Empty before the first sample and after a stop. */
  readLatestProcessSnapshot(): ProcessMetricsSnapshot {
    return this.latest;
  }

  startProcessSampler(): void {
    if (this.timer) return;
    const createHistogram =
      this.options.createDelayHistogram ??
      (() => monitorEventLoopDelay({ resolution: EVENT_LOOP_DELAY_RESOLUTION_MS }));
    // The delay is optional: if the histogram can't be made or enabled, sampling goes on and the
    // snapshots carry a null delay.
    try {
      this.histogram = createHistogram();
      this.histogram.enable();
    } catch (error) {
      this.histogram = undefined;
      console.warn('[PERF_PROCESS_LOOP_DELAY_UNAVAILABLE]', error);
    }
    // unref keeps this timer from holding the process open.
    this.timer = setInterval(() => void this.publish(), PROCESS_SAMPLE_INTERVAL_MS).unref();
    this.stopFollowingDisplays = this.options.windows.displayChanged.subscribe(() => void this.publish());
    void this.publish();
  }

  stopProcessSampler(): void {
    clearInterval(this.timer);
    this.timer = undefined;
    this.histogram?.disable();
    this.histogram = undefined;
    this.stopFollowingDisplays();
    this.observers.clear();
    this.latest = emptySnapshot;
  }

  private async publish(): Promise<void> {
    if (this.isSampling) return;
    // Remembers the run that this sample belongs to. A stop clears the field and a new start sets
    // another timer, so the comparison after the await drops a result that outlived its run.
    const { timer } = this;
    this.isSampling = true;
    const metrics = await this.options.app.getProcessMetrics().catch((error: unknown) => {
      console.warn('[PERF_PROCESS_METRICS_ERROR]', error);
      return [];
    });
    this.isSampling = false;
    // Stopped meanwhile.
    if (timer !== this.timer) return;
    this.latest = this.buildSnapshot(metrics);
    // Goes over a copy, so a listener may add or remove observers without changing this round. One
    // that throws doesn't keep the sample from the next.
    for (const { listener } of [...this.observers]) {
      try {
        listener(this.latest);
      } catch (error) {
        console.warn('[PERF_PROCESS_LISTENER_ERROR]', error);
      }
    }
  }

  private buildSnapshot(metrics: ProcessMetrics[]): ProcessMetricsSnapshot {
    // Read once for each snapshot, because reading resets the histogram; the 'Browser' entry and
    // the snapshot share the result.
    const eventLoopDelay = this.readEventLoopDelay();
    const entries = metrics
      .map(toEntry)
      .filter((entry) => entry !== undefined)
      .map((entry) =>
        entry.type === 'Browser' && eventLoopDelay
          ? { ...entry, eventLoopDelayMs: eventLoopDelay.maxMs }
          : entry,
      );
    return { sampledAtUnixMs: Date.now(), entries, eventLoopDelay, display: this.readActiveDisplayInfo() };
  }

  /**
   * Covers the time since the reading before. A maximum of 712.5e6 ns is 712.5 ms and gives 212.5
   * after the resolution of 500 is taken off; anything below the resolution, and NaN, gives 0.
   */
  private readEventLoopDelay(): ProcessMetricsSnapshot['eventLoopDelay'] {
    const { histogram } = this;
    if (!histogram) return null;
    // Without a measurement since the last reading there is no mean.
    const [maxMs = 0, meanMs = 0] = [histogram.max, histogram.mean].map((nanoseconds) =>
      roundTo2(Math.max(0, (nanoseconds || 0) / 1e6 - EVENT_LOOP_DELAY_RESOLUTION_MS)),
    );
    histogram.reset();
    return { maxMs, meanMs };
  }

  /** The display of the window that the user most likely looks at. */
  private readActiveDisplayInfo(): ProcessMetricsSnapshot['display'] {
    const { windows } = this.options;
    const alive = windows.getAll().filter((window) => !window.isDestroyed);
    const window = windows.getFocused() ?? alive.find(({ isVisible }) => isVisible) ?? alive[0];
    const display = window?.display;
    if (!display) return null;
    const { id, refreshRateHz: rate = 0 } = display;
    // The range is checked before rounding: 59.94 becomes 60, but 23.9 gives null and isn't
    // rounded up to 24. The id is kept either way.
    return { id, refreshRateHz: rate >= 24 && rate <= 500 ? Math.round(rate) : null };
  }
}
