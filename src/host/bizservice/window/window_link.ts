/*
 * Makes daemon connections for windows and turns their callbacks into what a page hears. The
 * orchestrator gets a source of endpoints, a channel factory and the callbacks; each status notice
 * then goes to onStatus, to the relay sync and to the page, in that order. Both kinds of chat
 * streams of a binding are ended together when the connection invalidates them.
 */
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import type { DaemonConnectionState } from '../../../shared/api/daemon_status';
import { createConnectRpcChannel } from '../../call/connect_rpc/connect_rpc_channel';
import type { DaemonEndpoint } from '../../call/connect_rpc/daemon_channel';
import { daemonTexts } from '../../common/texts/daemon_texts';
import { cleanupAllAssistantChatStreams, cleanupAllChatStreams } from '../chat_stream/stream_lane';
import { classifyDaemonStartupError, logDaemonStartupFailure } from '../daemon/startup_error';
import { DaemonConnectionOrchestrator } from '../daemon_connection_orchestrator';
import type { HubEventRouter } from '../hub_event/hub_event_router';
import type { RelayBrokerSync } from './relay_broker_sync';
import type { WindowBinding } from './window_binding';
import { pushToWindow } from './window_push';

interface WindowLinkOptions {
  /** The data directory as the user sees it. */
  dataDir: string;
  /**
   * May give another endpoint on a later call, as after a daemon has been replaced.
   */
  getOrStartOwnedDaemon(): Promise<DaemonEndpoint>;
  router: HubEventRouter;
  relaySync: RelayBrokerSync;
  onStatus(state: DaemonConnectionState): void;
}

/** Gives each window its connection to the daemon, and tells the window what becomes of it. */
export class WindowLink {
  constructor(private readonly options: WindowLinkOptions) {}

  /** A connection for a main window, which still has to hold it. */
  createConnection(): DaemonConnectionOrchestrator {
    const { getOrStartOwnedDaemon, router } = this.options;
    return new DaemonConnectionOrchestrator({
      ensureEndpoint: getOrStartOwnedDaemon,
      createChannel: createConnectRpcChannel,
      // A function, so that the texts are fetched when they are needed and not when the connection
      // is made.
      labels: () => daemonTexts(),
      // Logs at once, but classifies the message only when the returned function is called.
      describeFailure: (message) => {
        logDaemonStartupFailure(message || 'Failed to start daemon', { phase: 'connect-startup' });
        return () => classifyDaemonStartupError(message);
      },
      notifyWindow: (binding) => this.notifyStatus(binding),
      invalidateStreams: (binding, reason) => {
        // With emitError the page learns that its stream has ended and doesn't wait for more of
        // it.
        cleanupAllChatStreams(binding, { reason, emitError: true });
        cleanupAllAssistantChatStreams(binding, { reason, emitError: true });
      },
      emitHubEvent: (binding, eventName, payload) => router.emitHubEvent(binding, eventName, payload),
    });
  }

  private notifyStatus(binding: WindowBinding): void {
    const { relaySync, dataDir, onStatus } = this.options;
    onStatus(binding.connection.state);
    // Not awaited, so the page gets its status without waiting for the relay.
    void relaySync.syncDaemonRelayOnConnected(binding.connection);
    // The data directory comes after the spread and so wins over a member of that name in the
    // status.
    pushToWindow(binding, pushesBridge.onDaemonStatusChanged, {
      ...binding.connection.statusPayload(),
      dataDir,
    });
  }
}
