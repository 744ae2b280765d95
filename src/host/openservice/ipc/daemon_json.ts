import type { WindowBinding } from '../../bizservice/window/window_binding';
import { askDaemon } from '../../call/daemon_http/daemon_request';

/** One JSON request to the daemon beside its RPC service, at the address that the window's link holds now. */
export async function daemonJson(
  { connection }: Pick<WindowBinding, 'connection'>,
  path: string,
  method: 'GET' | 'POST',
  body?: unknown,
): Promise<unknown> {
  const { isSuccess, status, text } = await askDaemon(connection, { method, path, body });
  if (isSuccess) return JSON.parse(text);
  throw new Error(`${path} failed: HTTP ${status}${text && ` ${text.slice(0, 200)}`}`);
}
