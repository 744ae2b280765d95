import { parseRecord, textOf } from '../../../shared/api/json_record';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { askDaemon, type DaemonRequest, daemonAddress } from '../../call/daemon_http/daemon_request';
import { type HttpExchange, logHttpExchange, newRequestId } from '../../common/logger';
import type { DaemonRpc } from './handler_ports';

export interface JsonRequest extends Pick<DaemonRequest, 'method' | 'path' | 'body'> {
  /** The handler group that asks: begins the request's id and marks the lines of the log. */
  scope: 'team' | 'task';
}

/** Screens cut the text up to the id in brackets off, and know a conflict by its status. */
function describeRefusal(status: number, requestId: string, body: string) {
  const refusal = parseRecord(body) ?? {};
  const errorCode = textOf(refusal, 'errorCode', 'error', 'code').trim() || undefined;
  const message = textOf(refusal, 'message', 'error', 'code').trim() || `Daemon request failed (${status}).`;
  const text = `HTTP ${status}${errorCode ? ` ${errorCode}` : ''} [${requestId}] ${message}`;
  return { errorCode, message, text };
}

/** One request whose id a failure shows, so that the log can be searched for it. */
export async function requestJson(
  binding: WindowBinding,
  rpc: Pick<DaemonRpc, 'requireHub'>,
  { scope, method = 'GET', path, body }: JsonRequest,
): Promise<unknown> {
  await rpc.requireHub(binding);
  const { connection } = binding;
  const requestId = newRequestId(scope);
  const url = daemonAddress(connection, path);
  const startedAt = performance.now();
  const log = (outcome: HttpExchange) => {
    const durationMs = Math.round(performance.now() - startedAt);
    logHttpExchange(scope, { requestId, method, url, durationMs, ...outcome });
  };

  const headers = { 'x-request-id': requestId };
  const { status, isSuccess, text } = await askDaemon(connection, { method, path, body, headers }).catch(
    (error: unknown) => {
      log({ error: String(error) });
      throw error;
    },
  );
  if (isSuccess) {
    log({ status });
    return JSON.parse(text);
  }
  const refusal = describeRefusal(status, requestId, text);
  log({ status, errorCode: refusal.errorCode, error: refusal.message });
  throw new Error(refusal.text);
}
