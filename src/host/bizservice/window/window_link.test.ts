/*
 * Runs window connections against daemons started for the test and checks what the pages of fake
 * windows were sent. The first test takes one window through a connection, the daemon's death and
 * a successor. The second lets two bindings share one connection and releases them one after the
 * other.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startDaemon, type TestDaemon } from '../../../daemon/testing/start_daemon';
import { FakeWindow } from '../../../platform/testing/fake_window';
import type { DaemonEndpoint } from '../../call/connect_rpc/daemon_channel';
import { setHostLocale } from '../../common/texts/host_texts';
import { createStreamRecord } from '../../domainservice/stream/active_stream_registry';
import { createTestBinding } from '../../openservice/testing/test_binding';
import { HubEventRouter } from '../hub_event/hub_event_router';
import { RelayBrokerSync } from './relay_broker_sync';
import type { WindowBinding } from './window_binding';
import { WindowLink } from './window_link';

const daemons: TestDaemon[] = [];

// The texts expected below are English, and the host's locale is shared state that outlasts a
// test.
beforeEach(() => setHostLocale('en-US'));

afterEach(async () => {
  // The list is never emptied and the first test kills a daemon itself, so kill has to bear
  // repeated calls.
  await Promise.all(daemons.map((daemon) => daemon.kill()));
  vi.restoreAllMocks();
});

function createLink(getOrStartOwnedDaemon: () => Promise<DaemonEndpoint>) {
  for (const level of ['log', 'info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  const reloadBroker = vi.fn(async () => ({}));
  const link = new WindowLink({
    dataDir: '~/data',
    getOrStartOwnedDaemon,
    router: new HubEventRouter({
      adaptBrowserSessionStatus: () => undefined,
      adaptHubBrowserRelayEvent: () => undefined,
    }),
    relaySync: new RelayBrokerSync(reloadBroker),
    onStatus() {},
  });
  return { link, reloadBroker };
}

test('a window hears of its daemon’s events, of its death and of the next one', async () => {
  const daemon = await startDaemon();
  daemons.push(daemon);
  let { endpoint } = daemon;
  // The closure reads the variable at each call, so assigning endpoint later leads the same
  // connection to the next daemon.
  const { link, reloadBroker } = createLink(async () => endpoint);
  const window = new FakeWindow();
  const connection = link.createConnection();
  const binding: WindowBinding = { ...createTestBinding({ window, locale: 'en-US' }), connection };
  connection.hold(binding);
  // Gives the loss of the daemon an open stream to end; the error event expected below carries
  // these two ids.
  binding.activeChatStreams.set('r', createStreamRecord({ requestId: 'r', sessionId: 's' }));
  const pushesOn = (channel: string) =>
    window.page.sent.filter(([name]) => name === channel).map(([, value]) => value);

  const channel = await connection.ensureConnected();
  await channel.invoke('RegisterProjectAsync', { path: daemon.dataDir, name: 'home' });
  // The event reaches the page by a push of its own, so the answer to the call doesn't prove that
  // it has arrived.
  await vi.waitFor(() => expect(pushesOn('desktop:project-event-changed')).toHaveLength(1));

  await daemon.kill();
  const lost = 'Daemon connection lost, attempting to reconnect...';
  await vi.waitFor(() =>
    expect(pushesOn('desktop:chat-stream-event')).toEqual([
      { requestId: 'r', sessionId: 's', type: 'error', error: lost, code: 'CONNECTION_LOST' },
    ]),
  );
  // Comes after the loss has been noticed, since the list below expects "reconnecting" before
  // "error" with the text "ended".
  connection.markDaemonProcessExited(() => 'ended');

  const next = await startDaemon();
  daemons.push(next);
  endpoint = next.endpoint;
  const projects = await (await connection.ensureConnected()).invoke('ListProjectsAsync');
  expect(projects).toEqual(expect.any(Array));
  // The last status and the second broker reload are checked once, without waiting, so the
  // connection has to be complete first.
  await vi.waitFor(() => expect(connection.isFullyConnected).toBe(true));

  const firstUrl = daemon.endpoint.daemonUrl;
  const status = (state: string, daemonUrl: string, error: string | null) =>
    expect.objectContaining({ state, daemonUrl, error, dataDir: '~/data' });
  // Order and number are exact. The old address and the error stay in the "connecting" status and
  // give way only when the new daemon is connected.
  expect(pushesOn('desktop:daemon-status-changed')).toEqual([
    status('connecting', '', null),
    status('connected', firstUrl, null),
    status('reconnecting', firstUrl, lost),
    status('error', firstUrl, 'ended'),
    status('connecting', firstUrl, 'ended'),
    status('connected', endpoint.daemonUrl, null),
  ]);
  // Six statuses, but only two reloads: one for each daemon that was reached.
  expect(reloadBroker.mock.calls).toEqual([[daemon.endpoint], [endpoint]]);
});

test('a popped-out window hears of the daemon too, also when its main window has closed', async () => {
  const daemon = await startDaemon();
  daemons.push(daemon);
  const connection = createLink(async () => daemon.endpoint).link.createConnection();
  const [main, popped] = [new FakeWindow(), new FakeWindow()].map((window) => ({
    ...createTestBinding({ window }),
    connection,
    window,
  }));
  if (!main || !popped) throw new Error('No windows.');
  connection.hold(main);
  connection.hold(popped);
  // The main window goes before there is any connection, so its page must hear nothing at all.
  main.isClosing = true;
  connection.release(main);
  const channel = await connection.ensureConnected();
  await channel.invoke('RegisterProjectAsync', { path: daemon.dataDir, name: 'home' });
  // The set folds repeated statuses into one and keeps the order in which the channels were first
  // heard.
  const heard = () => [...new Set(popped.window.page.sent.map(([name]) => name))];
  await vi.waitFor(() =>
    expect(heard()).toEqual(['desktop:daemon-status-changed', 'desktop:project-event-changed']),
  );
  expect(main.window.page.sent).toEqual([]);
  connection.release(popped);
  // The daemon still runs, but no binding is left for which to connect.
  await expect(connection.ensureConnected()).rejects.toThrow('Window was closed during connection.');
});
