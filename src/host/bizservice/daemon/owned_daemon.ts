import { randomBytes } from 'node:crypto';
import { messageOf } from '../../../shared/api/failure';
import type { DaemonEndpoint } from '../../call/connect_rpc/daemon_channel';
import type { DaemonCommand } from '../../call/daemon_proc/daemon_path_resolver';
import {
  type DaemonChild,
  followDaemonStart,
  hasChildEnded,
  spawnDaemonProcess,
  waitForChildExitWithDeadline,
} from '../../call/daemon_proc/daemon_process';
import { daemonTexts } from '../../common/texts/daemon_texts';
import type { HostState } from '../window/host_state';
import type { WindowBinding } from '../window/window_binding';
import {
  buildDaemonStartupFailureLog,
  classifyDaemonStartupError,
  logDaemonStartupFailure,
} from './startup_error';

const RESTART_DELAY_MS = 250;

interface OwnedDaemonOptions {
  host: Pick<HostState, 'isAppQuitting' | 'isAppShuttingDown' | 'windowBindings'>;
  dataDir: string;
  /** Asked at every start, so a daemon that an update installed serves from the next one on. */
  resolveExecutable(): DaemonCommand;
  /** Ends the window's chat and assistant streams with this error. */
  failStreams(binding: WindowBinding, reason: string): void;
  /** A daemon listens there now. */
  onStarted?(endpoint: DaemonEndpoint): void;
}

/** The one daemon process that the host runs for all its windows. */
export class OwnedDaemon {
  private child: DaemonChild | undefined;
  private currentEndpoint: DaemonEndpoint | undefined;
  private startup: Promise<DaemonEndpoint> | undefined;
  private restart: Promise<boolean> | undefined;
  private restartTimer: NodeJS.Timeout | undefined;

  constructor(private readonly options: OwnedDaemonOptions) {}

  /** Where the running daemon listens; nothing while it starts or when there is none. */
  get endpoint(): DaemonEndpoint | undefined {
    return this.currentEndpoint;
  }

  /** What a window's connection uses next: the running daemon, the one that starts, or a new one. */
  async getOrStartOwnedDaemon(): Promise<DaemonEndpoint> {
    if (this.options.host.isAppQuitting) throw new Error('Application is quitting.');
    if (this.startup) return this.startup;
    if (this.child && !hasChildEnded(this.child)) {
      if (this.currentEndpoint) return this.currentEndpoint;
      throw new Error('Existing daemon process is still running and cannot be replaced until terminated.');
    }
    return this.shareStartup(this.spawnAndAwaitOwnedDaemon());
  }

  /** Answers whether every window reached the new daemon. Never fails; requests meanwhile share the answer. */
  restartOwnedDaemonAndReconnect(): Promise<boolean> {
    this.restart ??= this.replaceAndReconnect().finally(() => {
      this.restart = undefined;
    });
    return this.restart;
  }

  /** For the shutdown. Answers false when the daemon would not end. */
  async stop(): Promise<boolean> {
    clearTimeout(this.restartTimer);
    return this.child === undefined || this.endChild(this.child);
  }

  private shareStartup(start: Promise<DaemonEndpoint>): Promise<DaemonEndpoint> {
    const shared = start.finally(() => {
      if (this.startup === shared) this.startup = undefined;
    });
    this.startup = shared;
    return shared;
  }

  private async spawnAndAwaitOwnedDaemon(): Promise<DaemonEndpoint> {
    const { host, dataDir, resolveExecutable } = this.options;
    if (host.isAppQuitting) throw new Error('Application is quitting.');
    const token = randomBytes(32).toString('hex');
    const child = this.launch(resolveExecutable(), {
      ...process.env,
      ASPNETCORE_URLS: 'http://127.0.0.1:0',
      TESSARIN_DAEMON_TOKEN: token,
      TESSARIN_MANAGED_DAEMON: '1',
      TESSARIN_DATA_DIR: dataDir,
    });
    this.child = child;
    try {
      const daemonUrl = await followDaemonStart(child, (message) => this.handleExit(child, message));
      if (host.isAppQuitting) throw new Error('Application is quitting.');
      this.currentEndpoint = { daemonUrl, token };
      this.options.onStarted?.(this.currentEndpoint);
      return this.currentEndpoint;
    } catch (error) {
      if (!(await this.endChild(child))) {
        console.error(
          '[DAEMON_RECOVERY_FAILED] Child process refused to terminate; retaining owner to prevent duplicate spawn.',
        );
      }
      throw error;
    }
  }

  private launch(command: DaemonCommand, environment: NodeJS.ProcessEnv): DaemonChild {
    try {
      return spawnDaemonProcess(command, environment);
    } catch (error) {
      throw new Error(`Failed to spawn owned daemon: ${messageOf(error)}`);
    }
  }

  /** A child that won't end stays the owned one, so that no second daemon starts beside it. */
  private async endChild(child: DaemonChild): Promise<boolean> {
    const hasEnded = await waitForChildExitWithDeadline(child);
    if (hasEnded && this.child === child) this.child = undefined;
    return hasEnded;
  }

  private handleExit(child: DaemonChild, message: string): void {
    if (this.child !== child) return;
    this.child = undefined;
    this.currentEndpoint = undefined;
    const { host, failStreams } = this.options;
    if (host.isAppShuttingDown) return; // It ends because we asked it to, and nobody is left to tell.
    logDaemonStartupFailure(message, { phase: 'runtime-exit' });
    for (const binding of host.windowBindings.values()) {
      failStreams(binding, 'Daemon process exited unexpectedly');
      binding.connection.markDaemonProcessExited(classifyDaemonStartupError(message, binding.locale));
    }
    if (host.isAppQuitting || this.restart) return;
    clearTimeout(this.restartTimer);
    this.restartTimer = setTimeout(() => void this.recover(), RESTART_DELAY_MS);
  }

  /** A window may have started the next daemon by now; the others still have to hear of it. */
  private async recover(): Promise<void> {
    const { host } = this.options;
    if (host.isAppQuitting || this.restart) return;
    try {
      const endpoint = await this.getOrStartOwnedDaemon();
      for (const { connection, isClosing, window } of [...host.windowBindings.values()]) {
        if (!isClosing && !window.isDestroyed) await connection.connectWithEndpoint(endpoint);
      }
    } catch (error) {
      const record = buildDaemonStartupFailureLog(messageOf(error), { phase: 'auto-restart', error });
      console.error('[DAEMON_AUTO_RESTART_FAILED]', record);
    }
  }

  private async replaceAndReconnect(): Promise<boolean> {
    const { windowBindings } = this.options.host;
    try {
      const endpoint = await this.shareStartup(this.replaceDaemon());
      let isEveryWindowConnected = true;
      for (const { connection } of [...windowBindings.values()]) {
        await connection.connectWithEndpoint(endpoint);
        isEveryWindowConnected &&= connection.isFullyConnected;
      }
      return isEveryWindowConnected;
    } catch (error) {
      // The message may quote the daemon's output, which the record masks.
      console.error('[DAEMON_RESTART_FAILED]', buildDaemonStartupFailureLog(messageOf(error), { error }));
      return false;
    }
  }

  private async replaceDaemon(): Promise<DaemonEndpoint> {
    this.currentEndpoint = undefined;
    if (this.child && !(await this.endChild(this.child))) {
      throw new Error(daemonTexts().stillRunning);
    }
    for (const { connection } of [...this.options.host.windowBindings.values()]) {
      await connection.resetChannelsForRestart();
      connection.notifyStatusChanged();
    }
    return this.spawnAndAwaitOwnedDaemon();
  }
}
