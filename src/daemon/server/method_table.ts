import type { IncomingMessage, ServerResponse } from 'node:http';
import type { JsonRecord } from '../../shared/api/json_record';
import type { Daemon } from '../daemon';
import type { ConnectStream } from './connect_stream';

/** One call of the host service: answers a JSON value, or throws a `Refusal`. */
export type RpcMethod = (daemon: Daemon, request: JsonRecord) => unknown;
export type MethodTable = Readonly<Record<string, RpcMethod>>;

/** A call answered by a stream. It checks the request first and opens the stream only when all is well. */
export type StreamMethod = (daemon: Daemon, request: JsonRecord, open: () => ConnectStream) => void;
export type StreamTable = Readonly<Record<string, StreamMethod>>;

export interface HttpCall {
  request: IncomingMessage;
  response: ServerResponse;
  query: URLSearchParams;
  body(): Promise<Buffer>;
  json(): Promise<JsonRecord>;
}

/** One HTTP endpoint. What it answers is sent as JSON, unless it has written the response itself. */
export type HttpRoute = (daemon: Daemon, call: HttpCall) => unknown;
export type RouteTable = Readonly<Record<`${'GET' | 'POST'} /${string}`, HttpRoute>>;
