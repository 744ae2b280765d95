/*
 * Runs the mobile handlers against two recorded servers, one in the role of the user's daemon and
 * one in that of the cloud. A call enters through the daemon's gate; the tests then compare the
 * request lines and bodies that each server received, or the answer that reaches the page. The
 * servers, their answers and the environment are shared by the tests, so beforeEach puts requests,
 * answers and identity methods back to a known state.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { mobileBridge } from '../../../shared/api/bridge/mobile.bridge';
import { RecordedDaemon } from '../testing/recorded_daemon';
import { registerMobileIpc } from './mobile.ipc';

const daemon = new RecordedDaemon();
const cloud = new RecordedDaemon();
/**
 * Handed over empty at registration and filled afterwards, so the tests pass only if the handlers
 * read the address when they are called.
 */
const environment: Record<string, string> = {};
beforeAll(async () => {
  registerMobileIpc({ gate: daemon.gate, rpc: daemon.rpc, environment });
  await Promise.all([daemon.start(), cloud.start()]);
  // The spaces around the address and the slash at its end have to be removed, or the recorded
  // paths would not match.
  environment.TESSARIN_API_BASE_URL = ` ${cloud.binding.connection.daemonUrl}/ `;
});
afterAll(() => {
  daemon.stop();
  cloud.stop();
});
beforeEach(() => {
  // Setting the length empties the recorder's own array in place.
  daemon.requests.length = 0;
  cloud.requests.length = 0;
  daemon.answer = {};
  cloud.answer = {};
  // By default the user is signed in and has a token; a test for a stranger replaces these
  // methods.
  daemon.methods.GetGoogleIdentityStatusAsync = () => ({ eventType: 'success' });
  daemon.methods.GetGoogleIdentityDesktopTokenAsync = () => ({ token: 'desktop' });
});

type Member = keyof typeof mobileBridge;
const mobile = '/api/v1/mobile';
const control = '/api/control';
const record = { anything: 1 };

// A row without a body expects the request line alone. Ids and codes keep their spaces, as ' d '
// shows, and resetIdentity counts only as a real true, so the text 'true' is sent as false.
it.each<[member: Member, input: unknown, line: string, body?: unknown]>([
  ['getMobileCompanionStatus', undefined, `GET ${mobile}/status`],
  ['generateMobilePairingQr', undefined, `GET ${mobile}/pairing-qr`],
  ['listPairedMobileDevices', undefined, `GET ${mobile}/paired-devices`],
  ['toggleLanCompanion', true, `POST ${mobile}/toggle-lan`, { enabled: true }],
  ['revokePairedMobileDevice', ' d ', `POST ${mobile}/revoke-device`, { deviceId: ' d ' }],
  ['getLocalCloudDaemonStatus', undefined, 'GET /api/v1/control-plane/status'],
  [
    'enrollCloudDaemon',
    { bindCode: ' c ', resetIdentity: 'true' },
    'POST /api/v1/control-plane/enroll',
    { bindCode: ' c ', resetIdentity: false },
  ],
])('%s of %j asks the daemon', async (member, input, line, body) => {
  await daemon.call(mobileBridge[member], input);
  expect(daemon.requests).toEqual([body === undefined ? [line] : [line, body]]);
});

it.each<[member: Member, input: unknown, line: string, body?: unknown]>([
  ['listCloudSpaces', undefined, `GET ${control}/spaces`],
  ['createCloudSpace', undefined, `POST ${control}/spaces`, {}],
  ['createCloudBindCode', 's', `POST ${control}/bind-codes`, { spaceId: 's' }],
  ['listCloudDaemonHosts', 's 1', `GET ${control}/daemons?spaceId=s%201`],
  ['revokeCloudDevice', record, `POST ${control}/revoke-device`, record],
  ['pinCloudProject', undefined, `POST ${control}/project-pins`, {}],
])('%s of %j asks the cloud in the name of the user', async (member, input, line, body) => {
  // Collects the authorization header of each cloud request. Exactly one entry is expected, built
  // from the token that the daemon gave out: 'Bearer desktop'.
  const tokens: unknown[] = [];
  cloud.answer = (_line, { req }) => {
    tokens.push(req.headers.authorization);
    // The bind code is there for createCloudBindCode, which fails without one; the other rows do
    // not look at their answer.
    return { body: { bindCode: 'c' } };
  };
  await daemon.call(mobileBridge[member], input);
  expect([cloud.requests, tokens]).toEqual([
    [body === undefined ? [line] : [line, body]],
    ['Bearer desktop'],
  ]);
});

describe('a record of the cloud', () => {
  const times = { createdAtUnixMs: 1, updatedAtUnixMs: 2 };
  const own = { spaceId: 's', ...times };
  // Carries more fields than any one answer may pass on. The secret must never arrive, and the
  // daemon, device and project ids only where the expected record names them.
  const sent = { ...own, daemonId: 'd', deviceId: 'v', projectId: 'p', secret: 'x' };

  // A missing status becomes active and a listed space keeps its closed. A space just created is
  // active even when the cloud calls it new, and a null list gives an empty one.
  it.each<[member: Member, body: unknown, answer: unknown]>([
    [
      'listCloudSpaces',
      { spaces: [sent, { ...sent, status: 'closed' }] },
      [
        { ...own, status: 'active' },
        { ...own, status: 'closed' },
      ],
    ],
    ['listCloudSpaces', { spaces: null }, []],
    ['createCloudSpace', { ...sent, status: 'new' }, { ...own, status: 'active' }],
    [
      'listCloudDaemonHosts',
      { daemons: [sent] },
      [{ ...own, status: 'active', daemonId: 'd', deviceId: 'v' }],
    ],
    [
      'pinCloudProject',
      { ...sent, status: 'x' },
      { ...own, status: 'active', daemonId: 'd', projectId: 'p' },
    ],
  ])('reaches the page of %s reduced', async (member, body, answer) => {
    cloud.answer = { body };
    expect(await daemon.call(mobileBridge[member], 's')).toEqual(answer);
  });

  it('binds for ten minutes by a text that a phone reads', async () => {
    // With the clock fixed at 5, the expiry is 5 + 10 * 60 * 1000 = 600005. The space and the
    // ampersand must be escaped in the link, or the code a&b would be cut at the ampersand.
    vi.spyOn(Date, 'now').mockReturnValue(5);
    cloud.answer = { body: { bindCode: 'a&b' } };
    expect(await daemon.call(mobileBridge.createCloudBindCode, 's 1')).toEqual({
      spaceId: 's 1',
      bindCode: 'a&b',
      status: 'active',
      createdAtUnixMs: 5,
      updatedAtUnixMs: 5,
      expiresAtUnixMs: 600_005,
      qrPayload: 'tessarin://bind?spaceId=s%201&bindCode=a%26b',
    });
    vi.restoreAllMocks();
    cloud.answer = { body: {} };
    await expect(daemon.call(mobileBridge.createCloudBindCode, 's')).rejects.toThrow('no bind code');
  });
});

it.each(['toggleLanCompanion', 'revokePairedMobileDevice'] as const)(
  '%s fails when the daemon only answers that it has not done it',
  async (member) => {
    // The refusal sits in the body, so the handler has to look at success and turn false into a
    // rejection with the daemon's explanation.
    daemon.answer = { body: { success: false, errorMessage: 'busy' } };
    await expect(daemon.call(mobileBridge[member], 'd')).rejects.toMatchObject({ explanation: 'busy' });
  },
);

it('asks the cloud nothing for a stranger', async () => {
  const list = () => daemon.call(mobileBridge.listCloudSpaces);
  // The error carries the status but not the text of the cloud's answer.
  cloud.answer = { status: 401, body: 'unread' };
  await expect(list()).rejects.toMatchObject({
    message: 'Cloud control plane request failed (401).',
    status: 401,
  });
  // The refused call above did reach the cloud, so its request is cleared; the last expectation
  // then covers only the two calls that must stop earlier.
  cloud.requests.length = 0;
  daemon.methods.GetGoogleIdentityDesktopTokenAsync = () => ({ token: '' });
  await expect(list()).rejects.toThrow('Google identity desktop token is unavailable.');
  // The token answer of the step before still stands, so the different message shows that the
  // identity status is judged before the token.
  daemon.methods.GetGoogleIdentityStatusAsync = () => ({ eventType: 'pending' });
  await expect(list()).rejects.toThrow('Google identity required for cloud bind.');
  expect(cloud.requests).toEqual([]);
});

it.each([
  [500, '', 'Daemon enrollment returned no body (500).'],
  [500, {}, 'Daemon enrollment failed (500).'],
])('an enrolment that fails with %i and %j says so', async (status, body, refusal) => {
  daemon.answer = { status, body };
  await expect(daemon.call(mobileBridge.enrollCloudDaemon, { bindCode: 'c' })).rejects.toThrow(refusal);
  // The status still says failure, but a body with ok set to false is the daemon's own account and
  // reaches the page as an answer, not as an error.
  daemon.answer = { status, body: { ok: false, reason: 'used' } };
  expect(await daemon.call(mobileBridge.enrollCloudDaemon, { bindCode: 'c' })).toEqual({
    ok: false,
    reason: 'used',
  });
});
