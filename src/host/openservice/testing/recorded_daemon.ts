import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { createTestBinding, createTestChannel, createTestGate, createTestRpc } from './test_binding';

interface PlannedAnswer {
  status?: number;
  headers?: Record<string, string>;
  /** A text goes out as it is, anything else as JSON. */
  body?: unknown;
}

async function readBody(body: Buffer, type: string): Promise<unknown> {
  if (type === 'application/json') return JSON.parse(body.toString('utf8'));
  const form = await new Response(new Uint8Array(body), { headers: { 'content-type': type } }).formData();
  const entries = [...form].map(async ([name, value]) =>
    value instanceof File ? [name, value.name, value.type, await value.text()] : [name, value],
  );
  return Promise.all(entries);
}

/** A window whose daemon is a plain HTTP server: it keeps what it was asked and answers as the test says. */
export class RecordedDaemon {
  /** The request line and, where there was one, the body: JSON as a value, a form as its entries. */
  readonly requests: unknown[][] = [];
  answer: PlannedAnswer | ((line: string, response: ServerResponse) => PlannedAnswer | undefined) = {};
  /** The calls that go through the window's channel. */
  readonly methods: Record<string, (argument: unknown) => unknown> = {};
  readonly channel = createTestChannel(this.methods);
  readonly gate = createTestGate();
  readonly rpc = createTestRpc(this.methods, this.channel);
  readonly binding = createTestBinding();
  private readonly server = createServer((request, response) => void this.serve(request, response));

  async start(): Promise<void> {
    await new Promise<void>((resolve) => this.server.listen(0, '127.0.0.1', resolve));
    const address = this.server.address();
    if (typeof address !== 'object' || address === null) throw new Error('The server has no port.');
    const daemonUrl = `http://127.0.0.1:${address.port}`;
    Object.assign(this.binding.connection, { daemonUrl, token: 'secret' });
  }

  stop(): void {
    this.server.closeAllConnections();
    this.server.close();
  }

  /** Calls a handler as a page would, with whatever a page might send. */
  call({ channel }: { channel: string }, input?: unknown): Promise<unknown> {
    return this.gate.request(this.binding, channel, input);
  }

  private async serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk);
    const line = `${request.method} ${request.url}`;
    const body = Buffer.concat(chunks);
    const type = request.headers['content-type'] ?? '';
    this.requests.push(body.length > 0 ? [line, await readBody(body, type)] : [line]);
    const planned = typeof this.answer === 'function' ? this.answer(line, response) : this.answer;
    if (!planned) return;
    const { status = 200, headers, body: answer = {} } = planned;
    response.writeHead(status, headers);
    response.end(typeof answer === 'string' ? answer : JSON.stringify(answer));
  }
}
