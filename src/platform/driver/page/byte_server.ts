import { randomBytes } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

/** Far above what any call may carry; it only keeps a broken page from filling the memory. */
const MAXIMUM_UPLOAD_BYTES = 1024 ** 3;

interface Ticket {
  owner: object;
  /** The origin that the browser names for the page that got the ticket. */
  origin: string;
  download?: Uint8Array;
  /** Gets the answer to write to, which has no end of its own. */
  stream?(answer: ServerResponse): void;
  upload?: { resolve(bytes: Uint8Array): void; reject(error: Error): void };
}

/**
 * Carries large byte arrays between pages and host, which the debugging pipe would take seconds for. Each one
 * travels in a loopback request of its own, whose address holds a secret that serves once.
 */
export class ByteServer {
  private readonly tickets = new Map<string, Ticket>();
  private opening: Promise<string> | undefined;
  private streamCount = 0;

  /** Answers the address from which the page can fetch the bytes once. */
  async offer(owner: object, origin: string, bytes: Uint8Array): Promise<string> {
    const address = await this.open();
    return `${address}/${this.issue({ owner, origin, download: bytes })}`;
  }

  /** Answers the address from which the page can read, once, whatever is written to the answer. */
  async offerStream(
    owner: object,
    origin: string,
    onOpen: (answer: ServerResponse) => void,
  ): Promise<string> {
    const address = await this.open();
    this.streamCount += 1;
    // Browsers open six connections to a host, and streams would keep them all.
    const ownAddress = address.replace('//', `//stream-${this.streamCount}.`);
    return `${ownAddress}/${this.issue({ owner, origin, stream: onOpen })}`;
  }

  /** Answers the address to which the page can send bytes once, and the bytes to come. */
  async expect(owner: object, origin: string): Promise<{ address: string; bytes: Promise<Uint8Array> }> {
    const address = await this.open();
    let ticket = '';
    const bytes = new Promise<Uint8Array>((resolve, reject) => {
      ticket = this.issue({ owner, origin, upload: { resolve, reject } });
    });
    return { address: `${address}/${ticket}`, bytes };
  }

  /** Drops every ticket of a page that is gone. */
  forget(owner: object): void {
    for (const [name, ticket] of this.tickets) {
      if (ticket.owner !== owner) continue;
      this.tickets.delete(name);
      ticket.upload?.reject(new Error('The page went away before it had sent its bytes.'));
    }
  }

  private issue(ticket: Ticket): string {
    const name = randomBytes(32).toString('hex');
    this.tickets.set(name, ticket);
    return name;
  }

  private open(): Promise<string> {
    this.opening ??= new Promise((resolve, reject) => {
      const server = createServer((request, response) => this.serve(request, response));
      server.once('error', reject);
      server.listen(0, '127.0.0.1', () => {
        server.unref();
        // Not under the plain address, whose requests the browser hands to the host first, bytes and all.
        resolve(`http://bytes.localhost:${(server.address() as AddressInfo).port}`);
      });
    });
    return this.opening;
  }

  private serve(request: IncomingMessage, response: ServerResponse): void {
    const name = request.url?.slice(1) ?? '';
    const ticket = this.tickets.get(name);
    const expectedMethod = ticket?.upload ? 'POST' : 'GET';
    if (!ticket || request.headers.origin !== ticket.origin || request.method !== expectedMethod) {
      response.writeHead(404, { connection: 'close' }).end();
      return;
    }
    this.tickets.delete(name);
    const headers = { 'access-control-allow-origin': ticket.origin, 'cache-control': 'no-store' };
    if (ticket.stream) {
      response.writeHead(200, { ...headers, 'content-type': 'application/octet-stream' }).flushHeaders();
      response.socket?.setNoDelay();
      ticket.stream(response);
      return;
    }
    if (ticket.download) {
      response.writeHead(200, {
        ...headers,
        'content-type': 'application/octet-stream',
        'content-length': ticket.download.length,
      });
      response.end(ticket.download);
      return;
    }
    receive(request).then(
      (bytes) => {
        response.writeHead(204, headers).end();
        ticket.upload?.resolve(bytes);
      },
      (error: Error) => {
        response.destroy();
        ticket.upload?.reject(error);
      },
    );
  }
}

/** Reads a body of announced length into one array, so that 200 MiB are held once and not twice. */
function receive(request: IncomingMessage): Promise<Uint8Array> {
  return new Promise((resolve, reject) => {
    const length = Number(request.headers['content-length']);
    if (!Number.isSafeInteger(length) || length > MAXIMUM_UPLOAD_BYTES)
      throw new Error('The page sent bytes without a sound length.');
    const bytes = new Uint8Array(length);
    let offset = 0;
    request.on('data', (chunk: Buffer) => {
      bytes.set(chunk, offset);
      offset += chunk.length;
    });
    request.on('end', () => resolve(bytes));
    request.on('error', reject);
  });
}
