import type { IncomingMessage, ServerResponse } from 'node:http';
import type { JsonRecord } from '../../shared/api/json_record';
import type { Daemon } from '../daemon';
import type { ConnectStream } from './connect_stream';

/** One call of the host service: answers a JSON value, or throws a `Refusal`. */
export type RpcMethod = (daemon: Daemon, request: JsonRecord) => unknown;
export type MethodTable = Readonly<Record<string, RpcMethod>>;

/** A call answered by a stream. It checks the request first and opens the stream only when all is well. */
type StreamMethod = (daemon: Daemon, request: JsonRecord, open: () => ConnectStream) => void;
export type StreamTable = Readonly<Record<string, StreamMethod>>;

export interface HttpCall {
  request: IncomingMessage;
  response: ServerResponse;
  /** The query, with what stands in the named places of the path. */
  parameters: JsonRecord;
  body(): Promise<Buffer>;
  json(): Promise<JsonRecord>;
}

/** Method and path; a segment that begins with a colon takes any text, one that ends with a star all the rest. */
type RouteName = `${'GET' | 'POST'} /${string}`;

/** One HTTP endpoint. What it answers is sent as JSON, unless it has written the response itself. */
export type HttpRoute = (daemon: Daemon, call: HttpCall) => unknown;
export type RouteTable = Readonly<Record<RouteName, HttpRoute>>;

/** Endpoints that only need their fields, whether these come in the path, the query or a JSON body. */
export type RecordRouteTable = Readonly<Record<RouteName, RpcMethod>>;
