import type { WindowPort } from '../../../platform/window_port';
import type {
  DaemonConnectionState,
  DaemonInfo,
  DaemonStatusPayload,
} from '../../../shared/api/daemon_status';
import type { AppLocale } from '../../../shared/api/locale';
import type {
  DaemonChannel,
  DaemonEndpoint,
  StreamHandlers,
  StreamSubscription,
} from '../../call/connect_rpc/daemon_channel';
import type { UserText } from '../../domainservice/connection/daemon_connection';
import type { ActiveStreamRecord } from '../../domainservice/stream/active_stream_record';
import type { InAppBrowserOrchestrator } from '../browser/in_app_browser_orchestrator';

export type AppEnvironment = 'dev' | 'sit' | 'prod';

/** A window's link to the daemon, as handlers and window code see it. Popped-out windows share that of their opener. */
export interface WindowConnection {
  readonly state: DaemonConnectionState;
  readonly generation: number;
  readonly lastError: string | null;
  readonly daemonUrl: string;
  readonly token: string;
  readonly isFullyConnected: boolean;
  readonly isClosing: boolean;
  connect(): Promise<void>;
  connectWithEndpoint(endpoint: DaemonEndpoint): Promise<void>;
  /** Answers a usable channel within a bounded time, or fails as the connection failed. */
  ensureConnected(): Promise<DaemonChannel>;
  statusPayload(): DaemonStatusPayload;
  notifyStatusChanged(): void;
  markDaemonProcessExited(reason: UserText): void;
  discardDisconnectedChannel(): void;
  resetChannelsForRestart(): Promise<void>;
  updateDaemonInfo(raw: DaemonInfo): void;
  openDaemonStream(
    methodName: string,
    argument: unknown,
  ): { subscribe(handlers: StreamHandlers): StreamSubscription };
  hold(binding: WindowBinding): void;
  release(binding: WindowBinding): void;
  takeChannelForShutdown(): { stop(): Promise<void> } | undefined;
}

/** The host's record of one window that may call the bridge. */
export interface WindowBinding {
  windowId: string;
  window: WindowPort;
  connection: WindowConnection;
  /** Once true, nothing more is sent to the window. */
  isClosing: boolean;
  activeChatStreams: Map<string, ActiveStreamRecord>;
  activeAssistantChatStreams: Map<string, ActiveStreamRecord>;
  locale: AppLocale;
  /** Only main windows have one. */
  inAppBrowser?: InAppBrowserOrchestrator;
  appEnv: AppEnvironment;
  appVersion: string;
  spaceId?: string;
}
