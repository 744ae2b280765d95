import { request } from './table_entry';

export const mobileBridge = {
  getMobileCompanionStatus: request<void, unknown>('desktop:mobile-status'),
  toggleLanCompanion: request<unknown, unknown>('desktop:mobile-toggle-lan'),
  generateMobilePairingQr: request<void, unknown>('desktop:mobile-pairing-qr'),
  listPairedMobileDevices: request<void, unknown>('desktop:mobile-paired-devices'),
  revokePairedMobileDevice: request<unknown, unknown>('desktop:mobile-revoke-device'),
  listCloudSpaces: request<void, unknown>('desktop:cloud-spaces'),
  createCloudSpace: request<void, unknown>('desktop:cloud-space-create'),
  createCloudBindCode: request<unknown, unknown>('desktop:cloud-bind-code'),
  listCloudDaemonHosts: request<unknown, unknown>('desktop:cloud-daemon-hosts'),
  revokeCloudDevice: request<unknown, unknown>('desktop:cloud-revoke-device'),
  pinCloudProject: request<unknown, unknown>('desktop:cloud-pin-project'),
  getLocalCloudDaemonStatus: request<void, unknown>('desktop:cloud-local-daemon'),
  enrollCloudDaemon: request<unknown, unknown>('desktop:cloud-enroll-daemon'),
};
