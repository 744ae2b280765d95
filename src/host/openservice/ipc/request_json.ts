import { Failure } from '../../../shared/api/failure';
import { parseRecord, textOf } from '../../../shared/api/json_record';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import {
  askDaemon,
  type DaemonAnswer,
  type DaemonRequest,
  daemonAddress,
} from '../../call/daemon_http/daemon_request';
import { type HttpExchange, logHttpExchange, newRequestId } from '../../common/logger';
import { refusalDetails } from '../dto/daemon_refusal.dto';
import type { DaemonRpc } from './handler_ports';

export interface LoggedRequest extends Pick<DaemonRequest, 'method' | 'path' | 'body'> {
  /** The handler group that asks: begins the request's id and marks the lines of the log. */
  scope: 'team' | 'task' | 'feedback' | 'resource';
  /** The request's name in the log, where that isn't its method. */
  label?: string;
}

interface RefusalTexts {
  errorCode?: string;
  logged: string;
  thrown: string;
}

/** One request under an id of its own, which the log has too; the answer is JSON. */
export async function askLogged(
  { connection }: Pick<WindowBinding, 'connection'>,
  { scope, label, ...request }: LoggedRequest,
  explain: (refusal: DaemonAnswer, requestId: string) => RefusalTexts,
): Promise<unknown> {
  const requestId = newRequestId(scope);
  const url = daemonAddress(connection, request.path);
  const startedAt = performance.now();
  const log = (outcome: HttpExchange) => {
    const durationMs = Math.round(performance.now() - startedAt);
    logHttpExchange(scope, {
      requestId,
      method: label ?? request.method ?? 'GET',
      url,
      durationMs,
      ...outcome,
    });
  };

  const headers = { 'x-request-id': requestId };
  const answer = await askDaemon(connection, { ...request, headers }).catch((error: unknown) => {
    log({ error: String(error) });
    throw error;
  });
  const { status } = answer;
  if (answer.isSuccess) {
    log({ status });
    return JSON.parse(answer.text);
  }
  const { errorCode, logged, thrown } = explain(answer, requestId);
  log({ status, errorCode, error: logged });
  const details = refusalDetails(answer);
  throw new Failure(thrown, { ...details, code: details.code ?? errorCode });
}

/** Screens cut the text up to the id in brackets off, and know a conflict by its status. */
function explainRefusal({ status, text }: DaemonAnswer, requestId: string): RefusalTexts {
  const refusal = parseRecord(text) ?? {};
  const errorCode = textOf(refusal, 'errorCode', 'error', 'code').trim() || undefined;
  const message = textOf(refusal, 'message', 'error', 'code').trim() || `Daemon request failed (${status}).`;
  const prefix = `HTTP ${status}${errorCode ? ` ${errorCode}` : ''}`;
  return { errorCode, logged: message, thrown: `${prefix} [${requestId}] ${message}` };
}

export async function requestJson(
  binding: WindowBinding,
  rpc: Pick<DaemonRpc, 'requireHub'>,
  request: LoggedRequest,
): Promise<unknown> {
  await rpc.requireHub(binding);
  return askLogged(binding, request, explainRefusal);
}
