/*
 * Gathers what slows one window down and turns it into history, stores and log lines. Frames,
 * calls and process samples enter separately, feed running buckets and may yield degradations.
 * These pass through recordDegradations into the degrade windows, which call logPerfDegrade either
 * at once or when the timer set by waitForDue closes a window. The owner must call stop at the
 * end, since the last buckets and the timer are settled there.
 */
import { atom, readonlyType } from 'nanostores';
import type { FrameTier, PerfDaemonBucket, PerfProcessBucket } from '../../../../shared/api/perf_history';
import type { ProcessMetricsSnapshot } from '../../../../shared/api/process_metrics';
import type { BridgeCallTiming } from '../../../data/bridge_call_timings';
import { addDaemonBucketSample, addProcessBucketSample, type PerfBucketPart } from '../history/bucket_parts';
import { PerfHistory, type PerfHistoryWriter } from '../history/perf_history';
import { type PerfHistoryReader, ShownHistory } from '../history/shown_history';
import { type Degradation, type DegradeReport, DegradeWindows } from './degradations';
import { DEFAULT_FRAME_MS } from './frame_baseline';
import { FrameMeter } from './frame_meter';
import type { FrameFigures } from './frame_tally';
import { getMonitorTexts } from './monitor_texts';
import { ProcessWatch } from './process_watch';
import { RequestWatch } from './request_watch';

const KEPT_RECORDS = 200;
/** Longer than a sample of the processes reaches back. */
const IDLE_AFTER_MS = 4000;
/**
 * Makes tiers comparable, so that a minute that gets worse can be told from one that stays the
 * same.
 */
const tierRanks: Readonly<Record<FrameTier, number>> = { none: 0, yellow: 1, orange: 2, red: 3 };

export interface PerfDegradeRecord extends DegradeReport {
  id: number;
  /**
   * When the report came out, which for one held in a window is later than the fault itself.
   */
  atUnixMs: number;
}

interface PerfMonitorHost extends PerfHistoryReader, PerfHistoryWriter {
  getProcessMetrics?(): Promise<ProcessMetricsSnapshot>;
  onProcessMetrics?(listener: (snapshot: ProcessMetricsSnapshot) => void): () => void;
}

interface PerfMonitorSurroundings {
  host: PerfMonitorHost;
  isVisible(): boolean;
  log(scope: string, message: string, details: Record<string, unknown>): void;
}

/** The speed of one window. The monitor is told of frames, calls and processes; nothing here polls. */
export class PerfMonitor {
  /**
   * The writable stores stay private; readers get them below under a type without a setter.
   */
  private readonly recordStore = atom<readonly PerfDegradeRecord[]>([]);
  private readonly snapshotStore = atom<ProcessMetricsSnapshot | null>(null);
  private readonly baselineStore = atom(DEFAULT_FRAME_MS);
  private readonly unreadStore = atom(false);
  /** The newest first. */
  readonly records = readonlyType(this.recordStore);
  readonly processSnapshot = readonlyType(this.snapshotStore);
  readonly frameBaselineMs = readonlyType(this.baselineStore);
  readonly hasUnreadPerfDegrade = readonlyType(this.unreadStore);

  readonly shownHistory: ShownHistory;
  private readonly history: PerfHistory;
  readonly frames: FrameMeter;
  private readonly windows = new DegradeWindows((report) => this.logPerfDegrade(report));
  private readonly requestWatch = new RequestWatch();
  private readonly processWatch = new ProcessWatch();
  private dueTimer: ReturnType<typeof setTimeout> | undefined;
  private daemonBucket: PerfDaemonBucket | undefined;
  private processBucket: PerfProcessBucket | undefined;
  /**
   * The latest long task as finished text. It goes into the detail of slow minutes until another
   * one replaces it.
   */
  private longTask = '';
  private reportedMinute = { startUnixMs: 0, rank: 0 };
  private recordCount = 0;
  /**
   * Starting at the time of creation makes the first four seconds count as use, so early wake-ups
   * are no fault.
   */
  private usedAt = Date.now();

  constructor(private readonly surroundings: PerfMonitorSurroundings) {
    // The callbacks look up the history only when they run, so the meter can be made before it.
    this.frames = new FrameMeter({
      onMinute: (startUnixMs, figures) => this.judgeMinute(startUnixMs, figures),
      onBaselineChange: (baselineMs) => this.baselineStore.set(baselineMs),
      onBucket: (frame, isFinal) => {
        this.shownHistory.add(frame.bucketStartUnixMs, { frame });
        // An unfinished frame bucket is shown but not queued; only its final form goes into the
        // queue.
        if (isFinal) this.history.queue(frame.bucketStartUnixMs, { frame });
        else this.history.scheduleFlush();
      },
    });
    // The meter notices the end of a bucket only when a frame arrives or it is reset, so the
    // history gets a way to ask for one that ended in silence.
    this.history = new PerfHistory(surroundings.host, (now) => this.frames.finishEndedBucket(now));
    this.shownHistory = new ShownHistory(surroundings.host, this.history.listPending);
  }

  markPerfDegradeRead(): void {
    this.unreadStore.set(false);
  }

  /** Somebody works in the window, or an agent answers there. */
  noteUse(): void {
    this.usedAt = Date.now();
  }

  addLongTask(durationMs: number): void {
    this.longTask = getMonitorTexts().longTask(Math.round(durationMs));
  }

  addCall(timing: BridgeCallTiming): void {
    // Successful calls must pass through here too, because they end a streak of failures. Only
    // daemon calls go on into the history.
    const degradation = this.requestWatch.check(timing);
    if (timing.category === 'daemon') {
      const isDegraded = degradation !== undefined;
      this.daemonBucket = addDaemonBucketSample(this.daemonBucket, timing.durationMs, isDegraded, Date.now());
      this.keep(this.daemonBucket.bucketStartUnixMs, { daemon: this.daemonBucket });
    }
    if (degradation) this.recordDegradations([degradation]);
  }

  ingestProcessMetrics(snapshot: ProcessMetricsSnapshot): void {
    // The host answers so before its first sample.
    if (snapshot.sampledAtUnixMs === 0) return;
    this.snapshotStore.set(snapshot);
    if (snapshot.display) this.frames.adoptDisplay(snapshot.display);
    // Exactly 4000 ms after the last use still counts as use. The check comes before the bucket,
    // which needs the pids at fault.
    const degradations = this.processWatch.check(snapshot.entries, Date.now() - this.usedAt > IDLE_AFTER_MS);
    // The set counts a process with two faults once; a degradation without a pid adds nothing.
    const pids = new Set(degradations.flatMap(({ figures }) => figures?.pid ?? []));
    this.processBucket = addProcessBucketSample(this.processBucket, snapshot, pids);
    this.keep(this.processBucket.bucketStartUnixMs, { process: this.processBucket });
    this.recordDegradations(degradations);
  }

  /** The window goes out of sight or comes back. */
  handleVisibility(): void {
    // The reset comes first: it queues the last frame bucket, which the flush can then take along.
    this.frames.reset(Date.now());
    if (!this.surroundings.isVisible()) void this.history.flush(true);
  }

  stop(): void {
    // The order matters. The reset may still record a slow minute and so set the timer, which is
    // cleared next; closing the windows may still log reports; the history stops last.
    this.frames.reset(Date.now());
    clearTimeout(this.dueTimer);
    this.windows.closeAll();
    this.history.stop();
  }

  private keep(start: number, part: PerfBucketPart): void {
    this.shownHistory.add(start, part);
    this.history.queue(start, part);
  }

  /**
   * Runs about once a second with the same minute's growing figures. A minute that turns from
   * orange to red is reported twice, with ranks 2 and 3; falling back to orange adds nothing.
   */
  private judgeMinute(startUnixMs: number, figures: FrameFigures): void {
    const { tier, dropRatio, avgFps, maxFrameMs, ceilingFps } = figures;
    if (tier !== 'orange' && tier !== 'red') return;
    const rank = tierRanks[tier];
    // Once for each degree that a minute reaches.
    if (this.reportedMinute.startUnixMs === startUnixMs && this.reportedMinute.rank >= rank) return;
    this.reportedMinute = { startUnixMs, rank };
    const texts = getMonitorTexts();
    // A ratio of 0.123 becomes 12 for the texts and the value, while the figures keep the ratio.
    const dropped = Math.round(dropRatio * 100);
    this.recordDegradations([
      {
        category: 'renderer',
        value: dropped,
        unit: 'percent',
        detail: [texts.frames(ceilingFps, avgFps, maxFrameMs, dropped), this.longTask]
          .filter(Boolean)
          .join(' · '),
        reason: `${texts.droppedFrames(dropped, Math.round(maxFrameMs))} · ${texts[tier]}`,
        figures: { dropRatio, avgFps, maxFrameMs, frameTier: tier },
      },
    ]);
  }

  private recordDegradations(degradations: readonly Degradation[]): void {
    // Leaving early keeps samples without faults from setting the unread mark.
    if (degradations.length === 0) return;
    for (const degradation of degradations) {
      this.windows.record(degradation, Date.now(), this.surroundings.isVisible());
    }
    // Set even if the report itself is still held back, as in a hidden window.
    this.unreadStore.set(true);
    this.waitForDue();
  }

  /**
   * Keeps at most one timer, set for the next window due. It sets itself again after closing what
   * is due and ends when nothing waits; a time already past gives a delay of 0.
   */
  private waitForDue(): void {
    clearTimeout(this.dueTimer);
    const dueAt = this.windows.nextDueAt();
    if (dueAt === undefined) return;
    this.dueTimer = setTimeout(
      () => {
        this.windows.closeDue(Date.now());
        this.waitForDue();
      },
      Math.max(0, dueAt - Date.now()),
    );
  }

  private logPerfDegrade(report: DegradeReport): void {
    this.recordCount += 1;
    const record = { id: this.recordCount, atUnixMs: Date.now(), ...report };
    // A new array is needed for the store to notice the change. Beyond 200 the oldest records drop
    // out, but ids go on counting and stay unique.
    this.recordStore.set([record, ...this.recordStore.get()].slice(0, KEPT_RECORDS));
    const named = {
      category: report.category,
      frame_tier: report.frameTier,
      drop_ratio: report.dropRatio,
      process_type: report.processType,
      pid: report.pid,
      cpu_percent: report.cpuPercent,
      idle_wakeups_per_second: report.idleWakeupsPerSecond,
      event_loop_delay_ms: report.eventLoopDelayMs,
    };
    // Only undefined is left out, so a zero still shows, as in drop_ratio=0.
    const fields = Object.entries(named).filter(([, value]) => value !== undefined);
    const message = ['perf_degrade', ...fields.map(([name, value]) => `${name}=${value}`)].join(' ');
    this.surroundings.log('perf.degrade', message, { ...report });
  }
}
