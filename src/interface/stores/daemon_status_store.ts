import { atom, computed, readonlyType } from 'nanostores';
import type { DaemonStatusPayload } from '../../shared/api/daemon_status';
import { getDaemonStatus, onDaemonStatusChanged, retryConnection } from '../data/daemon_status';
import { warnInDebugMode } from './debug_mode';
import { createLazyStore } from './lazy_store';

interface DaemonStatusClient {
  getDaemonStatus(): Promise<DaemonStatusPayload | null>;
  retryConnection(): Promise<DaemonStatusPayload>;
  onDaemonStatusChanged(callback: (status: DaemonStatusPayload) => void): () => void;
}

type ReconnectHook = () => unknown;

function isReconnect(previous: DaemonStatusPayload | null, status: DaemonStatusPayload): boolean {
  if (!previous || status.state !== 'connected') return false;
  return (
    previous.state !== 'connected' ||
    previous.daemonUrl !== status.daemonUrl ||
    previous.daemonInfo?.startedAtUnixMs !== status.daemonInfo?.startedAtUnixMs
  );
}

export function createDaemonStatusStore(client: DaemonStatusClient) {
  const hooks = new Set<ReconnectHook>();
  let pushCount = 0;
  let retry: Promise<DaemonStatusPayload> | null = null;

  function publish(status: DaemonStatusPayload): void {
    const previous = daemonStatus.get();
    daemonStatus.set(status);
    if (!isReconnect(previous, status)) return;
    for (const hook of [...hooks]) {
      // One screen's failure to reload must not keep the others from it.
      new Promise((resolve) => resolve(hook())).catch(() => {});
    }
  }

  /** Reads the status and publishes it, unless a push has overtaken the answer. */
  async function read(): Promise<DaemonStatusPayload | null> {
    const pushCountBefore = pushCount;
    const status = await client.getDaemonStatus();
    if (pushCount !== pushCountBefore) return daemonStatus.get();
    if (status) publish(status);
    return status;
  }

  async function retryAndPublish(): Promise<DaemonStatusPayload> {
    const status = await client.retryConnection();
    publish(status);
    return status;
  }

  const daemonStatus = createLazyStore(atom<DaemonStatusPayload | null>(null), () => {
    const stop = client.onDaemonStatusChanged((status) => {
      pushCount += 1;
      publish(status);
    });
    read().catch((error) => {
      warnInDebugMode('[daemon-connection] initial daemon status fetch failed', error);
    });
    return stop;
  });

  return {
    daemonStatus: readonlyType(daemonStatus),

    refreshDaemonStatus: (): Promise<DaemonStatusPayload | null> => read().catch(() => daemonStatus.get()),

    /** Has the host try the connection again, at once; calls meanwhile share the attempt. */
    async ensureDaemonStatus(): Promise<DaemonStatusPayload> {
      retry ??= retryAndPublish().finally(() => {
        retry = null;
      });
      return retry;
    },

    /** The hook runs each time that the page has a daemon again, or another one. */
    onDaemonReconnected(hook: ReconnectHook): () => void {
      hooks.add(hook);
      // Also in a window that shows nothing of the status.
      const stopListening = daemonStatus.listen(() => {});
      return () => {
        hooks.delete(hook);
        stopListening();
      };
    },
  };
}

export const { daemonStatus, refreshDaemonStatus, ensureDaemonStatus, onDaemonReconnected } =
  createDaemonStatusStore({ getDaemonStatus, retryConnection, onDaemonStatusChanged });

export const isConnected = computed(daemonStatus, (status) => status?.state === 'connected');
