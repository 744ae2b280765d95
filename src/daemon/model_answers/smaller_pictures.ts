import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import type { ImagePart, ModelMessage } from 'ai';
import { SCALE_ARGUMENT } from '../common/scale_argument';
import { pictureParts, readPicture, replacePictures } from './pictures';

const TIME_LIMIT_MS = 60_000;
const MOST_KEPT = 100;

/** Another process does it, as a photo takes seconds and half a gigabyte. Null when that leads to nothing. */
async function scale(bytes: Uint8Array, ending: AbortSignal): Promise<Uint8Array | null> {
  const signal = AbortSignal.any([ending, AbortSignal.timeout(TIME_LIMIT_MS)]);
  const child = spawn(process.execPath, [process.argv[1] ?? '', SCALE_ARGUMENT], {
    signal,
    stdio: ['pipe', 'pipe', 'ignore'],
    windowsHide: true,
  });
  try {
    const [scaled] = await Promise.all([
      buffer(child.stdout),
      pipeline([bytes], child.stdin),
      once(child, 'close'),
    ]);
    return scaled.length > 0 ? scaled : null;
  } catch {
    ending.throwIfAborted();
    return null;
  }
}

/** Smaller forms of pictures that services have refused for their size. */
export class SmallerPictures {
  /** By the ids of the pictures; null for those that can't be made smaller. */
  private readonly scaled = new Map<string, Uint8Array | null>();

  /** Whether there is a smaller form of a picture. */
  has(pictureId: string): boolean {
    return Boolean(this.scaled.get(pictureId));
  }

  /** The conversation with those pictures in their smaller form that have more bytes. */
  async use(
    messages: readonly ModelMessage[],
    mostBytes: number | null,
    signal: AbortSignal,
  ): Promise<readonly ModelMessage[]> {
    if (mostBytes === null) return messages;
    const large = pictureParts(messages).filter((part) => readPicture(part).bytes > mostBytes);
    for (const part of large) await this.learn(part, signal);
    return replacePictures(messages, (part) => {
      const image = large.includes(part) && this.scaled.get(readPicture(part).id);
      return image ? { ...part, image, mediaType: 'image/jpeg' } : part;
    });
  }

  private async learn(part: ImagePart, signal: AbortSignal): Promise<void> {
    const { id } = readPicture(part);
    if (this.scaled.has(id) || !(part.image instanceof Uint8Array)) return;
    const [oldest] = this.scaled.size < MOST_KEPT ? [] : this.scaled.keys();
    if (oldest !== undefined) this.scaled.delete(oldest);
    this.scaled.set(id, await scale(part.image, signal));
  }
}
