import { listener, packedRequest, request } from './table_entry';

export const browserRelayBridge = {
  getStatus: request<void, unknown>('desktop:browser-relay-status'),
  onStatusChanged: listener<unknown>('desktop:browser-relay-event'),
  getConfig: request<void, unknown>('desktop:browser-relay-config'),
  revealToken: request<void, unknown>('desktop:browser-relay-reveal-token'),
  getPairingInfo: request<void, unknown>('desktop:browser-relay-pairing-info'),
  rotateToken: request<void, unknown>('desktop:browser-relay-rotate-token'),
  updatePort: packedRequest<[port: number], { port: number }, unknown>(
    'desktop:browser-relay-update-port',
    (port) => ({ port }),
  ),
  exportExtension: request<unknown, unknown>('desktop:browser-relay-export'),
  revealExportDir: request<unknown, unknown>('desktop:browser-relay-reveal-dir'),
  activateTab: request<unknown, unknown>('desktop:browser-relay-activate-tab'),
  detachTab: request<unknown, unknown>('desktop:browser-relay-detach-tab'),
};
