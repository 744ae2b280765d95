/*
 * Tells a window the state of its daemon connection and lets it retry. Both requests answer in the
 * same shape, the connection's status with the data directory added.
 */
import { connectionBridge } from '../../../shared/api/bridge/connection.bridge';
import type { OwnedDaemon } from '../../bizservice/daemon/owned_daemon';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import type { IpcGate } from './gate';

interface ConnectionIpcOptions {
  gate: IpcGate;
  ownedDaemon: Pick<OwnedDaemon, 'forgetFailures'>;
  /** The data directory as the user sees it. */
  dataDir: string;
}

export function registerConnectionIpc({ gate, ownedDaemon, dataDir }: ConnectionIpcOptions): void {
  const statusOf = ({ connection }: WindowBinding) => ({ ...connection.statusPayload(), dataDir });

  gate.handle(connectionBridge.getDaemonStatus, statusOf);
  gate.handle(connectionBridge.retryConnection, async (binding) => {
    const { connection } = binding;
    if (!connection.isFullyConnected) {
      // Old failures and the dead channel are cleared before connecting, so the new attempt
      // doesn't start from them. A full connection skips all three steps and is left undisturbed.
      ownedDaemon.forgetFailures();
      connection.discardDisconnectedChannel();
      await connection.connect();
    }
    // Read after the attempt, so the answer shows its outcome.
    return statusOf(binding);
  });
}
