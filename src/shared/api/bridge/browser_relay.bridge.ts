/*
 * Declares the calls for the browser relay: its status and configuration, the pairing details, the
 * export of its extension and the actions on single tabs. They form a table of their own, which
 * windows reach under `browserRelay`.
 */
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

/**
 * `onStatusChanged` carries the same type that `getStatus` answers, so one handler can take both
 * the first state and later ones. `updatePort` is called with a bare number and packs it, so that
 * 9000 is sent as `{ port: 9000 }`; nothing here checks the range. `revealToken` and
 * `getPairingInfo` share an answer type but use separate channels, so they can't be swapped
 * freely.
 */
export const browserRelayBridge = {
  getStatus: request<void, BrowserRelayStatus>('desktop:browser-relay-status', 'reads'),
  onStatusChanged: listener<BrowserRelayStatus>('desktop:browser-relay-event'),
  getConfig: request<void, BrowserRelayConfig>('desktop:browser-relay-config', 'reads'),
  revealToken: request<void, BrowserRelayPairingInfo>('desktop:browser-relay-reveal-token', 'reads'),
  getPairingInfo: request<void, BrowserRelayPairingInfo>('desktop:browser-relay-pairing-info', 'reads'),
  rotateToken: request<void, BrowserRelayConfig>('desktop:browser-relay-rotate-token', 'announced'),
  updatePort: packedRequest<[port: number], { port: number }, BrowserRelayConfig>(
    'desktop:browser-relay-update-port',
    'announced',
    (port) => ({ port }),
  ),
  exportExtension: request<BrowserRelayExportInput | undefined, BrowserRelayExportResult>(
    'desktop:browser-relay-export',
    'own',
  ),
  revealExportDir: request<string | undefined, boolean>('desktop:browser-relay-reveal-dir', 'own'),
  activateTab: request<BrowserRelayTabInput, RelayActionResult>(
    'desktop:browser-relay-activate-tab',
    'announced',
  ),
  detachTab: request<BrowserRelayDetachInput, RelayActionResult>(
    'desktop:browser-relay-detach-tab',
    'announced',
  ),
};
