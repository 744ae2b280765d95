/*
 * Manages paired mobile devices and passes the cloud calls to the bridge. The mobile calls have a
 * second way: where the bridge lacks the member, the page asks the companion over HTTP. The cloud
 * calls have none and reject with a message that names what was wanted.
 */
import type { MobileCompanionStatus } from '../../shared/api/companion_records';
import { type JsonRecord, recordOf } from '../../shared/api/json_record';
import { findRequest, refusal, requestOperation } from './bridge_operation';
import { getPage } from './page';

/**
 * Only prepares the refusal; it throws when the operation is called.
 */
const unavailableFor = (what: string) => refusal(`Desktop bridge is unavailable for ${what}.`);

/** The companion's address, for a page that no desktop has opened. */
const COMPANION_ADDRESS = 'http://127.0.0.1:5080/api/v1/mobile/';

async function askCompanion<Answer extends JsonRecord | JsonRecord[]>(
  action: string,
  body?: JsonRecord,
): Promise<Answer> {
  const page = getPage();
  if (!page) throw new Error('There is no page to ask from.');
  // Without a body the options stay undefined and fetch sends a GET; with one it becomes a JSON
  // POST.
  const options = body && {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  };
  // The body is parsed whatever the HTTP status, so callers judge by its content. A body that is
  // not JSON rejects.
  return (await page.fetch(COMPANION_ADDRESS + action, options)).json();
}

export async function getMobileCompanionStatus(): Promise<MobileCompanionStatus> {
  // The companion is asked only if the member is missing; a failure of the member goes to the
  // caller.
  return findRequest('getMobileCompanionStatus')?.() ?? askCompanion('status');
}

/** Lets devices of the local network in, or shuts them out; answers whether that worked. */
export async function toggleLanCompanion(enabled: boolean): Promise<boolean> {
  const toggle = findRequest('toggleLanCompanion');
  if (toggle) return toggle(enabled);
  // The companion answers with a record where the bridge gives a boolean. Only a success of
  // exactly true counts, so { success: 'true' } gives false.
  return recordOf(await askCompanion('toggle-lan', { enabled })).success === true;
}

export async function generateMobilePairingQr(): Promise<JsonRecord> {
  return findRequest('generateMobilePairingQr')?.() ?? askCompanion('pairing-qr');
}

/**
 * Callers have to expect both a bare list and a record.
 */
export async function listPairedMobileDevices(): Promise<JsonRecord | JsonRecord[]> {
  return findRequest('listPairedMobileDevices')?.() ?? askCompanion('paired-devices');
}

export async function revokePairedMobileDevice(deviceId: string): Promise<boolean> {
  const revoke = findRequest('revokePairedMobileDevice');
  if (revoke) return revoke(deviceId);
  // A refusal gives false, while a request that fails altogether rejects.
  return recordOf(await askCompanion('revoke-device', { deviceId })).success === true;
}

/**
 * The words only complete the refusal, here 'Desktop bridge is unavailable for cloud Space list.'
 */
export const listCloudSpaces = requestOperation('listCloudSpaces', unavailableFor('cloud Space list'));
export const createCloudSpace = requestOperation('createCloudSpace', unavailableFor('cloud Space create'));
export const createCloudBindCode = requestOperation('createCloudBindCode', unavailableFor('cloud bind code'));
export const listCloudDaemonHosts = requestOperation(
  'listCloudDaemonHosts',
  unavailableFor('cloud DaemonHost list'),
);
export const revokeCloudDevice = requestOperation('revokeCloudDevice', unavailableFor('cloud device revoke'));
export const pinCloudProject = requestOperation('pinCloudProject', unavailableFor('project pin'));
export const getLocalCloudDaemonStatus = requestOperation(
  'getLocalCloudDaemonStatus',
  unavailableFor('local control-plane status'),
);
export const enrollCloudDaemon = requestOperation('enrollCloudDaemon', unavailableFor('daemon enrollment'));
