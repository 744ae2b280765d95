import type { IncomingMessage, OutgoingHttpHeaders } from 'node:http';
import { Readable } from 'node:stream';
import { languageHeader } from '../../common/texts/host_texts';
import { isSuccess, openRequest, readText } from '../connect_rpc/connect_request';
import type { DaemonEndpoint } from '../connect_rpc/daemon_channel';
import { sendChange } from '../connect_rpc/lost_answer';

export interface DaemonRequest {
  method?: 'GET' | 'POST';
  /** With the query. */
  path: string;
  /** Sent as JSON, a form as it is. */
  body?: unknown;
  headers?: Record<string, string>;
  /** Ends the whole exchange, the reading of the answer included. */
  signal?: AbortSignal;
}

export function daemonAddress({ daemonUrl }: Pick<DaemonEndpoint, 'daemonUrl'>, path: string): string {
  return `${daemonUrl.replace(/\/$/, '')}${path}`;
}

/** The query of the members that have a value, percent-encoded; empty when none has. */
export function queryOf(members: Record<string, unknown>): string {
  const pairs = Object.entries(members)
    .filter(([, value]) => value !== undefined && value !== null && value !== '')
    .map(([name, value]) => `${name}=${encodeURIComponent(String(value))}`);
  return pairs.length > 0 ? `?${pairs.join('&')}` : '';
}

/**
 * Asks the daemon beside its RPC service; answers at the response's head. Unlike `fetch`, which gives up on a
 * silent server after five minutes, this waits for as long as the daemon works: a tool or an installation may
 * take its time. The caller reads the answer's body or lets it go with `resume()`.
 */
export function sendDaemonRequest(
  endpoint: DaemonEndpoint,
  { method = 'GET', path, body, headers, signal }: DaemonRequest,
): Promise<IncomingMessage> {
  const url = daemonAddress(endpoint, path);
  const form = body instanceof FormData ? new Response(body) : null;
  const contentType = form ? form.headers.get('content-type') : method === 'POST' && 'application/json';
  const allHeaders = {
    ...(endpoint.token.trim() !== '' && { Authorization: `Bearer ${endpoint.token}` }),
    ...(contentType && { 'Content-Type': contentType }),
    ...languageHeader(),
    ...headers,
  };
  const send = (sentHeaders: OutgoingHttpHeaders) =>
    new Promise<IncomingMessage>((resolve, reject) => {
      const request = openRequest(url, { method, signal, headers: sentHeaders });
      request.on('response', resolve).on('error', reject);
      if (form?.body) Readable.from(form.body).on('error', reject).pipe(request);
      else request.end(JSON.stringify(body));
    });
  if (method === 'GET' || form) return send(allHeaders);
  return sendChange({ daemonUrl: endpoint.daemonUrl, path, headers: allHeaders, signal }, send);
}

export interface DaemonAnswer {
  status: number;
  statusText: string;
  isSuccess: boolean;
  text: string;
}

export async function readAnswer(answer: IncomingMessage): Promise<DaemonAnswer> {
  const { statusCode = 0, statusMessage = '' } = answer;
  return {
    status: statusCode,
    statusText: statusMessage,
    isSuccess: isSuccess(answer),
    text: await readText(answer),
  };
}

export async function askDaemon(endpoint: DaemonEndpoint, request: DaemonRequest): Promise<DaemonAnswer> {
  return readAnswer(await sendDaemonRequest(endpoint, request));
}

/** A call of the host service that needs none of what the window's channel does with one. */
export function hostServiceCall(rpcName: string, body: unknown): DaemonRequest {
  const headers = { 'Connect-Protocol-Version': '1' };
  return { method: 'POST', path: `/tessarin.v1.hostservice/${rpcName}`, body, headers };
}

/** The whole body, or nothing when it is larger than the limit; what is left is then not read. */
export async function readBoundedBody(
  answer: IncomingMessage,
  maximumBytes: number,
): Promise<Buffer | undefined> {
  if (declaredLength(answer) > maximumBytes) {
    answer.destroy();
    return undefined;
  }
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of answer) {
    size += chunk.length;
    if (size > maximumBytes) return undefined;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

/** 0 when the answer declares none. */
export function declaredLength({ headers }: IncomingMessage): number {
  return Number.parseInt(headers['content-length'] ?? '', 10) || 0;
}
