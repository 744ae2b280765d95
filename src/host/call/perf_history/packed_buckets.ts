import { deflateRawSync, inflateRawSync } from 'node:zlib';
import type { PerfHistoryBucket } from '../../../shared/api/perf_history';
import { HOUR_MS } from '../../../shared/durations';

/** New buckets belong to the present hour; late ones to the hour before. */
const OPEN_HOURS = 2;

type Hour = Map<number, PerfHistoryBucket>;

const hourOf = (unixMs: number): number => Math.floor(unixMs / HOUR_MS) * HOUR_MS;

/** Buckets by their time. A week of them would take hundreds of megabytes, so all but the latest hours are packed. */
export class PackedBuckets {
  /** The one that was opened last stands last. */
  private readonly openHours = new Map<number, Hour>();
  private readonly packedHours = new Map<number, Buffer>();

  get(start: number): PerfHistoryBucket | undefined {
    return this.openHour(hourOf(start)).get(start);
  }

  set(bucket: PerfHistoryBucket): void {
    this.openHour(hourOf(bucket.bucketStartUnixMs)).set(bucket.bucketStartUnixMs, bucket);
  }

  /** Hour by hour, each in its order; both ends belong to the time. */
  *listHours(from = 0, to = Number.POSITIVE_INFINITY): Iterable<PerfHistoryBucket[]> {
    const hours = [...this.openHours.keys(), ...this.packedHours.keys()].sort(
      (first, second) => first - second,
    );
    for (const hour of hours) {
      if (hour + HOUR_MS <= from || hour > to) continue;
      yield [...this.readHour(hour).values()]
        .filter(({ bucketStartUnixMs: start }) => start >= from && start <= to)
        .sort((first, second) => first.bucketStartUnixMs - second.bucketStartUnixMs);
    }
  }

  dropBefore(start: number): void {
    for (const hours of [this.openHours, this.packedHours])
      for (const hour of hours.keys()) if (hour + HOUR_MS <= start) hours.delete(hour);
  }

  private readHour(hour: number): Hour {
    const packed = this.packedHours.get(hour);
    if (!packed) return this.openHours.get(hour) ?? new Map();
    const buckets: PerfHistoryBucket[] = JSON.parse(inflateRawSync(packed).toString());
    return new Map(buckets.map((bucket) => [bucket.bucketStartUnixMs, bucket]));
  }

  private openHour(hour: number): Hour {
    const known = this.openHours.get(hour);
    if (known) return known;
    const opened = this.readHour(hour);
    this.packedHours.delete(hour);
    this.openHours.set(hour, opened);
    const [oldest] = this.openHours;
    if (this.openHours.size > OPEN_HOURS && oldest) {
      this.openHours.delete(oldest[0]);
      this.packedHours.set(oldest[0], deflateRawSync(JSON.stringify([...oldest[1].values()]), { level: 1 }));
    }
    return opened;
  }
}
