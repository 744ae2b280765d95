/*
 * Lets the page read the daemon's info, which is also stored on the window's connection, and
 * restart the owned daemon.
 */
import { mainBridge } from '../../../shared/api/bridge/main.bridge';
import type { OwnedDaemon } from '../../bizservice/daemon/owned_daemon';
import { PROMPT_ANSWER_MS } from '../../call/connect_rpc/daemon_channel';
import { mapDaemonInfo } from '../../call/connect_rpc/rpc_result';
import type { IpcGate } from './gate';

export function registerDaemonIpc(
  ipcGate: IpcGate,
  ownedDaemon: Pick<OwnedDaemon, 'restartOwnedDaemonAndReconnect'>,
): void {
  ipcGate.handle(mainBridge.getDaemonInfo, async ({ connection }) => {
    const channel = await connection.ensureConnected();
    const info = mapDaemonInfo(await channel.invoke('GetDaemonInfoAsync', undefined, PROMPT_ANSWER_MS));
    // Stored before it is returned, so the connection already holds what the page is about to see.
    connection.updateDaemonInfo(info);
    return info;
  });
  ipcGate.handle(mainBridge.restartDaemon, () => ownedDaemon.restartOwnedDaemonAndReconnect());
}
