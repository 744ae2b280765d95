import {
  Agent,
  type ClientRequest,
  type IncomingMessage,
  type OutgoingHttpHeaders,
  type RequestOptions,
  request as requestHttp,
} from 'node:http';
import { request as requestHttps } from 'node:https';
import { type ConnectFrame, ConnectFrameBuffer } from './connect_envelope';
import { ConnectRpcError } from './connect_rpc_error';

const KEEP_ALIVE_PROBE_DELAY_MS = 30_000;

interface PostRequest {
  url: string;
  headers: OutgoingHttpHeaders;
  body: string | Buffer;
  /** Ends the request and its answer. */
  signal?: AbortSignal;
}

interface ConnectStreamRequest extends PostRequest {
  rpcName: string;
  onFrame(frame: ConnectFrame): void;
  /** Asked after each piece of the response; the next one waits for the answer. */
  whenReady?(): Promise<void> | undefined;
  /** Exactly one of `onEnd` and `onError` runs, once, unless the request is cancelled before. */
  onEnd(): void;
  onError(error: Error): void;
}

export const isSuccess = ({ statusCode = 0 }: IncomingMessage) => statusCode >= 200 && statusCode <= 299;

const toError = (value: unknown) => (value instanceof Error ? value : new Error(String(value)));

/** Like Node's own, which may lead through the user's proxy. The daemon runs on this computer. */
const directAgent = new Agent({ keepAlive: true, scheduling: 'lifo', timeout: 5_000 });

/** A request to the daemon, not yet sent. */
export function openRequest(url: string, options: RequestOptions): ClientRequest {
  if (url.startsWith('https:')) return requestHttps(url, options);
  return requestHttp(url, { ...options, agent: directAgent });
}

function post({ url, headers, signal }: PostRequest) {
  return openRequest(url, { method: 'POST', headers, signal });
}

/** Answers at the response's head, however long that takes. */
export function sendConnectRequest(options: PostRequest): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    post(options).on('response', resolve).on('error', reject).end(options.body);
  });
}

export async function readText(response: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = [];
  for await (const chunk of response) chunks.push(chunk);
  return Buffer.concat(chunks).toString('utf8');
}

/**
 * Opens one enveloped stream, which may stay silent for any length of time. The answer cancels it; nothing is
 * reported from then on. A throwing `onFrame` fails the stream.
 */
export function startConnectStreamRequest(options: ConnectStreamRequest): () => void {
  const frames = new ConnectFrameBuffer();
  const request = post(options);
  let isOver = false;
  const cancel = () => {
    isOver = true;
    frames.reset();
    request.destroy();
  };
  const fail = (error: unknown) => {
    if (isOver) return;
    cancel();
    options.onError(toError(error));
  };

  request.on('socket', (socket) => {
    socket.setKeepAlive(true, KEEP_ALIVE_PROBE_DELAY_MS);
    socket.setTimeout(0);
  });
  request.on('error', fail);
  request.on('response', (response) => {
    if (!isSuccess(response)) {
      const status = response.statusCode ?? 0;
      const refuse = (rawDetail: string) =>
        fail(new ConnectRpcError({ rpcMethod: options.rpcName, status, rawDetail, isStream: true }));
      readText(response).then(refuse, fail);
      return;
    }
    response.on('data', (chunk: Buffer) => {
      if (isOver) return;
      try {
        frames.append(chunk);
        for (let frame = frames.next(); frame; frame = frames.next()) {
          options.onFrame(frame);
        }
      } catch (error) {
        if (isOver) throw error; // The receiver failed on the stream's end and can't be told any more.
        fail(error);
      }
      const pause = isOver ? undefined : options.whenReady?.();
      if (!pause) return;
      response.pause();
      pause.finally(() => response.resume());
    });
    response.on('error', fail);
    response.on('end', () => {
      if (isOver) return;
      isOver = true;
      options.onEnd();
    });
  });
  request.end(options.body);
  return cancel;
}
