/** The bit that marks the last envelope of a stream. */
export const END_STREAM_FLAG = 2;

const HEADER_BYTES = 5;
const IDLE_CAPACITY_BYTES = 64 * 1024;
const MAX_FRAME_BYTES = 64 * 1024 * 1024;

export interface ConnectFrame {
  flags: number;
  text: string;
}

/** One envelope: a flag byte, the payload's length in four bytes, the payload as JSON. */
export function encodeEnvelope(payload: unknown = {}): Buffer {
  const text = JSON.stringify(payload);
  const length = Buffer.byteLength(text);
  const envelope = Buffer.alloc(HEADER_BYTES + length);
  envelope.writeUInt32BE(length, 1);
  envelope.write(text, HEADER_BYTES);
  return envelope;
}

/** Finds the frames in the chunks of one response; a chunk may hold many frames or a piece of one. */
export class ConnectFrameBuffer {
  private store = Buffer.allocUnsafe(IDLE_CAPACITY_BYTES);
  private start = 0;
  private end = 0;

  append(bytes: Uint8Array): void {
    if (this.end + bytes.length > this.store.length) this.makeRoom(bytes.length);
    this.store.set(bytes, this.end);
    this.end += bytes.length;
  }

  /** The next whole frame, or nothing until more bytes arrive. */
  next(): ConnectFrame | undefined {
    const heldBytes = this.end - this.start;
    if (heldBytes < HEADER_BYTES) return undefined;
    const size = this.store.readUInt32BE(this.start + 1);
    if (size > MAX_FRAME_BYTES) {
      throw new Error(`Connect frame of ${size} bytes exceeds ${MAX_FRAME_BYTES} byte limit.`);
    }
    if (heldBytes < HEADER_BYTES + size) return undefined;
    const flags = this.store.readUInt8(this.start);
    const textStart = this.start + HEADER_BYTES;
    this.start = textStart + size;
    const text = this.store.toString('utf8', textStart, this.start);
    if (this.start === this.end) this.reset();
    return { flags, text };
  }

  /** Forgets what it holds; a long silent stream keeps only the small store. */
  reset(): void {
    this.start = 0;
    this.end = 0;
    if (this.store.length > IDLE_CAPACITY_BYTES) this.store = Buffer.allocUnsafe(IDLE_CAPACITY_BYTES);
  }

  private makeRoom(addedBytes: number): void {
    const heldBytes = this.end - this.start;
    let capacity = this.store.length;
    while (capacity < heldBytes + addedBytes) capacity *= 2;
    const target = capacity === this.store.length ? this.store : Buffer.allocUnsafe(capacity);
    this.store.copy(target, 0, this.start, this.end);
    this.store = target;
    this.start = 0;
    this.end = heldBytes;
  }
}
