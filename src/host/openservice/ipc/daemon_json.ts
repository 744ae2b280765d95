import type { WindowBinding } from '../../bizservice/window/window_binding';

/** One JSON request to the daemon beside its RPC service, at the address that the window's link holds now. */
export async function daemonJson(
  { connection }: Pick<WindowBinding, 'connection'>,
  path: string,
  method: 'GET' | 'POST',
  body?: unknown,
): Promise<unknown> {
  const response = await fetch(`${connection.daemonUrl.replace(/\/$/, '')}${path}`, {
    method,
    headers: {
      Authorization: `Bearer ${connection.token}`,
      ...(body === undefined ? {} : { 'Content-Type': 'application/json' }),
    },
    body: body === undefined ? undefined : JSON.stringify(body),
  });
  if (response.ok) return response.json();
  const text = await response.text().catch(() => '');
  throw new Error(`${path} failed: HTTP ${response.status}${text && ` ${text.slice(0, 200)}`}`);
}
