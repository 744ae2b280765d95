/*
 * Takes HTTP requests on the loopback address and turns what a handler returns or throws into the
 * response. Each request passes through serve, which checks the token before it reads or runs
 * anything. It then either looks up an earlier answer or runs the call under its idempotency key:
 * callService takes paths below the service path, callRoute the others. A returned value goes out
 * as JSON with status 200, an error as a refusal with its own status. A stream writes its response
 * itself, which the STREAMED symbol tells serve.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type JsonRecord, recordOf } from '../../shared/api/json_record';
import { followLanguage } from '../common/language';
import { Refusal, toRefusal } from '../common/refusal';
import { requiredText } from '../common/request_fields';
import { isSameSecret } from '../common/same_secret';
import { ConnectStream } from '../wire/connect_stream';
import { answerJson, readBody } from '../wire/json_http';
import type { Daemon } from './daemon';
import { rpcMethods, rpcStreams } from './dispatch_tables';
import { findRoute } from './http_routes';
import { createRepeatedRequests } from './repeated_requests';

/**
 * The slash at the end counts: cutting off this length leaves the bare name of the call, such as
 * GetDaemonInfo.
 */
const SERVICE_PATH = '/tessarin.v1.hostservice/';
/** Stands for an answer that a stream gives. */
const STREAMED = Symbol('streamed');
/** Clients ask here for an answer that has got lost on its way. */
const LOST_ANSWERS_PATH = '/api/v1/answers';
/**
 * Applies only to routes that read the raw body; JSON requests and calls of the service leave the
 * limit to readBody.
 */
const MAX_UPLOAD_BYTES = 256 * 1024 * 1024;

function parseJson(body: Buffer): JsonRecord {
  // A request without a body counts as one without fields, so a GET route can ask for json() too.
  if (body.length === 0) return {};
  try {
    return recordOf(JSON.parse(body.toString('utf8')));
  } catch {
    throw new Refusal('invalid_argument', 'The request is not valid JSON.');
  }
}

function parseEnvelope(body: Buffer): JsonRecord {
  // An envelope is one byte, the length of the content as four bytes with the highest first, and
  // the content: '{}' makes 7 bytes in all and states 2. The size is checked first, as reading the
  // length from a shorter buffer would throw a RangeError instead of the refusal.
  if (body.length < 5 || body.readUInt32BE(1) !== body.length - 5) {
    throw new Refusal('invalid_argument', 'The request is not one whole envelope.');
  }
  return parseJson(body.subarray(5));
}

/** Answers the value that goes back as JSON; nothing after a stream. */
async function callService(
  daemon: Daemon,
  name: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<unknown> {
  if (request.method !== 'POST')
    throw new Refusal('unimplemented', 'Calls of the service are POST requests.');
  const stream = rpcStreams.get(name);
  if (stream) {
    const body = parseEnvelope(await readBody(request));
    // The stream gets a function instead of an open stream, so what it refuses before calling it
    // can still be answered as plain JSON with a status.
    await stream(daemon, body, () => new ConnectStream(response));
    return STREAMED;
  }
  const method = rpcMethods.get(name);
  if (!method)
    throw new Refusal('unimplemented', {
      zh: `替身守护进程没有方法 ${name}。`,
      en: `The stand-in daemon has no method ${name}.`,
    });
  return method(daemon, parseJson(await readBody(request)));
}

async function callRoute(
  daemon: Daemon,
  url: URL,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<unknown> {
  const name = `${request.method} ${url.pathname}`;
  const found = findRoute(name);
  if (!found)
    throw new Refusal('unimplemented', {
      zh: `替身守护进程没有 ${name}。`,
      en: `The stand-in daemon has no ${name}.`,
    });
  // Named places are spread last and win over a query field of the same name. Of a field that the
  // query repeats, the last value stays: ?id=1&id=2 gives '2'.
  const parameters = { ...Object.fromEntries(url.searchParams), ...found.places };
  const body = () => readBody(request, MAX_UPLOAD_BYTES);
  const json = async () => parseJson(await readBody(request));
  return found.route(daemon, { request, response, parameters, body, json });
}

interface RunningServer {
  url: string;
  close(): void;
}

/** Serves the daemon on the loopback address, on a free port when it is 0; nobody gets past the token check. */
export async function startServer(
  { token, port }: { token: string; port: number },
  getDaemon: () => Daemon,
): Promise<RunningServer> {
  const requests = createRepeatedRequests();
  const hasToken = ({ headers }: IncomingMessage) =>
    isSameSecret(headers.authorization ?? '', `Bearer ${token}`);

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (!hasToken(request)) throw new Refusal('unauthenticated', 'The bearer token is missing or wrong.');
    const url = new URL(request.url ?? '/', 'http://127.0.0.1');
    followLanguage(request.headers['accept-language']);
    const { pathname } = url;
    if (pathname === LOST_ANSWERS_PATH) {
      const body = parseJson(await readBody(request));
      // The call may still be running, in which case this waits for it; if it ends in a refusal,
      // the same refusal goes out here. A streamed answer can't be sent a second time, so it
      // counts as not found.
      const answer = await requests.find(requiredText(body, 'path'), requiredText(body, 'key'));
      if (answer === undefined || answer === STREAMED)
        throw new Refusal('not_found', 'There is no such answer.');
      answerJson(response, 200, answer);
      return;
    }
    // A request that repeats path and key gets the promise of the first, and its own function
    // never runs. Without the header each request runs.
    const answer = await requests.once(pathname, request.headers['idempotency-key']?.toString(), () =>
      pathname.startsWith(SERVICE_PATH)
        ? callService(getDaemon(), pathname.slice(SERVICE_PATH.length), request, response)
        : callRoute(getDaemon(), url, request, response),
    );
    if (answer !== STREAMED) answerJson(response, 200, answer);
  }

  const server: Server = createServer((request, response) => {
    serve(request, response).catch((error: unknown) => {
      const refusal = toRefusal(error);
      if (refusal.code === 'internal') console.error(error);
      answerJson(response, refusal.status, refusal);
    });
  });
  // Longer than a client keeps an idle connection, so none is closed under a request on its way.
  server.keepAliveTimeout = 75_000;
  // A port that is taken shows up as an error event and not as a throw from listen, so both
  // outcomes are turned into the promise.
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', resolve);
  });

  // The port is read back from the server, as a requested 0 makes the system choose one.
  return {
    url: `http://127.0.0.1:${portOf(server.address())}`,
    close() {
      server.close();
      // close() alone only stops new connections; open streams would keep the server alive.
      server.closeAllConnections();
    },
  };
}

function portOf(address: AddressInfo | string | null): number {
  if (typeof address !== 'object' || address === null) throw new Error('The server has no port.');
  return address.port;
}
