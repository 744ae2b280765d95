import {
  onAppUpdateApplied,
  onAppUpdateAvailable,
  onAppUpdateDownloaded,
  onAppUpdateDownloadProgress,
  onAppUpdateStartupResult,
} from '../data/app_update_operations';
import { onBrowserSessionChanged } from '../data/browser_operations';
import { onCategorySettingsChanged } from '../data/capability_operations';
import { onAssistantChatStreamEvent, onChatStreamEvent } from '../data/chat_operations';
import { onDaemonStatusChanged } from '../data/daemon_status';
import { onDeviceLoginEvent, onGoogleIdentityEvent } from '../data/identity_operations';
import { onProjectEventChanged } from '../data/project_activity_operations';
import { onVoiceModelProgress, onVoiceTranscriptionEvent } from '../data/voice_operations';
import { onMenuAction } from '../data/window_operations';
import { guardListener } from './guarded_listener';

export interface BridgeEventRecord<Payload> {
  /** Counts the channel's events from 1. */
  seq: number;
  at: number;
  payload: Payload;
}

export type BridgeEventChannel<Payload> = ReturnType<typeof createBridgeEventChannel<Payload>>;

/** Shares one subscription among its listeners and remembers the last event for those who come later. */
export function createBridgeEventChannel<Payload>(
  name: string,
  open: (receive: (payload: Payload) => void) => () => void,
) {
  type Listener = (record: BridgeEventRecord<Payload> | null) => void;
  const listeners = new Set<Listener>();
  let last: BridgeEventRecord<Payload> | null = null;
  let close: (() => void) | undefined;

  function receive(payload: Payload): void {
    last = { seq: (last?.seq ?? 0) + 1, at: Date.now(), payload };
    for (const listener of [...listeners]) listener(last);
  }

  /** Calls the listener at once with the last event, or with null while there was none. */
  function subscribe(listener: Listener): () => void {
    const guarded = guardListener(listener);
    listeners.add(guarded);
    if (listeners.size === 1) close = open(receive);
    guarded(last);
    return () => {
      if (!listeners.delete(guarded) || listeners.size > 0) return;
      close?.();
      close = undefined;
    };
  }

  return {
    name,
    subscribe,

    /** Calls the handler for later events only. */
    on(handler: (payload: Payload, record: BridgeEventRecord<Payload>) => void): () => void {
      let isReplay = true;
      const remove = subscribe((record) => {
        if (!isReplay && record) handler(record.payload, record);
      });
      isReplay = false;
      return remove;
    },

    subscriberCount: () => listeners.size,
  };
}

export const bridgeEventChannels = {
  daemonStatusChanged: createBridgeEventChannel('daemonStatusChanged', onDaemonStatusChanged),
  appUpdateDownloadProgress: createBridgeEventChannel(
    'appUpdateDownloadProgress',
    onAppUpdateDownloadProgress,
  ),
  appUpdateStartupResult: createBridgeEventChannel('appUpdateStartupResult', onAppUpdateStartupResult),
  appUpdateDownloaded: createBridgeEventChannel('appUpdateDownloaded', onAppUpdateDownloaded),
  appUpdateApplied: createBridgeEventChannel('appUpdateApplied', onAppUpdateApplied),
  appUpdateAvailable: createBridgeEventChannel('appUpdateAvailable', onAppUpdateAvailable),
  chatStreamEvent: createBridgeEventChannel('chatStreamEvent', onChatStreamEvent),
  assistantChatStreamEvent: createBridgeEventChannel('assistantChatStreamEvent', onAssistantChatStreamEvent),
  deviceLoginEvent: createBridgeEventChannel('deviceLoginEvent', onDeviceLoginEvent),
  googleIdentityEvent: createBridgeEventChannel('googleIdentityEvent', onGoogleIdentityEvent),
  voiceModelProgress: createBridgeEventChannel('voiceModelProgress', onVoiceModelProgress),
  voiceTranscriptionEvent: createBridgeEventChannel('voiceTranscriptionEvent', onVoiceTranscriptionEvent),
  browserSessionChanged: createBridgeEventChannel('browserSessionChanged', onBrowserSessionChanged),
  projectEventChanged: createBridgeEventChannel('projectEventChanged', onProjectEventChanged),
  categorySettingsChanged: createBridgeEventChannel('categorySettingsChanged', onCategorySettingsChanged),
  menuAction: createBridgeEventChannel('menuAction', onMenuAction),
};

export interface BridgeEventChannelStats {
  name: string;
  subscribers: number;
}

export function listBridgeEventChannelStats(): BridgeEventChannelStats[] {
  return Object.values(bridgeEventChannels).map(({ name, subscriberCount }) => ({
    name,
    subscribers: subscriberCount(),
  }));
}
