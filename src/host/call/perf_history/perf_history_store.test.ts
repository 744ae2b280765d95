/*
 * Runs the store against a real file in a fresh temporary directory, with a clock that stands
 * still, so that ages and limits come out the same each time. Batches and files are built from
 * small helpers, and the outcome is checked both in the store's answers and in the lines on disk.
 * Several tests lean on the fact that loading or appending may itself write the file anew before
 * the answer comes.
 */
import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PerfHistoryStore } from './perf_history_store';

const DAY = 86_400_000;
const now = 100 * DAY;
/**
 * A multiple of 10,000, as the steps between the buckets below are; a start that is 1 ms off
 * counts as invalid.
 */
const start = now - 60_000;

let dataDir: string;
let file: string;
beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), 'history-'));
  file = join(dataDir, 'logs/perf_history.jsonl');
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(dataDir, { recursive: true, force: true });
});

const openStore = (compactIntervalAppends?: number) =>
  new PerfHistoryStore({ dataDir, now: () => now, compactIntervalAppends });

const frame = { avgFps: 58, maxFrameMs: 40, dropRatio: 0.3, tier: 'orange' };
const point = { pid: 7, cpuPercent: 1, idleWakeupsPerSecond: 2, memoryMb: 3 };
const slow = (maxDurationMs: number) => ({ maxDurationMs, degraded: false });
const bucket = (bucketStartUnixMs: number, parts: object) => ({ version: 1, bucketStartUnixMs, ...parts });
const storedLines = () =>
  readFileSync(file, 'utf8')
    .split('\n')
    .filter(Boolean)
    .map((line) => JSON.parse(line));

test('a file with broken, repeated and old lines is read for what it is worth, and written anew', async () => {
  mkdirSync(join(dataDir, 'logs'));
  const lines = [
    bucket(start + 10_000, { process: { processes: [] } }),
    bucket(start, { frame: { ...frame, frames: 9.6, unknown: 1 }, daemon: slow(5) }),
    bucket(now - 8 * DAY, { daemon: slow(1) }),
    bucket(start + 1, { daemon: slow(1) }),
    bucket(start + 20_000, {}),
    { ...bucket(start + 20_000, { daemon: slow(1) }), version: 2 },
    bucket(start + 20_000, { process: { processes: [point, { ...point, memoryMb: 'x' }] } }),
    // The miscounted frames of an earlier version.
    bucket(start + 30_000, { frame: { ...frame, dropRatio: 0.5 } }),
    bucket(start, { daemon: slow(6) }),
  ].map((line) => JSON.stringify(line));
  // The last line breaks off in the middle, as after an interrupted write. It is one of five
  // corrupt lines, with the start off the grid, the bucket without parts, version 2 and the faulty
  // process. The blank line isn't counted, nor is the bucket of 8 days ago, which is valid but too
  // old.
  writeFileSync(file, `${lines.join('\n')}\n\n{"version":1,"bucketSta`);

  const own = { bucketStartUnixMs: start, frames: 10, sampleDurationMs: 0 };
  // The ratio of 0.5 at 58 frames per second is taken for a miscount and becomes 0.033. The line
  // has no counts, so frames is 0.
  const healed = { ...own, bucketStartUnixMs: start + 30_000, frames: 0, ceilingFps: 60 };
  const buckets = [
    bucket(start, { frame: { ...frame, ...own }, daemon: { bucketStartUnixMs: start, ...slow(6) } }),
    bucket(start + 10_000, { process: { bucketStartUnixMs: start + 10_000, processes: [] } }),
    bucket(start + 30_000, { frame: { ...frame, ...healed, dropRatio: 0.033, tier: 'none' } }),
  ];
  const answer = await openStore().read({ fromUnixMs: now - 30 * DAY, toUnixMs: now });
  // 30 days are asked for and 7 are kept, so the start moves by 23.
  expect(answer).toEqual({ buckets, droppedCorruptLines: 5, truncated: 0, clampedFromByMs: 23 * DAY });
  // Reading alone has rewritten the file, because corrupt lines were found while loading.
  expect(storedLines()).toEqual(buckets);
  expect(readdirSync(join(dataDir, 'logs'))).toEqual(['perf_history.jsonl']);
});

test('appended buckets are merged, added as lines and compacted at times', async () => {
  const store = openStore(3);
  expect(await store.appendBatch([bucket(start + 1, {})])).toMatchObject({ droppedInvalid: 1 });
  // A batch without a valid bucket writes nothing, so not even the logs directory appears.
  expect(readdirSync(dataDir)).toEqual([]);
  // Exactly 7 days old is still kept; the bucket 10 seconds older is dropped.
  const oldest = now - 7 * DAY;
  // Neither call waits for the other. The second must still find the first one's bucket, which
  // holds only because the store works in turn.
  const answers = await Promise.all([
    store.appendBatch([bucket(start, { frame }), bucket(oldest, { daemon: slow(1) })]),
    store.appendBatch([bucket(start, { daemon: slow(2) }), bucket(oldest - 10_000, { daemon: slow(1) })]),
  ]);
  expect(answers).toEqual([
    { appended: 2, replaced: 0, droppedInvalid: 0 },
    { appended: 0, replaced: 1, droppedInvalid: 1 },
  ]);
  // The slice skips version and bucketStartUnixMs. The merged bucket is added as a full line, and
  // its first line stays until the file is compacted.
  expect(storedLines().map((line) => [line.bucketStartUnixMs, Object.keys(line).slice(2)])).toEqual([
    [start, ['frame']],
    [oldest, ['daemon']],
    [start, ['frame', 'daemon']],
  ]);
  // The third append that writes lines reaches the interval of 3, so the file is now sorted and
  // has one line for each bucket.
  await store.appendBatch([bucket(start, { daemon: slow(3) })]);
  const { buckets } = await store.read({});
  expect(storedLines()).toEqual(buckets);
  expect(buckets.map((line) => line.daemon?.maxDurationMs)).toEqual([1, 3]);
});

test('a full file loses its oldest lines, and then has room for some more', async () => {
  // A rewrite keeps at most 7/8 of the limit, here 7000 bytes. At about 123 bytes a line that is
  // some 56 lines, which leaves room for nine more before the next rewrite.
  const store = new PerfHistoryStore({ dataDir, now: () => now, maxBytes: 8000 });
  const oldest = new Set<number>();
  for (let count = 0; count < 100; count += 1) {
    await store.appendBatch([bucket(now - 1_000_000 + count * 10_000, { daemon: slow(count) })]);
    expect(statSync(file).size).toBeLessThanOrEqual(8000);
    oldest.add(storedLines()[0]?.daemon.maxDurationMs);
  }
  expect(storedLines().at(-1)?.daemon.maxDurationMs).toBe(99);
  // Were the file filled to the limit each time, nearly every later batch would move the oldest
  // line, giving far more than 12 different ones.
  expect(oldest.size).toBeLessThan(12);
});

test('the start of the host writes an existing file anew, and creates none', async () => {
  await openStore().compactOnStartup();
  expect(readdirSync(dataDir)).toEqual([]);
  const line = bucket(start, { daemon: { bucketStartUnixMs: start, ...slow(1) } });
  mkdirSync(join(dataDir, 'logs'));
  for (let count = 0; count < 2; count += 1) appendFileSync(file, `${JSON.stringify(line)}\n`);
  // One repeated line is far below the threshold for a rewrite while loading, so only the call at
  // startup brings it about.
  await openStore().compactOnStartup();
  expect(storedLines()).toEqual([line]);
});

test('a history that cannot be read now is left alone and read later', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // A directory in the file's place exists but can't be read as a file, which differs from a
  // missing history: the store must not start an empty one.
  mkdirSync(file, { recursive: true });
  const store = openStore();
  expect(await store.appendBatch([bucket(start, { frame })])).toEqual({
    appended: 0,
    replaced: 0,
    droppedInvalid: 0,
  });
  rmSync(file, { recursive: true });
  writeFileSync(file, `${JSON.stringify(bucket(start, { daemon: slow(1) }))}\n`);
  // The same store tries to load again, since the failed attempt didn't mark it as loaded. The
  // frame joins the daemon figures from the file instead of replacing them.
  await store.appendBatch([bucket(start, { frame })]);
  expect(Object.keys((await store.read({})).buckets[0] ?? {}).slice(2)).toEqual(['frame', 'daemon']);
});
