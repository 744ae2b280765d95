import { PERF_HISTORY_BUCKET_MS, type PerfFrameBucket } from '../../../../shared/api/perf_history';
import type { ProcessMetricsSnapshot } from '../../../../shared/api/process_metrics';
import { MINUTE_MS } from '../../../../shared/durations';
import { adjustFrameBaseline, DEFAULT_FRAME_MS, initialFrameBaseline } from './frame_baseline';
import { addFrame, computeFrameStats, type FrameFigures, type FrameTally, startTally } from './frame_tally';

const KEPT_INTERVALS = 120;
const LONGEST_TYPICAL_INTERVAL_MS = 250;
const SETTLING_INTERVALS = 30;
const FRAMES_BETWEEN_CHECKS = 15;
const REPORT_INTERVAL_MS = 1000;

interface FrameMeterListener {
  /** The current minute as it stands: about once a second, and once more at its end. */
  onMinute(startUnixMs: number, figures: FrameFigures): void;
  /** The current stretch of the history; final once it is over. */
  onBucket(bucket: PerfFrameBucket, isFinal: boolean): void;
  onBaselineChange(baselineMs: number): void;
}

/** Too short a time to call it slow, unless one frame alone was. */
function judgeShortTime({ tier, dropRatio, ...figures }: FrameFigures): FrameFigures {
  const isTooShort = figures.sampleDurationMs < 2000 && figures.maxFrameMs < 100;
  return isTooShort && (tier === 'orange' || tier === 'red')
    ? { ...figures, tier: 'none', dropRatio: 0 }
    : { ...figures, tier, dropRatio };
}

/** Counts frames against what the display could show. */
export class FrameMeter {
  private baselineMs = DEFAULT_FRAME_MS;
  private hasSettled = false;
  private intervals: number[] = [];
  private previousFrameAt: number | undefined;
  private framesSinceCheck = 0;
  private reportedAt = 0;
  private minute: FrameTally | undefined;
  private bucket: FrameTally | undefined;
  private display: { id: number; refreshRateHz: number | null } | undefined;

  constructor(private readonly listener: FrameMeterListener) {}

  /** Whether it is known how long a frame takes here. */
  get isSettled(): boolean {
    return this.hasSettled;
  }

  /** `timestamp` is the frame's own time, `now` that of the clock. */
  countFrame(timestamp: number, now: number): void {
    const previous = this.previousFrameAt;
    this.previousFrameAt = timestamp;
    if (previous === undefined || timestamp <= previous) return;
    const interval = timestamp - previous;
    if (interval <= LONGEST_TYPICAL_INTERVAL_MS) {
      this.intervals.push(interval);
      if (this.intervals.length > KEPT_INTERVALS) this.intervals.shift();
    }
    if (!this.hasSettled) {
      if (this.intervals.length < SETTLING_INTERVALS) return;
      this.setBaseline(initialFrameBaseline(this.intervals));
      this.hasSettled = true;
      return;
    }
    this.framesSinceCheck += 1;
    if (this.framesSinceCheck >= FRAMES_BETWEEN_CHECKS) {
      this.framesSinceCheck = 0;
      this.checkBaseline(false);
    }

    if (this.minute && now >= this.minute.startUnixMs + MINUTE_MS) this.finishMinute(now);
    if (this.bucket && now >= this.bucket.startUnixMs + PERF_HISTORY_BUCKET_MS) this.finishBucket(now);
    this.minute ??= startTally(MINUTE_MS, now);
    this.bucket ??= startTally(PERF_HISTORY_BUCKET_MS, now);
    addFrame(this.minute, MINUTE_MS, interval, this.baselineMs);
    addFrame(this.bucket, PERF_HISTORY_BUCKET_MS, interval, this.baselineMs);
    if (now - this.reportedAt >= REPORT_INTERVAL_MS) this.report(now);
  }

  /** No frames are counted for a while: the next wait for one says nothing. */
  pause(now: number): void {
    this.previousFrameAt = undefined;
    this.report(now);
  }

  /** The window is out of sight or comes back. */
  reset(now: number): void {
    this.finishMinute(now);
    this.finishBucket(now);
    this.previousFrameAt = undefined;
    this.intervals = [];
  }

  /** Tells the last of a stretch that has ended without another frame. */
  finishEndedBucket(now: number): void {
    if (this.bucket && now >= this.bucket.startUnixMs + PERF_HISTORY_BUCKET_MS) this.finishBucket(now);
  }

  adoptDisplay(display: NonNullable<ProcessMetricsSnapshot['display']>): void {
    const known = this.display;
    this.display = display;
    const isOther = known !== undefined && known.id !== display.id;
    if (isOther) this.intervals = [];
    if (isOther || known?.refreshRateHz !== display.refreshRateHz || !this.hasSettled) {
      this.checkBaseline(isOther || !this.hasSettled);
    }
    if (display.refreshRateHz !== null) this.hasSettled = true;
  }

  private checkBaseline(hasChanged: boolean): void {
    const refreshRateHz = this.display?.refreshRateHz ?? null;
    this.setBaseline(adjustFrameBaseline(this.baselineMs, this.intervals, { refreshRateHz, hasChanged }));
  }

  private setBaseline(baselineMs: number): void {
    if (baselineMs === this.baselineMs) return;
    this.baselineMs = baselineMs;
    this.listener.onBaselineChange(baselineMs);
  }

  private report(now: number): void {
    this.reportedAt = now;
    this.reportMinute(now);
    this.reportBucket(now, false);
  }

  private reportMinute(now: number): void {
    const figures = this.minute && computeFrameStats(this.minute, MINUTE_MS, now);
    if (this.minute && figures) this.listener.onMinute(this.minute.startUnixMs, figures);
  }

  private reportBucket(now: number, isFinal: boolean): void {
    const figures = this.bucket && computeFrameStats(this.bucket, PERF_HISTORY_BUCKET_MS, now);
    if (!this.bucket || !figures) return;
    this.listener.onBucket(
      { bucketStartUnixMs: this.bucket.startUnixMs, ...judgeShortTime(figures) },
      isFinal,
    );
  }

  private finishMinute(now: number): void {
    this.reportMinute(now);
    this.minute = undefined;
  }

  private finishBucket(now: number): void {
    this.reportBucket(now, true);
    this.bucket = undefined;
  }
}
