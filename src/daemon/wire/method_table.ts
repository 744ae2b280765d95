import type { IncomingMessage, ServerResponse } from 'node:http';
import type { JsonRecord } from '../../shared/api/json_record';
import type { ConnectStream } from './connect_stream';

/**
 * One call of the host service: answers a JSON value, or throws a `Refusal`. `Parts` is what it needs of the
 * daemon.
 */
export type RpcMethod<Parts = unknown> = (daemon: Parts, request: JsonRecord) => unknown;
export type MethodTable<Parts = unknown> = Readonly<Record<string, RpcMethod<Parts>>>;

/** A call answered by a stream. It checks the request first and opens the stream only when all is well. */
export type StreamMethod<Parts = unknown> = (
  daemon: Parts,
  request: JsonRecord,
  open: () => ConnectStream,
) => void | Promise<void>;
export type StreamTable<Parts = unknown> = Readonly<Record<string, StreamMethod<Parts>>>;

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
export type HttpRoute<Parts = unknown> = (daemon: Parts, call: HttpCall) => unknown;
export type RouteTable<Parts = unknown> = Readonly<Record<RouteName, HttpRoute<Parts>>>;

/** Endpoints that only need their fields, whether these come in the path, the query or a JSON body. */
export type RecordRouteTable<Parts = unknown> = Readonly<Record<RouteName, RpcMethod<Parts>>>;
