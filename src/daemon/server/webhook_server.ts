import { randomInt } from 'node:crypto';
import { createServer, type IncomingMessage, type Server } from 'node:http';
import { join } from 'node:path';
import { isRecord } from '../../shared/api/json_record';
import { Refusal, toRefusal } from '../common/refusal';
import { followUp } from '../state/follow_up';
import { JsonFile } from '../state/json_file';
import { answerJson, readBody } from '../wire/json_http';
import { readPayload } from './webhook_payload';

const MAX_BYTES = 1024 * 1024;
/** Below those that a system hands out to whoever asks for any, so that a remembered one stays free. */
const FIRST_PORT = 20_000;
const PORTS = 10_000;
const RETRY_MS = 1000;
const MOST_RETRIES = 10;

interface StoredPort {
  port: number;
}

const isPort = (value: unknown): value is StoredPort => isRecord(value) && typeof value.port === 'number';
const choosePort = (): StoredPort => ({ port: randomInt(FIRST_PORT, FIRST_PORT + PORTS) });

/**
 * Takes what programs on this computer send to connectors, at an address that outlives the daemon. It has a port of its
 * own and answers nothing else: whoever knows such an address can only write to that one connector.
 */
export class WebhookServer {
  private readonly stored: JsonFile<StoredPort>;
  private readonly server: Server;
  private retries = 0;
  private retry: NodeJS.Timeout | undefined;

  constructor(
    folder: string,
    /** Answers who takes the payload; refuses a secret that isn't the connector's. */
    private readonly findReceiver: (
      connectorId: string,
      secret: string,
      path: string,
    ) => (payload: unknown) => void,
  ) {
    this.stored = new JsonFile(join(folder, 'webhook_port.json'), isPort, choosePort, () => {});
    if (this.stored.isNew) followUp(() => this.stored.replace(this.stored.value));
    this.server = createServer((request, response) => {
      this.serve(request).then(
        () => answerJson(response, 200, { ok: true }),
        (error: unknown) => {
          const refusal = toRefusal(error);
          if (refusal.code === 'internal') console.error(error);
          const { status, code, message } = refusal;
          answerJson(response.setHeader('connection', 'close'), status, {
            code,
            message: code === 'internal' ? undefined : message,
          });
        },
      );
    });
    this.server.on('error', () => this.waitForPort());
    this.listen();
  }

  addressOf(connectorId: string, secret: string, path: string): string {
    return `http://127.0.0.1:${this.stored.value.port}/webhooks/${connectorId}/${secret}${path}`;
  }

  close(): void {
    clearTimeout(this.retry);
    this.server.close();
    this.server.closeAllConnections();
  }

  private listen(): void {
    this.server.listen(this.stored.value.port, '127.0.0.1');
  }

  /** Whoever has the port may end soon, as an earlier daemon does. Only after that the addresses change. */
  private waitForPort(): void {
    this.retries += 1;
    if (this.retries > MOST_RETRIES) {
      this.retries = 0;
      followUp(() => this.stored.replace(choosePort()));
    }
    this.retry = setTimeout(() => this.listen(), RETRY_MS);
  }

  private async serve(request: IncomingMessage): Promise<void> {
    const [, connectorId = '', secret = '', path = '', query] =
      /^\/webhooks\/([^/?]+)\/([^/?]+)(\/[^?]*)?(?:\?(.*))?$/.exec(request.url ?? '') ?? [];
    const receive = this.findReceiver(connectorId, secret, path);
    if (request.method !== 'POST')
      throw new Refusal('unimplemented', { zh: '这里只接收 POST 请求。', en: 'Only POST is taken here.' });
    const body = await readBody(request, MAX_BYTES);
    receive(await readPayload(body, request.headers['content-type'], query));
  }
}
