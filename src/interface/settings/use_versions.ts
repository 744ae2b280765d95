import { useStore } from '@nanostores/react';
import { useEffect, useState } from 'react';
import { getAppUpdateClientInfo } from '../data/app_update_operations';
import { daemonStatus } from '../stores/daemon_status_store';
import type { Versions } from './versions';

/** The client's version is asked for once, the daemon's follows the connection. */
export function useVersions(): Versions {
  const [client, setClient] = useState<string | null>(null);
  const status = useStore(daemonStatus);
  useEffect(() => {
    let isShown = true;
    getAppUpdateClientInfo().then(
      ({ version }) => isShown && setClient(version),
      () => {}, // It then stays unknown.
    );
    return () => {
      isShown = false;
    };
  }, []);
  return {
    client,
    isConnected: status?.state === 'connected',
    kernel: status?.daemonInfo?.daemonVersion ?? null,
  };
}
