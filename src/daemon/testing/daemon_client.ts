/*
 * Turns method names and paths into HTTP requests that carry the daemon's authorisation header,
 * and turns the replies into JSON records. Plain calls run through `post` and `readAnswer`;
 * `stream` frames its request with a length prefix and cuts the reply by the same layout. In both
 * cases a reply without a success status ends in the error that `refusalOf` builds.
 */
import { isRecord, type JsonRecord, recordOf } from '../../shared/api/json_record';
import type { TestDaemon } from './start_daemon';

/** A plain client of the host service, for tests of the daemon itself. */
export class DaemonClient {
  constructor(private readonly daemon: TestDaemon) {}

  /** The answer of a call; a refusal is thrown with its code and message. */
  async call(method: string, request: object = {}): Promise<JsonRecord> {
    return readAnswer(await this.post(`/tessarin.v1.hostservice/${method}`, JSON.stringify(request)));
  }

  async callRoute(path: string, request: object): Promise<JsonRecord> {
    return readAnswer(await this.post(path, JSON.stringify(request)));
  }

  async getRoute(path: string): Promise<JsonRecord> {
    const { endpoint, headers } = this.daemon;
    return readAnswer(await fetch(`${endpoint.daemonUrl}${path}`, { headers }));
  }

  /** The frames of a stream as they arrive, the closing one included. */
  async *stream(method: string, request: object): AsyncGenerator<JsonRecord> {
    const payload = Buffer.from(JSON.stringify(request));
    const header = Buffer.alloc(5);
    // The length stands in bytes 1 to 4, big-endian, behind a first byte that stays zero: a
    // payload of 300 bytes gets the header 00 00 00 01 2c.
    header.writeUInt32BE(payload.length, 1);
    const response = await this.post(`/tessarin.v1.hostservice/${method}`, Buffer.concat([header, payload]));
    if (!response.ok || !response.body) throw await refusalOf(response);
    let held = Buffer.alloc(0);
    for await (const chunk of response.body) {
      held = Buffer.concat([held, chunk]);
      // Chunks needn't match frames, so one may bring half a frame or several. With a payload of
      // 20 bytes nothing is yielded until 25 are held. The test for 5 comes first because reading
      // the length from a shorter buffer throws.
      while (held.length >= 5 && held.length >= 5 + held.readUInt32BE(1)) {
        const end = 5 + held.readUInt32BE(1);
        yield recordOf(JSON.parse(held.toString('utf8', 5, end)));
        held = held.subarray(end);
      }
    }
  }

  private post(path: string, body: string | Buffer<ArrayBuffer>): Promise<Response> {
    const { endpoint, headers } = this.daemon;
    return fetch(`${endpoint.daemonUrl}${path}`, { method: 'POST', headers, body });
  }
}

async function refusalOf(response: Response): Promise<Error> {
  const body: unknown = await response.json();
  return new Error(isRecord(body) ? `${response.status} ${body.code}: ${body.message}` : 'No refusal');
}

async function readAnswer(response: Response): Promise<JsonRecord> {
  if (!response.ok) throw await refusalOf(response);
  return recordOf(await response.json());
}
