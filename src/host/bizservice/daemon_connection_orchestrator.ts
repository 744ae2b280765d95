import {
  DaemonConnection,
  type DaemonConnectionPorts,
  type InitialConnection,
} from '../domainservice/connection/daemon_connection';
import type { WindowConnection } from './window/window_binding';

interface DaemonConnectionOrchestratorOptions extends DaemonConnectionPorts {
  initial: InitialConnection;
  isClosing(): boolean;
  notifyWindow(): void;
  /** Ends the window's chat and assistant streams with this reason. */
  invalidateStreams(reason: string): void;
}

/** Joins a daemon connection to its window. */
export class DaemonConnectionOrchestrator extends DaemonConnection implements WindowConnection {
  constructor(private readonly options: DaemonConnectionOrchestratorOptions) {
    super(options, options.initial);
    this.onStatusChanged(options.notifyWindow);
    this.onStreamsInvalidated(options.invalidateStreams);
  }

  get isClosing(): boolean {
    return this.options.isClosing();
  }
}
