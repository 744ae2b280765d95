import type { ImagePart, ModelMessage } from 'ai';
import { remakePicture } from '../attachments/picture_process';
import { SCALE_ARGUMENT } from '../common/scale_argument';
import { pictureParts, readPicture, replacePictures } from './pictures';

const MOST_KEPT = 100;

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
    await Promise.all(large.map((part) => this.learn(part, signal)));
    return replacePictures(messages, (part) => {
      const image = large.includes(part) && this.scaled.get(readPicture(part).id);
      return image ? { ...part, image, mediaType: 'image/jpeg' } : part;
    });
  }

  private async learn(part: ImagePart, signal: AbortSignal): Promise<void> {
    const { id } = readPicture(part);
    const { image } = part;
    if (this.scaled.has(id) || !(image instanceof Uint8Array)) return;
    const scaled = await remakePicture(() => image, SCALE_ARGUMENT, signal);
    const [oldest] = this.scaled.size < MOST_KEPT ? [] : this.scaled.keys();
    if (oldest !== undefined) this.scaled.delete(oldest);
    this.scaled.set(id, scaled);
  }
}
