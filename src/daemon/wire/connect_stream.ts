import type { ServerResponse } from 'node:http';
import type { Refusal } from '../common/refusal';

const END_STREAM_FLAG = 2;

/** One frame: a flag byte, the payload's length in four bytes, the payload. */
export function encodeFrame(value: unknown, flags = 0): Buffer {
  const payload = Buffer.from(JSON.stringify(value), 'utf8');
  const frame = Buffer.allocUnsafe(5 + payload.length);
  frame.writeUInt8(flags, 0);
  frame.writeUInt32BE(payload.length, 1);
  payload.copy(frame, 5);
  return frame;
}

/** The daemon's side of one server stream. Frames sent after the reader has left go nowhere. */
export class ConnectStream {
  private readonly closeListeners = new Set<() => void>();
  /** One for all frames that wait: after a nap there are thousands. */
  private caughtUp: Promise<void> | undefined;

  constructor(private readonly response: ServerResponse) {
    response.writeHead(200, { 'content-type': 'application/connect+json' });
    response.flushHeaders();
    response.on('error', () => response.destroy());
    response.once('close', () => {
      for (const listener of this.closeListeners) listener();
      this.closeListeners.clear();
    });
  }

  get isOpen(): boolean {
    return !this.response.writableEnded && !this.response.destroyed;
  }

  /** Bytes that the reader has not taken yet. */
  get waitingBytes(): number {
    return this.response.writableLength;
  }

  onClose(listener: () => void): () => void {
    if (this.isOpen) this.closeListeners.add(listener);
    else listener();
    return () => this.closeListeners.delete(listener);
  }

  /** Hands a frame to the reader; answers a promise only when the reader has to catch up first. */
  sendFrame(frame: Buffer): Promise<void> | undefined {
    if (!this.isOpen || this.response.write(frame)) return undefined;
    this.caughtUp ??= new Promise((resolve) => {
      const proceed = () => {
        this.caughtUp = undefined;
        this.response.off('drain', proceed);
        removeClose();
        resolve();
      };
      const removeClose = this.onClose(proceed);
      this.response.once('drain', proceed);
    });
    return this.caughtUp;
  }

  send(value: unknown): Promise<void> | undefined {
    return this.sendFrame(encodeFrame(value));
  }

  /** Closes the stream, with the reason when it failed. */
  end(refusal?: Refusal): void {
    if (!this.isOpen) return;
    const trailer = refusal ? { error: refusal } : {};
    this.response.end(encodeFrame(trailer, END_STREAM_FLAG));
  }

  /** Cuts the connection without a closing frame. */
  abort(): void {
    this.response.destroy();
  }
}
