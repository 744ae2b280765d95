import type { Readable, Writable } from 'node:stream';
import type { ConnectionTransport } from 'puppeteer-core';

/** The browser's debugging pipe: JSON texts, each ended by a zero byte. */
export class PipeTransport implements ConnectionTransport {
  onmessage?: (message: string) => void;
  onclose?: () => void;
  private readonly unfinished: Buffer[] = [];

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on('data', (chunk: Buffer) => this.receive(chunk));
    input.on('close', () => this.onclose?.());
    // A broken pipe shows itself by the end of the input.
    input.on('error', () => undefined);
    output.on('error', () => undefined);
  }

  send(message: string): void {
    this.output.write(`${message}\0`);
  }

  close(): void {
    this.output.destroy();
  }

  private receive(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.unfinished.push(chunk.subarray(start, end));
      const message = Buffer.concat(this.unfinished.splice(0)).toString('utf8');
      start = end + 1;
      // Each in a turn of its own, so that whoever awaited one message acts before the next.
      setImmediate(() => this.onmessage?.(message));
    }
    if (start < chunk.length) this.unfinished.push(chunk.subarray(start));
  }
}
