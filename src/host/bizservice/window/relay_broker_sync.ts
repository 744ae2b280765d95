import { messageOf } from '../../../shared/api/failure';
import type { DaemonEndpoint } from '../../call/connect_rpc/daemon_channel';
import type { WindowConnection } from './window_binding';

/** Makes the daemon's browser relay read its settings anew, once for every new link of any window. */
export class RelayBrokerSync {
  private syncedLink = '';
  private linkInProgress = '';

  /** `reloadBroker` answers nothing when the reload did not happen; the next status then tries again. */
  constructor(private readonly reloadBroker: (endpoint: DaemonEndpoint) => Promise<object | undefined>) {}

  async syncDaemonRelayOnConnected(connection: WindowConnection): Promise<void> {
    const { daemonUrl, token, generation, isFullyConnected } = connection;
    if (!isFullyConnected || !daemonUrl) return;
    const link = `${daemonUrl}|${token}|${generation}`;
    if (link === this.syncedLink || link === this.linkInProgress) return;
    this.linkInProgress = link;
    try {
      if (await this.reloadBroker({ daemonUrl, token })) this.syncedLink = link;
    } catch (error) {
      console.warn('[browser-relay] startup daemon relay sync failed:', messageOf(error));
    } finally {
      if (this.linkInProgress === link) this.linkInProgress = '';
    }
  }
}
