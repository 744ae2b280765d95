import type {
  BrowserRelayConfig,
  BrowserRelayDetachInput,
  BrowserRelayExportInput,
  BrowserRelayExportResult,
  BrowserRelayPairingInfo,
  BrowserRelayStatus,
  BrowserRelayTabInput,
  RelayActionResult,
} from '../browser_relay_records';
import { listener, packedRequest, request } from './table_entry';

export const browserRelayBridge = {
  getStatus: request<void, BrowserRelayStatus>('desktop:browser-relay-status'),
  onStatusChanged: listener<BrowserRelayStatus>('desktop:browser-relay-event'),
  getConfig: request<void, BrowserRelayConfig>('desktop:browser-relay-config'),
  revealToken: request<void, BrowserRelayPairingInfo>('desktop:browser-relay-reveal-token'),
  getPairingInfo: request<void, BrowserRelayPairingInfo>('desktop:browser-relay-pairing-info'),
  rotateToken: request<void, BrowserRelayConfig>('desktop:browser-relay-rotate-token'),
  updatePort: packedRequest<[port: number], { port: number }, BrowserRelayConfig>(
    'desktop:browser-relay-update-port',
    (port) => ({ port }),
  ),
  exportExtension: request<BrowserRelayExportInput | undefined, BrowserRelayExportResult>(
    'desktop:browser-relay-export',
  ),
  revealExportDir: request<string | undefined, boolean>('desktop:browser-relay-reveal-dir'),
  activateTab: request<BrowserRelayTabInput, RelayActionResult>('desktop:browser-relay-activate-tab'),
  detachTab: request<BrowserRelayDetachInput, RelayActionResult>('desktop:browser-relay-detach-tab'),
};
