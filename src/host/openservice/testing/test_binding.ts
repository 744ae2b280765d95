import type { BridgeEvent } from '../../../platform/bridge_port';
import { FakeWindow } from '../../../platform/testing/fake_window';
import type { WindowBinding, WindowConnection } from '../../bizservice/window/window_binding';
import type { DaemonChannel } from '../../call/connect_rpc/daemon_channel';
import type { IpcGate } from '../ipc/gate';
import type { DaemonRpc } from '../ipc/handler_ports';

type Methods = Record<string, (argument: unknown) => unknown>;

/** A channel on which a test plays the daemon's part; a method that it doesn't know fails. */
export function createTestChannel(methods: Methods): DaemonChannel & { calls: [string, unknown][] } {
  const calls: [string, unknown][] = [];
  return {
    calls,
    async invoke(name, argument) {
      // Noted before the lookup, so a call that fails for want of a method is still on record.
      calls.push([name, argument]);
      // Looked up at each call, so a test may add or replace methods after the channel is made.
      const method = methods[name];
      if (!method) throw new Error(`The test's daemon has no ${name}.`);
      return method(argument);
    },
    openStream(name) {
      throw new Error(`The test's daemon streams no ${name}.`);
    },
  };
}

/**
 * Pass the channel whose calls the test wants to read; the default one can be reached only through
 * requireHub.
 */
export function createTestRpc(methods: Methods, channel = createTestChannel(methods)): DaemonRpc {
  return {
    requireHub: async () => channel,
    readWithReconnect: (_binding, name, argument) => channel.invoke(name, argument),
    // With a channel from createTestChannel this throws at openStream, before the handlers are
    // subscribed.
    openMainStream: (_binding, name, argument, handlers) =>
      channel.openStream(name, argument).subscribe(handlers),
  };
}

/** A window's binding with a connection that is up; give what the test needs otherwise. */
export function createTestBinding({
  connection = {},
  ...rest
}: Partial<Omit<WindowBinding, 'connection'>> & {
  connection?: Partial<WindowConnection>;
} = {}): WindowBinding {
  // It knows no methods, so a handler that invokes one through the default connection fails until
  // the test overrides ensureConnected.
  const channel = createTestChannel({});
  // Connection fields are merged one by one over the defaults, so replacing ensureConnected alone
  // keeps the rest.
  return {
    windowId: 'win_1',
    window: new FakeWindow(),
    isClosing: false,
    activeChatStreams: new Map(),
    activeAssistantChatStreams: new Map(),
    locale: 'zh-CN',
    appEnv: 'prod',
    appVersion: '0.1.0',
    ...rest,
    connection: {
      state: 'connected',
      generation: 1,
      lastError: null,
      daemonUrl: 'http://127.0.0.1:1',
      token: 'token',
      isFullyConnected: true,
      isClosing: false,
      connect: async () => {},
      connectWithEndpoint: async () => {},
      ensureConnected: async () => channel,
      // Fixed values: overriding state or daemonUrl doesn't change this payload.
      statusPayload: () => ({ state: 'connected', daemonUrl: '', error: null, daemonInfo: null }),
      notifyStatusChanged() {},
      markDaemonProcessExited() {},
      discardDisconnectedChannel() {},
      resetChannelsForRestart: async () => {},
      updateDaemonInfo() {},
      openDaemonStream: (name, argument) => channel.openStream(name, argument),
      hold() {},
      release() {},
      takeChannelForShutdown: () => undefined,
      ...connection,
    },
  };
}

/** A gate that a test calls like a page does, by the channel's name. */
export function createTestGate(): IpcGate & {
  request(binding: WindowBinding, channel: string, payload?: unknown): Promise<unknown>;
} {
  const handlers = new Map<
    string,
    (binding: WindowBinding, payload: unknown, event: BridgeEvent) => unknown
  >();
  return {
    handle: (entry, handler) => void handlers.set(entry.channel, handler),
    // Shares the map with handle, so request reaches both kinds. A second registration for a
    // channel replaces the first.
    on: (entry, handler) => void handlers.set(entry.channel, handler),
    // Being async, it turns a handler's synchronous throw into a rejection, which is what a test
    // awaits.
    async request(binding, channel, payload) {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`No handler for ${channel}.`);
      const { page } = binding.window;
      return handler(binding, payload, { page, frame: { url: page.url, isTopFrame: true } });
    },
  };
}
