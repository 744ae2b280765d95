import { createHash } from 'node:crypto';
import { readFileSync, rmSync, statSync } from 'node:fs';
import { isRecord } from '../../shared/api/json_record';
import { HOUR_MS } from '../../shared/durations';
import { sum } from '../../shared/sum';
import { followUp } from './follow_up';
import { JsonFile, type OnDamaged, setAside, tellOfReplacement } from './json_file';
import { keepReplacement, SET_ASIDE_ENDING } from './known_file';
import { LineFile } from './line_file';

export const CHANGES_ENDING = '.changes.jsonl';

/** Up to here a document is written as fast as a line. */
const SHORT_DOCUMENT = 16 * 1024;

/** An earlier version that is started again knows nothing of newer changes. */
const LONGEST_BESIDE_MS = HOUR_MS;
/** Removed records are still in the document until then. */
const REMOVED_BESIDE_MS = 10_000;

interface Growth<Value, Change> {
  isValue(candidate: unknown): candidate is Value;
  createFirst(): Value;
  isChange(candidate: unknown): candidate is Change;
  /** Makes a new value and leaves the one before as it was. */
  apply(value: Value, changes: readonly Change[]): Value;
  /** The same for changes that stand beside a document which an earlier version may have changed since. */
  applyFound?(value: Value, changes: readonly Change[]): Value;
  /** Whether it takes something away for good. */
  isRemoval?(change: Change): boolean;
  onDamaged?: OnDamaged;
}

/** Those that have changes beside them, and until when. The one comes first that got its changes first. */
const untidy = new Map<{ tidy(): void }, number>();

/**
 * A document that may grow long. Its changes are added to a file beside it. They are worked into the document once they
 * are as long as that, and when the daemon ends: earlier versions know nothing of them.
 */
export class GrowingFile<Value, Change extends object> extends JsonFile<Value> {
  private readonly changes: LineFile;
  private dueBytes = 0;

  constructor(
    path: string,
    private readonly growth: Growth<Value, Change>,
  ) {
    super(path, growth.isValue, growth.createFirst, growth.onDamaged);
    this.changes = new LineFile(changesPathOf(path));
    const { records, isDamaged } = this.changes.read();
    if (isDamaged) setAside(this.changes.path, growth.onDamaged);
    const last = records.at(-1);
    if (isRecord(last) && last.becomes !== undefined && last.becomes === hashOfFile(path)) {
      // The daemon ended before it could remove them.
      this.changes.clear();
      return;
    }
    if (records.length > 0) {
      const isWhole = !isDamaged && !this.isNew;
      const apply = (isWhole && growth.applyFound) || growth.apply;
      this.current = apply(this.current, records.filter(growth.isChange));
    }
    if (isDamaged) followUp(() => this.replace(this.current));
    else if (this.changes.exists) this.tidyWithin(REMOVED_BESIDE_MS);
  }

  change(change: Change): void {
    const next = this.growth.apply(this.current, [change]);
    const isShort = this.storedLength <= SHORT_DOCUMENT && !this.changes.exists;
    if (isShort || this.known.isReplaced() || this.changes.isReplaced()) {
      this.replace(next);
      return;
    }
    this.changes.append(change);
    this.tidyWithin(this.growth.isRemoval?.(change) ? REMOVED_BESIDE_MS : LONGEST_BESIDE_MS);
    this.current = next;
    if (this.changes.bytes < Math.max(this.storedLength, this.dueBytes)) return;
    // A tidying that fails, as on a full disk, isn't tried again with each further change.
    this.dueBytes = 2 * this.changes.bytes;
    followUp(() => this.tidy());
  }

  override replace(value: Value): void {
    const text = `${JSON.stringify(value)}\n`;
    const areReplaced = this.changes.isReplaced();
    const keptChanges = areReplaced ? keepReplacement(this.changes.path) : undefined;
    // Or they would be made once more if the daemon ended before they are gone.
    if (this.changes.exists && !areReplaced) this.changes.append({ becomes: hashOf(text) });
    const keptAs = this.write(value, text);
    if (this.changes.exists || areReplaced) this.changes.clear();
    this.dueBytes = 0;
    untidy.delete(this);
    tellOfReplacement(keptAs ?? keptChanges);
  }

  tidy(): void {
    if (this.changes.exists) this.replace(this.current);
  }

  private tidyWithin(durationMs: number): void {
    const dueAt = performance.now() + durationMs;
    untidy.set(this, Math.min(untidy.get(this) ?? dueAt, dueAt));
  }

  /** For one that is opened anew when it is needed again. */
  close(): void {
    followUp(() => this.tidy());
    untidy.delete(this);
  }

  /** Deletes it. */
  remove(): void {
    untidy.delete(this);
    removeGrowingFile(this.path);
  }
}

/** Works all changes into their documents, as far as there is time: the others are read where they stand. */
export function tidyGrowingFiles(timeLimitMs: number): void {
  const endsAt = performance.now() + timeLimitMs;
  for (const file of untidy.keys()) {
    if (performance.now() > endsAt) return;
    followUp(() => file.tidy());
  }
}

/** To be called every few seconds. One at a time: a long one takes as long as some answers. */
export function tidyDueFile(): void {
  const now = performance.now();
  const [file] = [...untidy].find(([, dueAt]) => dueAt <= now) ?? [];
  if (!file) return;
  // A tidying that fails, as on a full disk, isn't tried again at once.
  untidy.set(file, now + LONGEST_BESIDE_MS);
  followUp(() => file.tidy());
}

const changesPathOf = (path: string): string => path.replace(/\.json$/, CHANGES_ENDING);

/** The document's size on the disk; 0 before its first change. */
export const bytesOfGrowingFile = (path: string): number =>
  sum([path, changesPathOf(path)].map((part) => statSync(part, { throwIfNoEntry: false })?.size ?? 0));

export function removeGrowingFile(path: string): void {
  for (const part of [path, changesPathOf(path)]) {
    for (const name of [part, part + SET_ASIDE_ENDING]) rmSync(name, { force: true });
  }
}

const hashOf = (content: string | Buffer): string => createHash('sha256').update(content).digest('hex');

function hashOfFile(path: string): string | null {
  try {
    return hashOf(readFileSync(path));
  } catch {
    return null;
  }
}
