import { DaemonConnection, type DaemonConnectionPorts } from '../domainservice/connection/daemon_connection';
import type { WindowBinding, WindowConnection } from './window/window_binding';
import { isWindowUsable } from './window/window_push';

interface DaemonConnectionOrchestratorOptions
  extends Omit<DaemonConnectionPorts, 'isWindowUsable' | 'onHubEvent'> {
  emitHubEvent(binding: WindowBinding, eventName: string, payload: unknown): void;
  notifyWindow(binding: WindowBinding): void;
  /** Ends the window's chat and assistant streams with this reason. */
  invalidateStreams(binding: WindowBinding, reason: string): void;
}

/**
 * Joins a daemon connection to the windows that hold it: a main window, and those popped out of it. It serves as long
 * as one of them is there, whichever that is.
 */
export class DaemonConnectionOrchestrator extends DaemonConnection implements WindowConnection {
  private readonly holders: Set<WindowBinding>;

  constructor(options: DaemonConnectionOrchestratorOptions) {
    const holders = new Set<WindowBinding>();
    super({
      ...options,
      isWindowUsable: () => [...holders].some(isWindowUsable),
      onHubEvent: (eventName, payload) => {
        for (const binding of holders) options.emitHubEvent(binding, eventName, payload);
      },
    });
    this.holders = holders;
    this.onStatusChanged(() => holders.forEach(options.notifyWindow));
    this.onStreamsInvalidated((reason) => {
      for (const binding of holders) options.invalidateStreams(binding, reason);
    });
  }

  get isClosing(): boolean {
    return [...this.holders].every(({ isClosing }) => isClosing);
  }

  hold(binding: WindowBinding): void {
    this.holders.add(binding);
  }

  /** The last window's release ends the link. */
  release(binding: WindowBinding): void {
    this.holders.delete(binding);
    if (this.holders.size === 0) this.end();
  }
}
