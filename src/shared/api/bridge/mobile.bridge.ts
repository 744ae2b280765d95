import type {
  CloudBindCode,
  CloudDaemonHost,
  CloudEnrollInput,
  CloudProjectPin,
  CloudSpace,
  MobileCompanionStatus,
} from '../companion_records';
import type { JsonRecord } from '../json_record';
import { byDaemon, relayedRequest, request } from './table_entry';

export const mobileBridge = {
  getMobileCompanionStatus: byDaemon(relayedRequest<void, MobileCompanionStatus>('desktop:mobile-status')),
  toggleLanCompanion: byDaemon(request<boolean, true>('desktop:mobile-toggle-lan')),
  generateMobilePairingQr: byDaemon(relayedRequest<void, JsonRecord>('desktop:mobile-pairing-qr')),
  listPairedMobileDevices: byDaemon(
    relayedRequest<void, JsonRecord | JsonRecord[]>('desktop:mobile-paired-devices'),
  ),
  revokePairedMobileDevice: byDaemon(request<string, true>('desktop:mobile-revoke-device')),
  listCloudSpaces: relayedRequest<void, CloudSpace[]>('desktop:cloud-spaces'),
  createCloudSpace: relayedRequest<void, CloudSpace>('desktop:cloud-space-create'),
  createCloudBindCode: relayedRequest<string, CloudBindCode>('desktop:cloud-bind-code'),
  listCloudDaemonHosts: relayedRequest<string, CloudDaemonHost[]>('desktop:cloud-daemon-hosts'),
  revokeCloudDevice: request<JsonRecord, true>('desktop:cloud-revoke-device'),
  pinCloudProject: relayedRequest<JsonRecord, CloudProjectPin>('desktop:cloud-pin-project'),
  getLocalCloudDaemonStatus: relayedRequest<void, JsonRecord>('desktop:cloud-local-daemon'),
  enrollCloudDaemon: relayedRequest<CloudEnrollInput, JsonRecord>('desktop:cloud-enroll-daemon'),
};
