import { connectionBridge } from '../../../shared/api/bridge/connection.bridge';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import type { IpcGate } from './gate';

/** `dataDir` is the data directory as the user sees it. */
export function registerConnectionIpc({ gate, dataDir }: { gate: IpcGate; dataDir: string }): void {
  const statusOf = ({ connection }: WindowBinding) => ({ ...connection.statusPayload(), dataDir });

  gate.handle(connectionBridge.getDaemonStatus, statusOf);
  gate.handle(connectionBridge.retryConnection, async (binding) => {
    const { connection } = binding;
    if (!connection.isFullyConnected) {
      connection.discardDisconnectedChannel();
      await connection.connect();
    }
    return statusOf(binding);
  });
}
