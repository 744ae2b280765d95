import type { BridgeEvent, BridgePort } from '../../../platform/bridge_port';
import type { MessageEntry, RequestEntry } from '../../../shared/api/bridge/table_entry';
import type { WindowBinding } from '../../bizservice/window/window_binding';

/** The guard in front of every bridge request: a handler only runs for a window of this application. */
export interface IpcGate {
  /** The payload comes from a page and is unchecked; the answer must be what the bridge table promises. */
  handle<Arguments extends unknown[], Payload, Answer, HostAnswer>(
    entry: RequestEntry<Arguments, Payload, Answer, HostAnswer>,
    handler: (
      binding: WindowBinding,
      payload: unknown,
      event: BridgeEvent,
    ) => HostAnswer | Promise<HostAnswer>,
  ): void;
  on(
    entry: MessageEntry,
    handler: (binding: WindowBinding, payload: unknown, event: BridgeEvent) => void,
  ): void;
}

/** `resolveBinding` answers the caller's binding or throws the reason why it has none. */
export function createIpcSecurityGate(
  bridge: BridgePort,
  resolveBinding: (event: BridgeEvent) => WindowBinding,
): IpcGate {
  return {
    handle(entry, handler) {
      bridge.handle(entry.channel, (event, payload) => handler(resolveBinding(event), payload, event));
    },
    on(entry, handler) {
      bridge.on(entry.channel, (event, payload) => {
        let binding: WindowBinding;
        try {
          binding = resolveBinding(event);
        } catch {
          return; // A one-way message from a stranger is dropped without a trace for the page.
        }
        handler(binding, payload, event);
      });
    },
  };
}
