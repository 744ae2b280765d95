/*
 * Runs the relay handlers against a recorded daemon, with a real exporter and broker that keep
 * their data in a temporary folder. A call goes through the gate to the handler, and the tests
 * compare both its answer and the HTTP requests that the daemon saw. The exporter is shared and
 * keeps its token and port between tests, so their order matters: the tests that expect no token,
 * or port 19820, have to run before the one that rotates the token and sets port 2000.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import { FakeDesktop } from '../../../platform/testing/fake_desktop';
import { browserRelayBridge } from '../../../shared/api/bridge/browser_relay.bridge';
import { RelayBroker } from '../../bizservice/browser/relay_broker';
import { RelayExtensionExporter } from '../../bizservice/browser/relay_extension_exporter';
import { fakeSealer } from '../../bizservice/browser/testing/test_browser';
import { createKeychainCipher } from '../../call/storage/keychain_cipher';
import { RecordedDaemon } from '../testing/recorded_daemon';
import { registerBrowserRelayIpc } from './browser_relay.ipc';

/**
 * The folder is made while the module loads, because the exporter below needs its path before
 * beforeAll runs.
 */
const folder = mkdtempSync(join(tmpdir(), 'relay-ipc-'));
const daemon = new RecordedDaemon();
const desktop = new FakeDesktop();
const relayExporter = new RelayExtensionExporter({
  dataDir: folder,
  cipher: createKeychainCipher(fakeSealer),
  resourcesPath: folder,
  isPackaged: true,
  environment: {},
});
registerBrowserRelayIpc({
  gate: daemon.gate,
  host: desktop,
  relayExporter,
  relayBroker: new RelayBroker(relayExporter),
});

beforeAll(() => daemon.start());
afterAll(() => {
  daemon.stop();
  rmSync(folder, { recursive: true });
});
// Answer and requests belong to the shared daemon, so without this reset a test would see the
// requests of the one before it. The array is emptied in place, which keeps the daemon's own
// reference to it valid.
afterEach(() => {
  daemon.answer = {};
  daemon.requests.length = 0;
});

const ROUTE = '/api/v1/browser/relay';
/**
 * This is the status expected when the broker tells nothing usable. The tests below override just
 * the fields that an answer changes.
 */
const offline = { state: 'offline', port: 19820, wsUrl: 'ws://127.0.0.1:19820/relay/ws', attachedTabs: [] };

// The address follows the reported port, so port 5 also changes wsUrl. A failed answer gives the
// state 'error' with its message, or 'HTTP 502' where the body has none. A body that is a list
// instead of a record counts as offline.
it.each([
  [
    { body: { state: 'listening', port: 5 } },
    { ...offline, state: 'listening', port: 5, wsUrl: 'ws://127.0.0.1:5/relay/ws' },
  ],
  [
    { status: 500, body: { message: 'broken' } },
    { ...offline, state: 'error', lastError: 'broken' },
  ],
  [
    { status: 502, body: '' },
    { ...offline, state: 'error', lastError: 'HTTP 502' },
  ],
  [{ body: '[]' }, offline],
])('tells what the broker answers with %j', async (answer, status) => {
  daemon.answer = answer;
  expect(await daemon.call(browserRelayBridge.getStatus)).toMatchObject(status);
});

it('is offline without a daemon', async () => {
  const { connection } = daemon.binding;
  const { daemonUrl } = connection;
  // The status is asked of an address where no daemon answers, which has to read as offline and
  // not as a thrown error.
  Object.assign(connection, { daemonUrl: 'http://127.0.0.1:1' });
  expect(await daemon.call(browserRelayBridge.getStatus)).toMatchObject(offline);
  // Once the connection isn't full, a change of tabs is refused with a message of its own.
  Object.assign(connection, { isFullyConnected: false });
  expect(await daemon.call(browserRelayBridge.detachTab, { all: true })).toEqual({
    ok: false,
    error: 'Daemon connection unavailable',
  });
  // The binding is shared, so the later tests need the real address and state back.
  Object.assign(connection, { daemonUrl, isFullyConnected: true });
});

it('makes a token only for whoever wants to pair, and tells the broker at once', async () => {
  const broker = new RelayBroker(relayExporter);
  await broker.reloadIfConnected(daemon.binding.connection);
  // As long as no token exists, a reload sends nothing, and asking for one doesn't create a token
  // either.
  expect(daemon.requests).toEqual([]);
  await daemon.call(browserRelayBridge.getConfig);
  await daemon.call(browserRelayBridge.getPairingInfo);
  const tokenSha256 = relayExporter.getTokenSha256();
  // getConfig makes the token and causes the one reload. getPairingInfo then finds the same hash
  // before and after its reading, so it sends no second one.
  expect(daemon.requests).toEqual([[`POST ${ROUTE}/reload`, { port: 19820, tokenSha256 }]]);
});

it('tells the broker a new port and token, but never the token itself', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await daemon.call(browserRelayBridge.updatePort, { port: 2000 });
  daemon.answer = { status: 500 }; // The broker hears of it later.
  // The daemon answers this reload with status 500, yet the rotation still succeeds and returns
  // the settings with the port set just before.
  expect(await daemon.call(browserRelayBridge.rotateToken)).toMatchObject({ port: 2000 });
  const tokenSha256 = expect.stringMatching(/^[0-9a-f]{64}$/);
  // The body is compared as a whole, so a raw token sent beside the hash would fail the test.
  const reload = [`POST ${ROUTE}/reload`, { port: 2000, tokenSha256 }];
  expect(daemon.requests).toEqual([reload, reload]);
  await expect(daemon.call(browserRelayBridge.updatePort, { port: 80 })).rejects.toThrow(
    '[RELAY_INVALID_PORT]',
  );
  // Port 80 is refused before the broker is told, so the count stays at the two earlier reloads.
  expect(daemon.requests).toHaveLength(2);
});

// The text '7' arrives as the number 7. A single browserId or connectionId is sent under both
// names, and all is doubled as detachAll. Without input, detaching sends an empty body.
it.each([
  [
    'activateTab',
    { tabId: '7', browserId: ' b ' },
    'activate',
    { tabId: 7, connectionId: 'b', browserId: 'b' },
  ],
  [
    'detachTab',
    { all: true, connectionId: 'c' },
    'detach',
    { connectionId: 'c', browserId: 'c', all: true, detachAll: true },
  ],
  ['detachTab', undefined, 'detach', {}],
] as const)('%s of %j asks the broker', async (member, input, action, body) => {
  expect(await daemon.call(browserRelayBridge[member], input)).toEqual({ ok: true });
  // The request itself succeeds here; the refusal stands in the body and has to reach the caller
  // unchanged.
  daemon.answer = { body: { ok: false, error: 'no such tab' } };
  expect(await daemon.call(browserRelayBridge[member], input)).toEqual({ ok: false, error: 'no such tab' });
  expect(daemon.requests[0]).toEqual([`POST ${ROUTE}/tabs/${action}`, body]);
});

it('refuses a tab that can’t be one, and leaves an export that the user gives up', async () => {
  expect(await daemon.call(browserRelayBridge.activateTab, { tabId: 1.5 })).toEqual({
    ok: false,
    error: 'Invalid relay tabId',
  });
  expect(daemon.requests).toEqual([]);
  expect(await daemon.call(browserRelayBridge.exportExtension, { chooseDirectory: true })).toMatchObject({
    ok: false,
    error: 'EXPORT_CANCELED',
  });
  // No folder is named, so the last export directory is tried; it doesn't exist here, and the
  // answer is false.
  expect(await daemon.call(browserRelayBridge.revealExportDir)).toBe(false);
});
