import { FakeWindow } from '../../../platform/testing/fake_window';
import type { DaemonChannel, StreamHandlers } from '../../call/connect_rpc/daemon_channel';
import type { DaemonRpc } from '../ipc/handler_ports';
import { createTestBinding, createTestGate } from './test_binding';

/**
 * A window with a daemon that answers as the test says. Handlers registered with `gate` and `rpc` are
 * called as the page would call them.
 */
export class ScriptedWindow {
  /** All requests to the daemon, streams included. */
  readonly calls: [method: string, argument: unknown][] = [];
  /** The open daemon streams, to be fed by the test. */
  readonly streams: Required<StreamHandlers>[] = [];
  /** Answers a unary call, or throws. */
  answer: (method: string, argument: unknown) => unknown = () => ({});
  /** Calls wait for it as for the connection. */
  connected: Promise<void> = Promise.resolve();

  private readonly channel: DaemonChannel = {
    invoke: async (method, argument) => {
      this.calls.push([method, argument]);
      return this.answer(method, argument);
    },
    openStream: (method, argument) => ({
      subscribe: (handlers) => {
        this.calls.push([method, argument]);
        const stream = { complete() {}, error() {}, whenReady: () => undefined, ...handlers };
        this.streams.push(stream);
        return { dispose: () => this.streams.splice(this.streams.indexOf(stream), 1) };
      },
    }),
  };

  private readonly window = new FakeWindow();
  readonly gate = createTestGate();
  readonly binding = createTestBinding({
    window: this.window,
    connection: {
      ensureConnected: async () => {
        await this.connected;
        return this.channel;
      },
    },
  });

  readonly rpc: DaemonRpc = {
    requireHub: (binding) => binding.connection.ensureConnected(),
    readWithReconnect: async (binding, method, argument) =>
      (await binding.connection.ensureConnected()).invoke(method, argument),
    openMainStream: (_binding, method, argument, handlers) =>
      this.channel.openStream(method, argument).subscribe(handlers),
  };

  readonly page = this.window.page;

  get pushes(): [channel: string, value: unknown][] {
    return this.page.sent;
  }

  /** Calls a handler as a page would, with whatever a page might send. */
  call({ channel }: { channel: string }, payload?: unknown): Promise<unknown> {
    return this.gate.request(this.binding, channel, payload);
  }
}
