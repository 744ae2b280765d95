import type { OpenDialogAnswer, OpenDialogRequest } from '../../../platform/desktop_port';
import type { WindowPort } from '../../../platform/window_port';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import type {
  DaemonChannel,
  StreamHandlers,
  StreamSubscription,
} from '../../call/connect_rpc/daemon_channel';

/** The connection of every handler group to the daemon of the calling window. */
export interface DaemonRpc {
  requireHub(binding: WindowBinding): Promise<DaemonChannel>;
  /** For reads only: repeats a call whose connection was closed under it. */
  readWithReconnect(binding: WindowBinding, methodName: string, argument?: unknown): Promise<unknown>;
  openMainStream(
    binding: WindowBinding,
    methodName: string,
    argument: unknown,
    handlers: StreamHandlers,
  ): StreamSubscription;
}

export interface IpcHostCapabilities {
  showOpenDialog(window: WindowPort, request: OpenDialogRequest): Promise<OpenDialogAnswer>;
  openExternal(url: string): Promise<void>;
  showItemInFolder(path: string): void;
}
