import { createReadStream } from 'node:fs';
import { appendFile, mkdir, stat } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type {
  PerfHistoryAppendResult,
  PerfHistoryBucket,
  PerfHistoryReadRequest,
  PerfHistoryReadResult,
} from '../../../shared/api/perf_history';
import { isMissing, replaceFile } from '../../common/replace_file';
import { PackedBuckets } from './packed_buckets';
import { mergePerfHistoryLine, parsePerfHistoryLine } from './perf_history_line';

const FILE_NAME = 'perf_history.jsonl';
/** 7 days. */
const PERF_HISTORY_RETENTION_MS = 604_800_000;
const PERF_HISTORY_MAX_RETURNED_BUCKETS = 100_000;
const PERF_HISTORY_MAX_BYTES = 64 * 1024 * 1024;
/** Of the largest size: a file that is full up to the last line would be written anew for each further one. */
const KEPT_SHARE = 7 / 8;
const PERF_HISTORY_COMPACT_INTERVAL_APPENDS = 360;
const PERF_HISTORY_STARTUP_COMPACT_DUP_THRESHOLD = 500;
/** The bytes that are read at a stretch, so that a long history never holds the host up. */
const READ_BYTES = 256 * 1024;

interface PerfHistoryOptions {
  dataDir: string;
  now?: () => number;
  compactIntervalAppends?: number;
  maxBytes?: number;
}

const lineOf = (bucket: PerfHistoryBucket): string => `${JSON.stringify(bucket)}\n`;
const startOf = ({ bucketStartUnixMs }: PerfHistoryBucket): number => bucketStartUnixMs;

function parseLine(line: string): PerfHistoryBucket | undefined {
  try {
    return parsePerfHistoryLine(JSON.parse(line));
  } catch {
    return undefined;
  }
}

async function* readLines(file: string): AsyncIterable<string[]> {
  let rest = '';
  for await (const chunk of createReadStream(file, { encoding: 'utf8', highWaterMark: READ_BYTES })) {
    const lines = (rest + chunk).split('\n');
    rest = lines.pop() ?? '';
    yield lines;
  }
  yield [rest];
}

/** A text for each hour. */
function* writeHours(buckets: PackedBuckets, from: number): Iterable<string> {
  for (const hour of buckets.listHours(from)) yield hour.map(lineOf).join('');
}

/**
 * The performance history of all windows: one JSON line for each bucket of time. Changes are added at the
 * end of the file, where the last line of a bucket holds; now and then the file is written anew without the
 * others. Whatever is asked of the store happens in turn.
 */
export class PerfHistoryStore {
  readonly file: string;
  private readonly now: () => number;
  private readonly compactIntervalAppends: number;
  private readonly maxBytes: number;
  private isLoaded = false;
  private buckets = new PackedBuckets();
  private droppedCorruptLines = 0;
  private uncompactedAppends = 0;
  private diskBytes = 0;
  private lastWork: Promise<unknown> = Promise.resolve();

  constructor(options: PerfHistoryOptions) {
    this.file = resolve(options.dataDir, 'logs', FILE_NAME);
    this.now = options.now ?? Date.now;
    this.compactIntervalAppends = options.compactIntervalAppends ?? PERF_HISTORY_COMPACT_INTERVAL_APPENDS;
    this.maxBytes = options.maxBytes ?? PERF_HISTORY_MAX_BYTES;
  }

  /** Takes what a page sends. A failure is only logged: no window can do anything about it. */
  async appendBatch(buckets: unknown): Promise<PerfHistoryAppendResult> {
    const counts = { appended: 0, replaced: 0, droppedInvalid: 0 };
    if (!Array.isArray(buckets) || buckets.length === 0) return counts;
    return this.follow(async () => {
      try {
        await this.ensureLoaded();
        const lines: string[] = [];
        for (const value of buckets) {
          const incoming = parsePerfHistoryLine(value);
          if (!incoming || startOf(incoming) < this.oldestStart) {
            counts.droppedInvalid += 1;
            continue;
          }
          const known = this.buckets.get(startOf(incoming));
          const bucket = known ? mergePerfHistoryLine(known, incoming) : incoming;
          counts[known ? 'replaced' : 'appended'] += 1;
          this.buckets.set(bucket);
          lines.push(lineOf(bucket));
        }
        if (lines.length > 0) await this.appendLines(lines.join(''));
        this.buckets.dropBefore(this.oldestStart);
        const isDue = this.uncompactedAppends >= this.compactIntervalAppends;
        if (isDue || this.diskBytes > this.maxBytes) await this.atomicCompact();
        return counts;
      } catch (error) {
        console.warn('[PERF_HISTORY_APPEND_FAILED]', error);
        return { appended: 0, replaced: 0, droppedInvalid: 0 };
      }
    });
  }

  read({ fromUnixMs, toUnixMs }: PerfHistoryReadRequest): Promise<PerfHistoryReadResult> {
    return this.follow(async () => {
      try {
        await this.ensureLoaded();
        const requestedEnd = toUnixMs ?? this.now();
        const requestedStart = fromUnixMs ?? requestedEnd - PERF_HISTORY_RETENTION_MS;
        const start = Math.max(requestedStart, this.oldestStart);
        const end = Math.max(requestedEnd, start);
        const matches: PerfHistoryBucket[] = [];
        for (const hour of this.buckets.listHours(start, end)) {
          matches.push(...hour);
          await nextTurn();
        }
        const truncated = Math.max(0, matches.length - PERF_HISTORY_MAX_RETURNED_BUCKETS);
        return {
          buckets: matches.slice(truncated),
          droppedCorruptLines: this.droppedCorruptLines,
          truncated,
          clampedFromByMs: start - requestedStart,
        };
      } catch (error) {
        console.warn('[PERF_HISTORY_READ_FAILED]', error);
        return { buckets: [], droppedCorruptLines: 0, truncated: 0, clampedFromByMs: 0 };
      }
    });
  }

  /** Writes an existing file anew. Only for the one instance of the host: a second one would lose lines. */
  compactOnStartup(): Promise<void> {
    return this.follow(async () => {
      try {
        await this.ensureLoaded(true);
      } catch (error) {
        console.warn('[PERF_HISTORY_COMPACT_FAILED]', error);
      }
    });
  }

  /** Completes when everything asked so far is done. */
  async flush(): Promise<void> {
    await this.lastWork;
  }

  private get oldestStart(): number {
    return this.now() - PERF_HISTORY_RETENTION_MS;
  }

  private follow<Answer>(work: () => Promise<Answer>): Promise<Answer> {
    const answer = this.lastWork.then(work);
    this.lastWork = answer;
    return answer;
  }

  /** A file that exists but can't be read fails every request, and stays as it is until it can. */
  private async ensureLoaded(compacts = false): Promise<void> {
    if (this.isLoaded) return;
    let surplusLines = 0;
    try {
      this.diskBytes = (await stat(this.file)).size;
      surplusLines = await this.parse(readLines(this.file));
    } catch (error) {
      if (!isMissing(error)) throw error;
      this.isLoaded = true;
      return;
    }
    this.isLoaded = true;
    const [firstHour = []] = this.buckets.listHours();
    const hasWaste =
      this.droppedCorruptLines > 0 ||
      surplusLines >= PERF_HISTORY_STARTUP_COMPACT_DUP_THRESHOLD ||
      this.diskBytes > this.maxBytes ||
      firstHour.some((bucket) => startOf(bucket) < this.oldestStart);
    if (!compacts && !hasWaste) return;
    try {
      await this.atomicCompact();
    } catch (error) {
      console.warn('[PERF_HISTORY_LOAD_FAILED]', error);
    }
  }

  /** Answers how many valid lines a later one of the same bucket made needless. */
  private async parse(slices: AsyncIterable<string[]>): Promise<number> {
    const buckets = new PackedBuckets();
    let surplusLines = 0;
    let corruptLines = 0;
    for await (const lines of slices) {
      for (const line of lines.filter((text) => text.trim() !== '')) {
        const bucket = parseLine(line);
        if (!bucket) {
          corruptLines += 1;
          continue;
        }
        const known = buckets.get(startOf(bucket));
        if (known) surplusLines += 1;
        buckets.set(known ? mergePerfHistoryLine(known, bucket) : bucket);
      }
    }
    this.buckets = buckets;
    this.droppedCorruptLines = corruptLines;
    return surplusLines;
  }

  private async appendLines(lines: string): Promise<void> {
    try {
      await mkdir(dirname(this.file), { recursive: true });
      await appendFile(this.file, lines);
    } catch (error) {
      // Half a line may be there, which would spoil the next one: only a new file is sure to be whole.
      this.uncompactedAppends = this.compactIntervalAppends;
      throw error;
    }
    this.diskBytes += Buffer.byteLength(lines);
    this.uncompactedAppends += 1;
  }

  /** Keeps the newest buckets that the file has room for, in any case the very newest. */
  private async atomicCompact(): Promise<void> {
    const sizes: [start: number, bytes: number][] = [];
    for (const hour of this.buckets.listHours(this.oldestStart)) {
      for (const bucket of hour) sizes.push([startOf(bucket), Buffer.byteLength(lineOf(bucket))]);
      await nextTurn();
    }
    let [oldest = this.now(), bytes = 0] = sizes.pop() ?? [];
    for (const [start, size] of sizes.reverse()) {
      if (bytes + size > this.maxBytes * KEPT_SHARE) break;
      bytes += size;
      oldest = start;
    }
    await replaceFile(this.file, writeHours(this.buckets, oldest));
    this.buckets.dropBefore(oldest);
    this.diskBytes = bytes;
    this.uncompactedAppends = 0;
  }
}
