import {
  PERF_HISTORY_BUCKET_MS,
  type PerfHistoryAppendRequest,
  type PerfHistoryBucket,
  perfHistoryBucketStart,
} from '../../../../shared/api/perf_history';
import { mergeBucket, type PerfBucketPart } from './bucket_parts';

const BATCH_BUCKETS = 30;
const FLUSH_DELAY_MS = 50;

export interface PerfHistoryWriter {
  appendPerfHistoryBatch?(request: PerfHistoryAppendRequest): Promise<void>;
}

/** Sends what the window measures to the host, which keeps it: a few records, once in ten seconds at most. */
export class PerfHistory {
  private readonly pending = new Map<number, PerfHistoryBucket>();
  private flushTimer: ReturnType<typeof setTimeout> | undefined;
  private isFlushing = false;
  private isStopped = false;

  constructor(
    private readonly host: PerfHistoryWriter,
    /** Brings in what was counted in the stretches of time that have ended. */
    private readonly finishEndedParts: (now: number) => void,
  ) {}

  listPending = (): Iterable<PerfHistoryBucket> => this.pending.values();

  /** Takes a part in place of an earlier one of the same time. */
  queue(start: number, part: PerfBucketPart): void {
    if (!this.host.appendPerfHistoryBatch) return;
    mergeBucket(this.pending, start, part);
    this.scheduleFlush();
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
    if (batch.length > 0) await this.send(batch);
    if (this.pending.size > 0) this.scheduleFlush();
  }

  stop(): void {
    this.isStopped = true;
    clearTimeout(this.flushTimer);
    void this.flush(true);
  }

  private async send(batch: PerfHistoryBucket[]): Promise<void> {
    this.isFlushing = true;
    for (const { bucketStartUnixMs } of batch) this.pending.delete(bucketStartUnixMs);
    try {
      await this.host.appendPerfHistoryBatch?.({ buckets: batch });
    } catch {
      // Figures that have come in since are newer.
      for (const bucket of batch) {
        const { bucketStartUnixMs: start } = bucket;
        this.pending.set(start, { ...bucket, ...this.pending.get(start) });
      }
    }
    this.isFlushing = false;
  }
}
