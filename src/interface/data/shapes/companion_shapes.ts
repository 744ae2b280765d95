/*
 * Shapes the daemon's answers about paired devices and cloud spaces. The cloud records share one
 * set of members and fill gaps with fallbacks, so their readers find each named member; the
 * companion status has no fallbacks, and its members may be missing.
 */
import type {
  CloudBindCode,
  CloudDaemonHost,
  CloudProjectPin,
  CloudSpace,
  MobileCompanionStatus,
} from '../../../shared/api/companion_records';
import { each, flag, number, record, required, text } from './record_shape';

const name = required(text, '');
const count = required(number, 0);

export const companionStatus = record<MobileCompanionStatus>({
  lanCompanionEnabled: flag,
  pairedDeviceCount: number,
});

/**
 * These are bare members, not a shape, so that they can be spread into the records below. A time
 * that is missing or no number becomes 0, which readers should take as unknown.
 */
const spaceMembers = {
  ...each(name, 'spaceId', 'status'),
  ...each(count, 'createdAtUnixMs', 'updatedAtUnixMs'),
};
export const cloudSpace = record<CloudSpace>(spaceMembers);
export const cloudBindCode = record<CloudBindCode>({
  ...spaceMembers,
  ...each(name, 'bindCode', 'qrPayload'),
  expiresAtUnixMs: count,
});
export const cloudDaemonHost = record<CloudDaemonHost>({
  ...spaceMembers,
  ...each(name, 'daemonId', 'deviceId'),
});
export const cloudProjectPin = record<CloudProjectPin>({
  ...spaceMembers,
  ...each(name, 'daemonId', 'projectId'),
});
