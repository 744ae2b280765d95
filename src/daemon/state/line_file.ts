import {
  closeSync,
  constants,
  fsyncSync,
  ftruncateSync,
  mkdirSync,
  openSync,
  readFileSync,
  rmSync,
  writeSync,
} from 'node:fs';
import { dirname } from 'node:path';
import { crc32 } from 'node:zlib';
import { hasErrorCode } from '../common/process_state';
import { followUp } from './follow_up';
import { KnownFile } from './known_file';

interface Lines {
  /** The oldest first. */
  records: unknown[];
  /** A line before the last can't be read: no crash leaves that behind. */
  isDamaged: boolean;
}

/** Records that are only added, each on a line of its own. What a crash leaves of the last one is dropped. */
export class LineFile {
  /** Up to the end of the last whole line. What stands behind it goes with the next one. */
  private wholeBytes = 0;
  private isThere = false;
  /** By its whole lines. */
  private readonly known: KnownFile;

  constructor(readonly path: string) {
    this.known = new KnownFile(path, () => {
      const found = new LineFile(path);
      found.read();
      return found.known.checksum;
    });
  }

  get bytes(): number {
    return this.wholeBytes;
  }

  /** Whether the disk holds anything of it, also what is of no use any more. */
  get exists(): boolean {
    return this.isThere;
  }

  isReplaced(): boolean {
    return this.known.isReplaced();
  }

  read(): Lines {
    const lines: Lines = { records: [], isDamaged: false };
    let content: Buffer;
    try {
      content = readFileSync(this.path);
    } catch (error) {
      if (hasErrorCode(error, 'ENOENT')) return lines;
      throw error;
    }
    this.isThere = true;
    for (let start = 0, end = content.indexOf('\n'); end >= 0; end = content.indexOf('\n', start)) {
      const isLast = end + 1 === content.length;
      try {
        lines.records.push(JSON.parse(content.toString('utf8', start, end)));
        this.wholeBytes = end + 1;
      } catch {
        lines.isDamaged ||= !isLast;
      }
      start = end + 1;
    }
    this.known.note(crc32(content.subarray(0, this.wholeBytes)));
    return lines;
  }

  /** Adds a record, which is on the disk afterwards; when that fails, nothing of it is. */
  append(record: object): void {
    const line = Buffer.from(`${JSON.stringify(record)}\n`);
    mkdirSync(dirname(this.path), { recursive: true });
    const file = openSync(this.path, constants.O_RDWR | constants.O_CREAT, 0o600);
    this.isThere = true;
    const checksum = crc32(line, this.wholeBytes > 0 ? this.known.checksum : undefined);
    try {
      ftruncateSync(file, this.wholeBytes);
      for (let written = 0; written < line.length; ) {
        written += writeSync(file, line, written, line.length - written, this.wholeBytes + written);
      }
      fsyncSync(file);
      this.wholeBytes += line.length;
    } catch (error) {
      followUp(() => ftruncateSync(file, this.wholeBytes));
      // An empty one would count as what somebody else has put there.
      if (this.wholeBytes === 0) this.clear();
      throw error;
    } finally {
      closeSync(file);
    }
    this.known.note(checksum);
  }

  /** Never fails: what stays goes with the next record. */
  clear(): void {
    this.wholeBytes = 0;
    followUp(() => {
      rmSync(this.path, { force: true });
      this.isThere = false;
      this.known.note();
    });
  }
}
