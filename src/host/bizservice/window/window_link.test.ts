import { afterEach, expect, test, vi } from 'vitest';
import { startDaemon, type TestDaemon } from '../../../daemon/testing/start_daemon';
import { FakeWindow } from '../../../platform/testing/fake_window';
import { createStreamRecord } from '../../domainservice/stream/active_stream_registry';
import { createTestBinding } from '../../openservice/testing/test_binding';
import { HubEventRouter } from '../hub_event/hub_event_router';
import { RelayBrokerSync } from './relay_broker_sync';
import type { WindowBinding } from './window_binding';
import { WindowLink } from './window_link';

const daemons: TestDaemon[] = [];

afterEach(async () => {
  await Promise.all(daemons.map((daemon) => daemon.kill()));
  vi.restoreAllMocks();
});

test('a window hears of its daemon’s events, of its death and of the next one', async () => {
  for (const level of ['log', 'info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  const daemon = await startDaemon();
  daemons.push(daemon);
  let { endpoint } = daemon;
  const reloadBroker = vi.fn(async () => ({}));
  const link = new WindowLink({
    dataDir: '~/data',
    getOrStartOwnedDaemon: async () => endpoint,
    router: new HubEventRouter({
      adaptBrowserSessionStatus: () => undefined,
      adaptHubBrowserRelayEvent: () => undefined,
    }),
    relaySync: new RelayBrokerSync(reloadBroker),
  });
  const window = new FakeWindow();
  const connection = link.createConnectionOrchestrator({
    binding: () => binding,
    initialEndpoint: endpoint,
    initialLocale: 'zh-CN',
    startupError: undefined,
  });
  const binding: WindowBinding = { ...createTestBinding({ window, locale: 'en-US' }), connection };
  binding.activeChatStreams.set('r', createStreamRecord({ requestId: 'r', sessionId: 's' }));
  const pushesOn = (channel: string) =>
    window.page.sent.filter(([name]) => name === channel).map(([, value]) => value);

  const channel = await connection.ensureConnected();
  await channel.invoke('RegisterProjectAsync', { path: daemon.dataDir, name: 'home' });
  await vi.waitFor(() => expect(pushesOn('desktop:project-event-changed')).toHaveLength(1));

  await daemon.kill();
  const lost = 'Daemon connection lost, attempting to reconnect...';
  await vi.waitFor(() =>
    expect(pushesOn('desktop:chat-stream-event')).toEqual([
      { requestId: 'r', sessionId: 's', type: 'error', error: lost, code: 'CONNECTION_LOST' },
    ]),
  );
  connection.markDaemonProcessExited('ended');

  const next = await startDaemon();
  daemons.push(next);
  endpoint = next.endpoint;
  const projects = await (await connection.ensureConnected()).invoke('ListProjectsAsync');
  expect(projects).toEqual(expect.any(Array));
  await vi.waitFor(() => expect(connection.isFullyConnected).toBe(true));

  const firstUrl = daemon.endpoint.daemonUrl;
  const status = (state: string, daemonUrl: string, error: string | null) =>
    expect.objectContaining({ state, daemonUrl, error, dataDir: '~/data' });
  expect(pushesOn('desktop:daemon-status-changed')).toEqual([
    status('connecting', firstUrl, null),
    status('connected', firstUrl, null),
    status('reconnecting', firstUrl, lost),
    status('error', firstUrl, 'ended'),
    status('connecting', firstUrl, 'ended'),
    status('connected', endpoint.daemonUrl, null),
  ]);
  expect(reloadBroker.mock.calls).toEqual([[daemon.endpoint], [endpoint]]);
});
