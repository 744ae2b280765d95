/**
 * Describes paired devices and the records of a cloud space. Bind codes, daemon hosts and project
 * pins extend the same space record, so each carries the space's id, status and both times.
 */
export interface MobileCompanionStatus {
  lanCompanionEnabled?: boolean;
  pairedDeviceCount?: number;
  [member: string]: unknown;
}

export interface CloudSpace {
  spaceId: string;
  status: string;
  createdAtUnixMs: number;
  updatedAtUnixMs: number;
}

/** Binds a daemon to a cloud space, for ten minutes. */
export interface CloudBindCode extends CloudSpace {
  bindCode: string;
  expiresAtUnixMs: number;
  qrPayload: string;
}

export interface CloudDaemonHost extends CloudSpace {
  daemonId: string;
  deviceId: string;
}

export interface CloudProjectPin extends CloudSpace {
  daemonId: string;
  projectId: string;
}

export interface CloudEnrollInput {
  bindCode: string;
  resetIdentity?: boolean;
}
