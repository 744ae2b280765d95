import type {
  CloudBindCode,
  CloudDaemonHost,
  CloudEnrollInput,
  CloudProjectPin,
  CloudSpace,
  MobileCompanionStatus,
} from '../companion_records';
import type { JsonRecord } from '../json_record';
import { relayedRequest, request } from './table_entry';

export const mobileBridge = {
  getMobileCompanionStatus: relayedRequest<void, MobileCompanionStatus>('desktop:mobile-status'),
  toggleLanCompanion: request<boolean, true>('desktop:mobile-toggle-lan'),
  generateMobilePairingQr: relayedRequest<void, JsonRecord>('desktop:mobile-pairing-qr'),
  listPairedMobileDevices: relayedRequest<void, JsonRecord | JsonRecord[]>('desktop:mobile-paired-devices'),
  revokePairedMobileDevice: request<string, true>('desktop:mobile-revoke-device'),
  listCloudSpaces: relayedRequest<void, CloudSpace[]>('desktop:cloud-spaces'),
  createCloudSpace: relayedRequest<void, CloudSpace>('desktop:cloud-space-create'),
  createCloudBindCode: relayedRequest<string, CloudBindCode>('desktop:cloud-bind-code'),
  listCloudDaemonHosts: relayedRequest<string, CloudDaemonHost[]>('desktop:cloud-daemon-hosts'),
  revokeCloudDevice: request<JsonRecord, true>('desktop:cloud-revoke-device'),
  pinCloudProject: relayedRequest<JsonRecord, CloudProjectPin>('desktop:cloud-pin-project'),
  getLocalCloudDaemonStatus: relayedRequest<void, JsonRecord>('desktop:cloud-local-daemon'),
  enrollCloudDaemon: relayedRequest<CloudEnrollInput, JsonRecord>('desktop:cloud-enroll-daemon'),
};
