/*
 * Gathers the versions of client and daemon for display, reading the client's on mount and again
 * after each applied update, and taking the daemon's from its status store.
 */
import { useStore } from '@nanostores/react';
import { useEffect, useState } from 'react';
import { getAppUpdateClientInfo } from '../data/app_update_operations';
import { bridgeEventChannels } from '../stores/bridge_event_channels';
import { daemonStatus } from '../stores/daemon_status_store';
import type { Versions } from './versions';

/** The client's version changes with an update, the daemon's follows the connection. */
export function useVersions(): Versions {
  const [client, setClient] = useState<string | null>(null);
  const status = useStore(daemonStatus);
  useEffect(() => {
    // A read may still be pending at unmount; its answer is then dropped instead of being set on a
    // component that has gone.
    let isShown = true;
    const read = () =>
      getAppUpdateClientInfo().then(
        ({ version }) => isShown && setClient(version),
        () => {}, // It then stays unknown.
      );
    read();
    const remove = bridgeEventChannels.appUpdateApplied.on(read);
    return () => {
      isShown = false;
      remove();
    };
  }, []);
  return {
    client,
    isConnected: status?.state === 'connected',
    kernel: status?.daemonInfo?.daemonVersion ?? null,
  };
}
