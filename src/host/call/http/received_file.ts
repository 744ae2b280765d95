import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';

interface ReceivedFile {
  bytes: number;
  sha256: string;
}

/**
 * Streams a body into a file and tells what arrived. A body that breaks off leaves no file. `onBytes` hears
 * of every chunk how much is there.
 */
export async function receiveFile(
  body: Readable,
  file: string,
  onBytes: (bytes: number) => void,
): Promise<ReceivedFile> {
  const digest = createHash('sha256');
  let bytes = 0;
  try {
    await pipeline(
      body,
      async function* (chunks: AsyncIterable<Buffer>) {
        for await (const chunk of chunks) {
          digest.update(chunk);
          bytes += chunk.length;
          onBytes(bytes);
          yield chunk;
        }
      },
      createWriteStream(file),
    );
  } catch (error) {
    await rm(file, { force: true });
    throw error;
  }
  return { bytes, sha256: digest.digest('hex') };
}
