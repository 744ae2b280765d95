import type { BridgeEvent } from '../../../platform/bridge_port';
import type { PagePort } from '../../../platform/page_port';
import type { WindowPort } from '../../../platform/window_port';
import type { WindowBinding, WindowConnection } from '../../bizservice/window/window_binding';
import type { DaemonChannel, StreamHandlers } from '../../call/connect_rpc/daemon_channel';
import { createIpcSecurityGate } from '../ipc/gate';
import type { DaemonRpc } from '../ipc/handler_ports';

/** A double with only the given members; a test that needs another one fails by its name. */
function doubleOf<Whole extends object>(members: Partial<Whole>): Whole {
  return new Proxy(members, {
    get(target, name, receiver) {
      if (name in target || typeof name === 'symbol') return Reflect.get(target, name, receiver);
      throw new Error(`The double has no ${name}.`);
    },
  }) as Whole;
}

/**
 * A window with a daemon that answers as the test says. Handlers registered with `gate` and `rpc` are
 * called as the page would call them.
 */
export class ScriptedWindow {
  /** What reached the page. */
  readonly pushes: { channel: string; value: unknown }[] = [];
  /** What the daemon was asked, streams included. */
  readonly calls: [method: string, argument: unknown][] = [];
  /** The open daemon streams, to be fed by the test. */
  readonly streams: Required<StreamHandlers>[] = [];
  /** Answers a unary call, or throws. */
  answer: (method: string, argument: unknown) => unknown = () => ({});
  /** What a wait for the connection waits for. */
  connected: Promise<void> = Promise.resolve();

  private readonly handlers = new Map<string, (event: BridgeEvent, payload: unknown) => unknown>();

  private readonly channel: DaemonChannel = {
    invoke: async (method, argument) => {
      this.calls.push([method, argument]);
      return this.answer(method, argument);
    },
    openStream: (method, argument) => ({
      subscribe: (handlers) => {
        this.calls.push([method, argument]);
        const stream = { complete() {}, error() {}, ...handlers };
        this.streams.push(stream);
        return { dispose: () => this.streams.splice(this.streams.indexOf(stream), 1) };
      },
    }),
  };

  readonly binding = doubleOf<WindowBinding>({
    isClosing: false,
    activeChatStreams: new Map(),
    activeAssistantChatStreams: new Map(),
    window: doubleOf<WindowPort>({
      isDestroyed: false,
      page: doubleOf<PagePort>({
        isDestroyed: false,
        send: (channel, value) => this.pushes.push({ channel, value }),
      }),
    }),
    connection: doubleOf<WindowConnection>({
      ensureConnected: async () => {
        await this.connected;
        return this.channel;
      },
    }),
  });

  readonly gate = createIpcSecurityGate(
    { handle: (channel, handler) => this.handlers.set(channel, handler), on() {} },
    () => this.binding,
  );

  readonly rpc: DaemonRpc = {
    requireHub: (binding) => binding.connection.ensureConnected(),
    readWithReconnect: async (binding, method, argument) =>
      (await binding.connection.ensureConnected()).invoke(method, argument),
    openMainStream: (_binding, method, argument, handlers) =>
      this.channel.openStream(method, argument).subscribe(handlers),
  };

  /** Calls a handler as a page would, with whatever a page might send. */
  async call({ channel }: { channel: string }, payload?: unknown): Promise<unknown> {
    const handler = this.handlers.get(channel);
    if (!handler) throw new Error(`Nobody handles ${channel}.`);
    return handler(doubleOf<BridgeEvent>({}), payload);
  }
}
