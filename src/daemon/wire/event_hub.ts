import { type ConnectStream, encodeFrame } from './connect_stream';

/** A reader this far behind is cut off; it opens the stream again and reads the current state. */
const MAX_WAITING_BYTES = 16 * 1024 * 1024;

/** The daemon's own events, sent to every open event stream. */
export class EventHub {
  private readonly streams = new Set<ConnectStream>();

  add(stream: ConnectStream): void {
    stream.send({ event: 'connected', data: {} });
    this.streams.add(stream);
    stream.onClose(() => this.streams.delete(stream));
  }

  publish(event: string, data: unknown): void {
    if (this.streams.size === 0) return;
    const frame = encodeFrame({ event, data });
    for (const stream of this.streams) {
      if (stream.waitingBytes > MAX_WAITING_BYTES) stream.abort();
      else stream.sendFrame(frame);
    }
  }
}
