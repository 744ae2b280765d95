import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import type { AppLocale } from '../../../shared/api/locale';
import { createConnectRpcChannel } from '../../call/connect_rpc/connect_rpc_channel';
import type { DaemonEndpoint } from '../../call/connect_rpc/daemon_channel';
import { daemonTexts } from '../../common/texts/daemon_texts';
import { cleanupAllAssistantChatStreams, cleanupAllChatStreams } from '../chat_stream/stream_lane';
import { classifyDaemonStartupError, logDaemonStartupFailure } from '../daemon/startup_error';
import { DaemonConnectionOrchestrator } from '../daemon_connection_orchestrator';
import type { HubEventRouter } from '../hub_event/hub_event_router';
import type { RelayBrokerSync } from './relay_broker_sync';
import type { WindowBinding } from './window_binding';
import { isWindowUsable, pushToWindow } from './window_push';

interface WindowLinkOptions {
  /** The data directory as the user sees it. */
  dataDir: string;
  getOrStartOwnedDaemon(): Promise<DaemonEndpoint>;
  router: HubEventRouter;
  relaySync: RelayBrokerSync;
}

interface ConnectionInput {
  /** The window's binding holds the connection and so exists only after it. */
  binding(): WindowBinding;
  /** Empty texts when the daemon failed to start. */
  initialEndpoint: DaemonEndpoint;
  initialLocale: AppLocale;
  startupError: string | undefined;
}

/** Gives each window its connection to the daemon, and tells the window what becomes of it. */
export class WindowLink {
  constructor(private readonly options: WindowLinkOptions) {}

  createConnectionOrchestrator(input: ConnectionInput): DaemonConnectionOrchestrator {
    const { binding, initialEndpoint, initialLocale, startupError } = input;
    const { getOrStartOwnedDaemon, router } = this.options;
    return new DaemonConnectionOrchestrator({
      initial: {
        endpoint: initialEndpoint,
        ...(startupError === undefined
          ? { state: 'disconnected', error: null }
          : { state: 'error', error: classifyDaemonStartupError(startupError, initialLocale) }),
      },
      isClosing: () => binding().isClosing,
      isWindowUsable: () => isWindowUsable(binding()),
      ensureEndpoint: getOrStartOwnedDaemon,
      createChannel: createConnectRpcChannel,
      labels: () => daemonTexts(binding().locale),
      classifyStartupError: (message) => {
        logDaemonStartupFailure(message, { phase: 'connect-startup' });
        return classifyDaemonStartupError(message, binding().locale);
      },
      notifyWindow: () => this.notifyStatus(binding()),
      invalidateStreams: (reason) => {
        cleanupAllChatStreams(binding(), { reason, emitError: true });
        cleanupAllAssistantChatStreams(binding(), { reason, emitError: true });
      },
      onHubEvent: (eventName, payload) => router.emitHubEvent(binding(), eventName, payload),
    });
  }

  notifyStatus(binding: WindowBinding): void {
    const { relaySync, dataDir } = this.options;
    void relaySync.syncDaemonRelayOnConnected(binding.connection);
    pushToWindow(binding, pushesBridge.onDaemonStatusChanged, {
      ...binding.connection.statusPayload(),
      dataDir,
    });
  }
}
