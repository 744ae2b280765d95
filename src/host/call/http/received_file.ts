import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { HttpFailure } from './http_get';

/** For what belongs to the application, where nobody has said how long it is. */
export const MOST_PACKAGE_BYTES = 2 * 1024 ** 3;

interface ReceivedFile {
  bytes: number;
  sha256: string;
}

interface Receiving {
  /** A longer body fails, whatever its sender has said of it. */
  mostBytes: number;
  /** Hears of every chunk how much is there. */
  onBytes(bytes: number): void;
}

/** Streams a body into a file and tells what arrived. A body that breaks off or is too long leaves no file. */
export async function receiveFile(
  body: Readable,
  file: string,
  { mostBytes, onBytes }: Receiving,
): Promise<ReceivedFile> {
  const digest = createHash('sha256');
  const target = createWriteStream(file);
  let bytes = 0;
  try {
    await pipeline(
      body,
      async function* (chunks: AsyncIterable<Buffer>) {
        for await (const chunk of chunks) {
          digest.update(chunk);
          bytes += chunk.length;
          if (bytes > mostBytes) throw new HttpFailure('size', String(mostBytes));
          onBytes(bytes);
          yield chunk;
        }
      },
      target,
    );
  } catch (error) {
    // The file may still be about to be made.
    if (!target.closed) await new Promise<void>((resolve) => target.once('close', resolve));
    await rm(file, { force: true });
    throw error;
  }
  return { bytes, sha256: digest.digest('hex') };
}
