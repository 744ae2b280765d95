import { atom, onStop, readonlyType } from 'nanostores';
import {
  PERF_HISTORY_BUCKET_MS,
  type PerfHistoryBucket,
  type PerfHistoryReadRequest,
  type PerfHistoryReadResult,
} from '../../../../shared/api/perf_history';
import { mergeBucket, type PerfBucketPart } from './bucket_parts';
import { condenseHistory } from './condense_history';
import { healFramePoint, inferMissingCeilings } from './frame_ceilings';

/** 30 days; the host keeps less. */
const LONGEST_READ_MS = 720 * 3_600_000;
/** Several for each place that a chart has. A longer time is shown with longer ones. */
const SHOWN_BUCKETS = 2880;
/** As much as the page can take in without a pause that the user notices. */
const READ_AT_ONCE_MS = 3 * 3_600_000;
const PUBLISH_INTERVAL_MS = 2000;

export interface PerfHistoryReader {
  readPerfHistory?(request: PerfHistoryReadRequest): Promise<PerfHistoryReadResult>;
}

interface ShownBuckets {
  /** In their order. */
  buckets: readonly PerfHistoryBucket[];
  isLoaded: boolean;
  droppedCorruptLines: number;
}

interface View {
  buckets: Map<number, PerfHistoryBucket>;
  isLoaded: boolean;
  droppedCorruptLines: number;
}

const nothingShown: ShownBuckets = { buckets: [], isLoaded: false, droppedCorruptLines: 0 };

/** The history of one period while someone looks at it: what the host has kept, and what is being measured. */
export class ShownHistory {
  private readonly store = atom(nothingShown);
  readonly shown = readonlyType(this.store);
  private view: View | undefined;
  private publishTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly host: PerfHistoryReader,
    /** The buckets that the host hasn't got yet. */
    private readonly listPending: () => Iterable<PerfHistoryBucket>,
  ) {
    onStop(this.store, () => this.store.set(nothingShown));
  }

  /** Takes what the window measures. */
  add(start: number, part: PerfBucketPart): void {
    if (!this.view) return;
    mergeBucket(this.view.buckets, start, part);
    this.publishSoon();
  }

  /** Follows a period, until the answer is called. */
  watch(fromUnixMs: number, toUnixMs: number): () => void {
    const view: View = { buckets: new Map(), isLoaded: false, droppedCorruptLines: 0 };
    for (const bucket of this.listPending()) mergeBucket(view.buckets, bucket.bucketStartUnixMs, bucket);
    this.view = view;
    void this.load(view, fromUnixMs, toUnixMs);
    return () => {
      if (this.view !== view) return;
      this.view = undefined;
      clearTimeout(this.publishTimer);
      this.publishTimer = undefined;
    };
  }

  /** Reads piece by piece, the latest first. */
  private async load(view: View, fromUnixMs: number, toUnixMs: number): Promise<void> {
    const now = Date.now();
    const first = Math.max(fromUnixMs, now - LONGEST_READ_MS);
    let end = Math.min(toUnixMs, now);
    const factor = Math.max(1, Math.ceil((end - first) / (SHOWN_BUCKETS * PERF_HISTORY_BUCKET_MS)));
    while (end > first) {
      const start = Math.max(first, end - READ_AT_ONCE_MS);
      const answer = await this.read({ fromUnixMs: start, toUnixMs: end });
      if (this.view !== view) return;
      if (!answer) break;
      this.takeIn(view, answer, factor * PERF_HISTORY_BUCKET_MS);
      // The host has nothing older.
      if (answer.clampedFromByMs > 0) break;
      end = start - 1;
    }
    view.isLoaded = true;
    this.publish();
  }

  private async read(request: PerfHistoryReadRequest): Promise<PerfHistoryReadResult | undefined> {
    try {
      return await this.host.readPerfHistory?.(request);
    } catch {
      // The window's own measurements are shown all the same.
      return undefined;
    }
  }

  private takeIn(
    view: View,
    { buckets, droppedCorruptLines }: PerfHistoryReadResult,
    lengthMs: number,
  ): void {
    const healed = buckets.map((bucket) =>
      bucket.frame ? { ...bucket, frame: healFramePoint(bucket.frame) } : bucket,
    );
    for (const bucket of condenseHistory(inferMissingCeilings(healed), lengthMs)) {
      const { bucketStartUnixMs: start } = bucket;
      // The window's own figures are the newer ones.
      view.buckets.set(start, { ...bucket, ...view.buckets.get(start) });
    }
    view.droppedCorruptLines = droppedCorruptLines;
    this.publishSoon();
  }

  private publishSoon(): void {
    this.publishTimer ??= setTimeout(() => this.publish(), PUBLISH_INTERVAL_MS);
  }

  private publish(): void {
    clearTimeout(this.publishTimer);
    this.publishTimer = undefined;
    if (!this.view) return;
    const { buckets, isLoaded, droppedCorruptLines } = this.view;
    this.store.set({
      buckets: [...buckets.values()].sort((left, right) => left.bucketStartUnixMs - right.bucketStartUnixMs),
      isLoaded,
      droppedCorruptLines,
    });
  }
}
