/*
 * Registers the daemon and log groups and then a few requests of its own. These take one of three
 * ways: closing goes to the window service, the two browser queries go to the daemon by method
 * name, and the tab tooltip goes straight to the in-app browser of the calling window.
 */
import { mainBridge } from '../../../shared/api/bridge/main.bridge';
import { isRecord } from '../../../shared/api/json_record';
import type { OwnedDaemon } from '../../bizservice/daemon/owned_daemon';
import type { WindowBizService } from '../../bizservice/window/window_bizservice';
import { registerDaemonIpc } from './daemon.ipc';
import { daemonCall } from './daemon_call';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';
import { registerLogIpc } from './log.ipc';

interface MainIpcOptions {
  gate: IpcGate;
  rpc: DaemonRpc;
  ownedDaemon: Pick<OwnedDaemon, 'restartOwnedDaemonAndReconnect'>;
  windowBizService: Pick<WindowBizService, 'closeWindow'>;
}

/** Requests to the host itself rather than to one of its services. */
export function registerMainIpc({ gate, rpc, ownedDaemon, windowBizService }: MainIpcOptions): void {
  const call = daemonCall(rpc);
  registerDaemonIpc(gate, ownedDaemon);
  registerLogIpc(gate);
  // The window comes from the binding that the gate resolved, not from the payload, so a page can
  // close only its own window.
  gate.handle(mainBridge.closeWindow, ({ window }) => windowBizService.closeWindow(window));
  gate.handle(mainBridge.getBrowserSessionStatus, (binding) => call(binding, 'GetBrowserSessionStatusAsync'));
  gate.handle(mainBridge.listBrowserTargets, (binding) => call(binding, 'ListBrowserTargetsAsync'));
  gate.handle(mainBridge.inAppBrowserSetTabTooltip, ({ inAppBrowser }, input) => {
    if (!isRecord(input)) return;
    const { visible, offsetX, title, url } = input;
    // Fields of the wrong type are dropped one by one instead of failing the request, and visible
    // counts only when it is exactly true. Without an in-app browser in the window nothing
    // happens.
    inAppBrowser?.showTabTooltip({
      visible: visible === true,
      offsetX: typeof offsetX === 'number' ? offsetX : undefined,
      title: typeof title === 'string' ? title : undefined,
      url: typeof url === 'string' ? url : undefined,
    });
  });
}
