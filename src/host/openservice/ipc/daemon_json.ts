import { Failure } from '../../../shared/api/failure';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { askDaemon } from '../../call/daemon_http/daemon_request';
import { refusalDetails } from '../dto/daemon_refusal.dto';

/** One JSON request to the daemon beside its RPC service, at the address that the window's link holds now. */
export async function daemonJson(
  { connection }: Pick<WindowBinding, 'connection'>,
  path: string,
  method: 'GET' | 'POST',
  body?: unknown,
): Promise<unknown> {
  const answer = await askDaemon(connection, { method, path, body });
  const { isSuccess, status, text } = answer;
  if (isSuccess) return JSON.parse(text);
  const message = `${path} failed: HTTP ${status}${text && ` ${text.slice(0, 200)}`}`;
  throw new Failure(message, refusalDetails(answer));
}
