import { type JsonRecord, recordOf } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';

const BIND_CODE_LIFE_MS = 600_000;

const timesOf = ({ createdAtUnixMs, updatedAtUnixMs }: JsonRecord) => ({ createdAtUnixMs, updatedAtUnixMs });

/** The cloud's records hold more than the page is to see. */
export function cloudSpace(record: unknown) {
  const { spaceId, status, ...rest } = recordOf(record);
  return { spaceId, status: status ?? 'active', ...timesOf(rest) };
}

export function cloudDaemonHost(record: unknown) {
  const { daemonId, deviceId } = recordOf(record);
  return { ...cloudSpace(record), daemonId, deviceId };
}

export function cloudProjectPin(record: unknown) {
  const { daemonId, projectId } = recordOf(record);
  return { ...cloudSpace(record), status: 'active', daemonId, projectId };
}

/** The code with the text that a phone reads off the screen. */
export function cloudBindCode(spaceId: unknown, bindCode: unknown, now: number) {
  if (!isNonBlankText(bindCode)) throw new Error('The cloud sent no bind code.');
  const query = [spaceId, bindCode].map((part) => encodeURIComponent(String(part)));
  return {
    spaceId,
    bindCode,
    status: 'active',
    createdAtUnixMs: now,
    updatedAtUnixMs: now,
    expiresAtUnixMs: now + BIND_CODE_LIFE_MS,
    qrPayload: `tessarin://bind?spaceId=${query[0]}&bindCode=${query[1]}`,
  };
}
