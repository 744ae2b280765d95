/*
 * Serves the requests around phones and the cloud, along three paths. Companion requests go to the
 * daemon's mobile addresses through FeatureRequests. Cloud requests go through CloudControlPlane,
 * and most of their answers are cut down to DTOs before a page sees them. Enrolment talks to the
 * daemon directly, because its refusals have to come back as data. registerMobileIpc builds the
 * two helpers and hands them to the registering functions.
 */
import { mobileBridge } from '../../../shared/api/bridge/mobile.bridge';
import { Failure } from '../../../shared/api/failure';
import { isRecord, listOf, recordOf } from '../../../shared/api/json_record';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { askDaemon, queryOf } from '../../call/daemon_http/daemon_request';
import { cloudBindCode, cloudDaemonHost, cloudProjectPin, cloudSpace } from '../dto/cloud.dto';
import { CloudControlPlane } from './cloud_control_plane';
import { FeatureRequests } from './feature_requests';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';

const COMPANION = '/api/v1/mobile';

function registerCompanion(companion: FeatureRequests): void {
  const { gate } = companion;
  companion.get(mobileBridge.getMobileCompanionStatus, 'query mobile status', `${COMPANION}/status`);
  companion.get(mobileBridge.generateMobilePairingQr, 'generate pairing QR', `${COMPANION}/pairing-qr`);
  const devices = `${COMPANION}/paired-devices`;
  companion.get(mobileBridge.listPairedMobileDevices, 'list paired mobile devices', devices);
  // The page sends a bare value, which is wrapped here into the body that the daemon expects: true
  // becomes { enabled: true }.
  gate.handle(mobileBridge.toggleLanCompanion, (binding, enabled) =>
    companion.command(binding, 'toggle LAN companion', `${COMPANION}/toggle-lan`, { enabled }),
  );
  gate.handle(mobileBridge.revokePairedMobileDevice, (binding, deviceId) =>
    companion.command(binding, 'revoke mobile device', `${COMPANION}/revoke-device`, { deviceId }),
  );
}

function registerCloud(gate: IpcGate, cloud: CloudControlPlane): void {
  gate.handle(mobileBridge.listCloudSpaces, async (binding) =>
    listOf((await cloud.get(binding, 'spaces')).spaces).map(cloudSpace),
  );
  // The status is set after the spread, so it replaces whatever cloudSpace took from the answer.
  gate.handle(mobileBridge.createCloudSpace, async (binding) => ({
    ...cloudSpace(await cloud.post(binding, 'spaces', {})),
    status: 'active',
  }));
  // The cloud supplies only the code. The space id comes from the request and the time from the
  // host's clock, read once the answer is there, so the lifetime counts from then.
  gate.handle(mobileBridge.createCloudBindCode, async (binding, spaceId) => {
    const { bindCode } = await cloud.post(binding, 'bind-codes', { spaceId });
    return cloudBindCode(spaceId, bindCode, Date.now());
  });
  // queryOf escapes the id: 's 1' becomes spaceId=s%201.
  gate.handle(mobileBridge.listCloudDaemonHosts, async (binding, spaceId) =>
    listOf((await cloud.get(binding, `daemons${queryOf({ spaceId })}`)).daemons).map(cloudDaemonHost),
  );
  gate.handle(mobileBridge.revokeCloudDevice, async (binding, revocation) => {
    const { success } = await cloud.post(binding, 'revoke-device', revocation);
    // Only an explicit false counts as a refusal; an answer without success passes as done.
    if (success === false) throw new Error('The cloud did not revoke the device.');
    return true;
  });
  gate.handle(mobileBridge.pinCloudProject, async (binding, pin) =>
    cloudProjectPin(await cloud.post(binding, 'project-pins', pin)),
  );
}

/** The daemon's own account of an enrolment, also of a refused one. */
async function enroll(binding: WindowBinding, input: unknown): Promise<unknown> {
  if (!isRecord(input)) throw new Error('A bind code is required.');
  const { status, isSuccess, text } = await askDaemon(binding.connection, {
    method: 'POST',
    path: '/api/v1/control-plane/enroll',
    body: { bindCode: input.bindCode, resetIdentity: input.resetIdentity === true },
  });
  // Checked before parsing, because JSON.parse would fail on an empty text with an error that
  // hides the status.
  if (text === '') throw new Error(`Daemon enrollment returned no body (${status}).`);
  const answer: unknown = JSON.parse(text);
  // A failed status is an error unless the body says ok: false. So 500 with {} throws, while 500
  // with { ok: false, reason: 'used' } is returned for the page to show.
  if (!isSuccess && recordOf(answer).ok !== false)
    throw new Failure(`Daemon enrollment failed (${status}).`, { status });
  return answer;
}

interface MobileIpcOptions {
  gate: IpcGate;
  rpc: DaemonRpc;
  /**
   * Defaults to the environment of the process; a test passes its own record to point at another
   * cloud.
   */
  environment?: Readonly<Record<string, string | undefined>>;
}

/** The ways to the user's agents from elsewhere: the phone on the same network and the cloud. */
export function registerMobileIpc({ gate, rpc, environment = process.env }: MobileIpcOptions): void {
  const companion = new FeatureRequests(gate, rpc);
  registerCompanion(companion);
  registerCloud(gate, new CloudControlPlane(rpc, environment));
  const status = '/api/v1/control-plane/status';
  companion.get(mobileBridge.getLocalCloudDaemonStatus, 'query local control-plane status', status);
  gate.handle(mobileBridge.enrollCloudDaemon, async (binding, input) => {
    // Has to come first: enroll reads binding.connection, which should be looked at only once the
    // hub is there.
    await rpc.requireHub(binding);
    return enroll(binding, input);
  });
}
