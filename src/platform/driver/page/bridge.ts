/*
 * Keeps at most one handler per channel for requests, which are answered, and one for messages,
 * which are not.
 */
import type { BridgeEvent, BridgePort } from '../../bridge_port';

type Handler = (event: BridgeEvent, payload: unknown) => unknown;

/** The host's handlers, shared by all pages. */
export class Bridge implements BridgePort {
  private readonly requestHandlers = new Map<string, Handler>();
  private readonly messageHandlers = new Map<string, Handler>();

  handle(channel: string, handler: Handler): void {
    // A second handler would silently replace the first one.
    if (this.requestHandlers.has(channel)) throw new Error(`The channel '${channel}' has a handler already.`);
    this.requestHandlers.set(channel, handler);
  }

  on(channel: string, handler: (event: BridgeEvent, payload: unknown) => void): void {
    if (this.messageHandlers.has(channel)) throw new Error(`The channel '${channel}' has a handler already.`);
    this.messageHandlers.set(channel, handler);
  }

  /**
   * Being async, it turns a missing handler or one that throws into a rejected promise, never a
   * throw at the caller.
   */
  async request(channel: string, event: BridgeEvent, payload: unknown): Promise<unknown> {
    const handler = this.requestHandlers.get(channel);
    if (!handler) throw new Error(`No handler registered for '${channel}'`);
    return handler(event, payload);
  }

  /**
   * A message without a handler is dropped, but an error thrown by a handler reaches the caller.
   */
  tell(channel: string, event: BridgeEvent, payload: unknown): void {
    this.messageHandlers.get(channel)?.(event, payload);
  }
}
