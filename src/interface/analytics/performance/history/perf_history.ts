import { atom, readonlyType } from 'nanostores';
import {
  PERF_HISTORY_BUCKET_MS,
  PERF_HISTORY_VERSION,
  type PerfHistoryAppendRequest,
  type PerfHistoryBucket,
  type PerfHistoryReadRequest,
  type PerfHistoryReadResult,
  perfHistoryBucketStart,
} from '../../../../shared/api/perf_history';
import { healFramePoint, inferMissingCeilings } from './frame_ceilings';

const BATCH_BUCKETS = 30;
const FLUSH_DELAY_MS = 50;
const LONGEST_READ_MS = 720 * 3_600_000;
const PUBLISH_INTERVAL_MS = 2000;

export type PerfBucketPart = Pick<PerfHistoryBucket, 'frame' | 'daemon' | 'process'>;

export interface PerfHistoryHost {
  appendPerfHistoryBatch?(request: PerfHistoryAppendRequest): Promise<void>;
  readPerfHistory?(request: PerfHistoryReadRequest): Promise<PerfHistoryReadResult>;
}

export interface ShownHistory {
  /** In their order. */
  buckets: readonly PerfHistoryBucket[];
  isLoaded: boolean;
  droppedCorruptLines: number;
}

const nothingShown: ShownHistory = { buckets: [], isLoaded: false, droppedCorruptLines: 0 };

/** Of each part the later one holds. */
function mergeInto(buckets: Map<number, PerfHistoryBucket>, start: number, part: PerfBucketPart): void {
  buckets.set(start, {
    version: PERF_HISTORY_VERSION,
    bucketStartUnixMs: start,
    ...buckets.get(start),
    ...part,
  });
}

/**
 * Sends what the window measures to the host, which keeps it. The window itself holds a history only while
 * someone looks at it.
 */
export class PerfHistory {
  private readonly store = atom(nothingShown);
  readonly shown = readonlyType(this.store);
  private readonly pending = new Map<number, PerfHistoryBucket>();
  private flushTimer: ReturnType<typeof setTimeout> | undefined;
  private isFlushing = false;
  private isStopped = false;

  private watched: Map<number, PerfHistoryBucket> | undefined;
  private watcherCount = 0;
  private readBackTo = Number.POSITIVE_INFINITY;
  private runningReads = 0;
  private publishTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly host: PerfHistoryHost,
    /** Brings in what was counted in the stretches of time that have ended. */
    private readonly finishEndedParts: (now: number) => void,
  ) {}

  /** Keeps a part for the host, in place of an earlier one of the same time. */
  queue(start: number, part: PerfBucketPart): void {
    if (this.host.appendPerfHistoryBatch) mergeInto(this.pending, start, part);
    this.show(start, part);
    this.scheduleFlush();
  }

  /** Shows a part that is still being measured. */
  show(start: number, part: PerfBucketPart): void {
    if (!this.watched) return;
    mergeInto(this.watched, start, part);
    this.publishTimer ??= setTimeout(() => this.publish(), PUBLISH_INTERVAL_MS);
  }

  /** Just after the end of the current stretch. */
  scheduleFlush(): void {
    if (this.isStopped) return;
    const now = Date.now();
    const end = perfHistoryBucketStart(now) + PERF_HISTORY_BUCKET_MS;
    this.flushTimer ??= setTimeout(
      () => {
        this.flushTimer = undefined;
        this.finishEndedParts(Date.now());
        void this.flush(false);
      },
      end - now + FLUSH_DELAY_MS,
    );
  }

  /** `force` also sends the stretch that hasn't ended. */
  async flush(force: boolean): Promise<void> {
    if (this.isFlushing || this.pending.size === 0) return;
    const current = perfHistoryBucketStart(Date.now());
    const batch = [...this.pending.values()]
      .filter(({ bucketStartUnixMs }) => force || bucketStartUnixMs < current)
      .sort((left, right) => left.bucketStartUnixMs - right.bucketStartUnixMs)
      .slice(0, BATCH_BUCKETS);
    if (batch.length > 0) {
      this.isFlushing = true;
      for (const { bucketStartUnixMs } of batch) this.pending.delete(bucketStartUnixMs);
      try {
        await this.host.appendPerfHistoryBatch?.({ buckets: batch });
      } catch {
        for (const bucket of batch) {
          const { bucketStartUnixMs: start } = bucket;
          this.pending.set(start, { ...bucket, ...this.pending.get(start) });
        }
      }
      this.isFlushing = false;
    }
    if (this.pending.size > 0) this.scheduleFlush();
  }

  stop(): void {
    this.isStopped = true;
    clearTimeout(this.flushTimer);
    void this.flush(true);
  }

  /** Keeps a history for someone who looks, until the answer is called. */
  watch(): () => void {
    this.watcherCount += 1;
    this.watched ??= new Map(this.pending);
    return () => {
      this.watcherCount -= 1;
      if (this.watcherCount > 0) return;
      clearTimeout(this.publishTimer);
      this.publishTimer = undefined;
      this.watched = undefined;
      this.readBackTo = Number.POSITIVE_INFINITY;
      this.store.set(nothingShown);
    };
  }

  /** Brings in what the host has kept since a time, as far as it isn't there yet. */
  async loadPerfHistory(fromUnixMs: number): Promise<void> {
    const { watched } = this;
    const now = Date.now();
    const from = Math.max(fromUnixMs, now - LONGEST_READ_MS);
    if (!watched || from >= this.readBackTo) return;
    const toUnixMs = Math.min(this.readBackTo, now);
    this.readBackTo = from;
    const answer = await this.read({ fromUnixMs: from, toUnixMs });
    // Nobody looks any more, or someone looks anew.
    if (watched !== this.watched) return;
    const merged = new Map<number, PerfHistoryBucket>();
    for (const bucket of answer?.buckets ?? []) {
      const { frame } = bucket;
      merged.set(bucket.bucketStartUnixMs, frame ? { ...bucket, frame: healFramePoint(frame) } : bucket);
    }
    for (const [start, part] of watched) mergeInto(merged, start, part);
    const inOrder = [...merged.values()].sort(
      (left, right) => left.bucketStartUnixMs - right.bucketStartUnixMs,
    );
    watched.clear();
    for (const bucket of inferMissingCeilings(inOrder)) watched.set(bucket.bucketStartUnixMs, bucket);
    this.publish(answer?.droppedCorruptLines);
  }

  private async read(request: PerfHistoryReadRequest): Promise<PerfHistoryReadResult | undefined> {
    this.runningReads += 1;
    try {
      return await this.host.readPerfHistory?.(request);
    } catch {
      // What the window has measured itself is shown all the same.
      return undefined;
    } finally {
      this.runningReads -= 1;
    }
  }

  private publish(droppedCorruptLines = this.store.get().droppedCorruptLines): void {
    clearTimeout(this.publishTimer);
    this.publishTimer = undefined;
    if (!this.watched) return;
    this.store.set({
      buckets: [...this.watched.values()],
      isLoaded: this.runningReads === 0,
      droppedCorruptLines,
    });
  }
}
