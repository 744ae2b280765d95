/*
 * Checks that the host's handlers cover the bridge and that no request gets past the gate.
 * registerAll builds the services on fakes, registers the main group and the leaf groups through
 * one real gate, and returns two maps from channel to wrapped handler. The first test compares
 * these maps with the bridge tables; the second calls the request handlers with an event that the
 * gate has to refuse. Both tests read the same maps and change nothing in them.
 */
import { describe, expect, it } from 'vitest';
import type { AppPort } from '../../../platform/app_port';
import type { BridgeEvent, BridgePort } from '../../../platform/bridge_port';
import { FakeDesktop } from '../../../platform/testing/fake_desktop';
import { FakeViews } from '../../../platform/testing/fake_views';
import { FakeWindow, FakeWindows } from '../../../platform/testing/fake_window';
import { bridgeTable, browserRelayTable } from '../../../shared/api/bridge/bridge_table';
import { AppUpdateService } from '../../bizservice/app_update/app_update_service';
import { UpdateSchedule } from '../../bizservice/app_update/update_schedule';
import { RelayBroker } from '../../bizservice/browser/relay_broker';
import { RelayExtensionExporter } from '../../bizservice/browser/relay_extension_exporter';
import { createTestBrowser, fakeSealer } from '../../bizservice/browser/testing/test_browser';
import { ProcessSampler } from '../../bizservice/perf/process_sampler';
import { UserPrefsBizService } from '../../bizservice/user_prefs/user_prefs_bizservice';
import { VoiceBizService } from '../../bizservice/voice/voice_bizservice';
import { HostState } from '../../bizservice/window/host_state';
import { UnsavedWork } from '../../bizservice/window/unsaved_work';
import { WindowBizService } from '../../bizservice/window/window_bizservice';
import { UpdateTrial } from '../../call/install/update_trial';
import { PerfHistoryStore } from '../../call/perf_history/perf_history_store';
import { createKeychainCipher } from '../../call/storage/keychain_cipher';
import { UserPrefsStorage } from '../../call/storage/user_prefs_storage';
import { WindowAdapter } from '../../call/window/window_adapter';
import { createTestRpc } from '../testing/test_binding';
import { createIpcSecurityGate } from './gate';
import { registerLeafIpcHandlers } from './handler_registry';
import { registerMainIpc } from './main.ipc';

type Handler = Parameters<BridgePort['handle']>[1];

/** Registers every handler of the host on a bridge that refuses a second one for a channel. */
function registerAll() {
  const requests = new Map<string, Handler>();
  // Kept apart from the requests, so a message channel that was registered as a request still
  // shows up as unserved.
  const messages = new Map<string, Handler>();
  const add = (map: Map<string, Handler>) => (channel: string, handler: Handler) => {
    // Map.set would silently replace the first handler; the throw makes a channel claimed by two
    // groups fail the registration.
    if (map.has(channel)) throw new Error(`A second handler for ${channel}.`);
    map.set(channel, handler);
  };
  // The resolver refuses whatever it is given, so no handler body runs behind this gate. The
  // second test looks for the text of this error.
  const gate = createIpcSecurityGate({ handle: add(requests), on: add(messages) }, () => {
    throw new Error('refused by the gate');
  });
  const app: Pick<AppPort, 'getName' | 'setMenu' | 'useMenuItem'> = {
    getName: () => 'tessarin',
    setMenu() {},
    useMenuItem() {},
  };
  const desktop = new FakeDesktop();
  const windowBizService = new WindowBizService(new WindowAdapter(app, new FakeWindows()), desktop);
  const rpc = createTestRpc({});
  const installed = {
    applicationPath: '/a',
    resourcesPath: '/a',
    isPackaged: true,
    version: '1',
    runtimeVersion: '1',
    getPath: () => '/nowhere',
    relaunch() {},
    notify() {},
  };
  const storage = new UserPrefsStorage('/nowhere');
  const updates = new AppUpdateService({
    app: installed,
    windows: new FakeWindows(),
    storage,
    dataDir: '/nowhere',
    trial: new UpdateTrial('/nowhere'),
    showItemInFolder() {},
    restartDaemon: async () => true,
    reloadWindows() {},
    mayEnd: async () => true,
    quit() {},
  });
  // Shares the gate with the leaf groups below, so a channel claimed by both sides throws as well.
  registerMainIpc({
    gate,
    rpc,
    windowBizService,
    ownedDaemon: { restartOwnedDaemonAndReconnect: async () => true },
  });
  const relayExporter = new RelayExtensionExporter({
    dataDir: '/nowhere',
    cipher: createKeychainCipher(fakeSealer),
    resourcesPath: '/nowhere',
    isPackaged: true,
  });
  registerLeafIpcHandlers({
    gate,
    rpc,
    host: desktop,
    desktop,
    ownedDaemon: { forgetFailures() {} },
    session: { getCookies: async () => [] },
    windowBizService,
    unsavedWork: new UnsavedWork(),
    state: new HostState(),
    userPrefsBizService: new UserPrefsBizService(storage),
    appUpdateService: updates,
    updateSchedule: new UpdateSchedule({ updates }),
    voiceBizService: new VoiceBizService({ resourcesPath: '/nowhere' }),
    processSampler: new ProcessSampler({
      app: { getProcessMetrics: async () => [] },
      windows: new FakeWindows(),
    }),
    perfHistoryStore: new PerfHistoryStore({ dataDir: '/nowhere' }),
    proxyService: createTestBrowser().proxies,
    relayExporter,
    relayBroker: new RelayBroker(relayExporter),
    views: new FakeViews(),
    providerDataDir: '/nowhere',
    profileDir: '/nowhere',
    shownDataDir: '~',
  });
  return { requests, messages };
}

describe('the handlers of the host', () => {
  // Runs while the suite is being collected, so a duplicate channel or a failing constructor
  // breaks the suite before either test starts.
  const { requests, messages } = registerAll();
  const entries = [...Object.values(bridgeTable), ...Object.values(browserRelayTable)];
  const channels = (kind: string) =>
    entries.filter((entry) => entry.kind === kind).map(({ channel }) => channel);

  it('serve every member of the bridge', () => {
    // Comparing the leftovers with an empty list makes a failure print the channels that lack a
    // handler. The check goes one way: a registered channel that is in neither table is not
    // reported.
    expect(channels('request').filter((channel) => !requests.has(channel))).toEqual([]);
    expect(channels('message').filter((channel) => !messages.has(channel))).toEqual([]);
  });

  it('all stand behind the gate', () => {
    const { page } = new FakeWindow();
    const event: BridgeEvent = { page, frame: undefined };
    // Collects the requests that are not refused. The gate resolves the binding synchronously,
    // before it calls the handler, so a refusal arrives as a plain throw and needs no await. Only
    // requests can be judged this way: for messages the gate catches the refusal and returns,
    // which looks the same as a handler that ran.
    const open = [...requests].filter(([, handler]) => {
      try {
        handler(event, undefined);
        return true;
      } catch (error) {
        // An error with another text counts as open too, since it did not come from the resolver.
        return !String(error).includes('refused by the gate');
      }
    });
    expect(open.map(([channel]) => channel)).toEqual([]);
  });
});
