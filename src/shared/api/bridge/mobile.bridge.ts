/*
 * Describes the requests for pairing mobile devices and for cloud spaces, hosts and projects as a
 * table of plain entries. Nothing is sent from here: an entry holds a channel and an effect, while
 * its payload and answer types exist only for the compiler, and MembersOf turns such a table into
 * the signatures of the bridge functions.
 */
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

/**
 * Where the effect is `unannounced`, nobody tells the windows of the change: after
 * revokePairedMobileDevice, a shown list stays as it was until listPairedMobileDevices is asked
 * again. That list may come as one record or as an array, so a reader has to handle both.
 */
export const mobileBridge = {
  getMobileCompanionStatus: byDaemon(
    relayedRequest<void, MobileCompanionStatus>('desktop:mobile-status', 'reads'),
  ),
  toggleLanCompanion: byDaemon(request<boolean, true>('desktop:mobile-toggle-lan', 'unannounced')),
  generateMobilePairingQr: byDaemon(
    relayedRequest<void, JsonRecord>('desktop:mobile-pairing-qr', 'unannounced'),
  ),
  listPairedMobileDevices: byDaemon(
    relayedRequest<void, JsonRecord | JsonRecord[]>('desktop:mobile-paired-devices', 'reads'),
  ),
  revokePairedMobileDevice: byDaemon(request<string, true>('desktop:mobile-revoke-device', 'unannounced')),
  listCloudSpaces: relayedRequest<void, CloudSpace[]>('desktop:cloud-spaces', 'reads'),
  createCloudSpace: relayedRequest<void, CloudSpace>('desktop:cloud-space-create', 'unannounced'),
  createCloudBindCode: relayedRequest<string, CloudBindCode>('desktop:cloud-bind-code', 'unannounced'),
  listCloudDaemonHosts: relayedRequest<string, CloudDaemonHost[]>('desktop:cloud-daemon-hosts', 'reads'),
  revokeCloudDevice: request<JsonRecord, true>('desktop:cloud-revoke-device', 'unannounced'),
  pinCloudProject: relayedRequest<JsonRecord, CloudProjectPin>('desktop:cloud-pin-project', 'unannounced'),
  getLocalCloudDaemonStatus: relayedRequest<void, JsonRecord>('desktop:cloud-local-daemon', 'reads'),
  enrollCloudDaemon: relayedRequest<CloudEnrollInput, JsonRecord>(
    'desktop:cloud-enroll-daemon',
    'unannounced',
  ),
};
