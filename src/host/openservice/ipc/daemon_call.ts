import type { WindowBinding } from '../../bizservice/window/window_binding';
import type { DaemonChannel } from '../../call/connect_rpc/daemon_channel';
import type { DaemonRpc } from './handler_ports';

/** Calls a method of the calling window's daemon, as soon as it is connected. */
export const daemonCall =
  (rpc: DaemonRpc) =>
  async (binding: WindowBinding, ...request: Parameters<DaemonChannel['invoke']>): Promise<unknown> =>
    (await rpc.requireHub(binding)).invoke(...request);
