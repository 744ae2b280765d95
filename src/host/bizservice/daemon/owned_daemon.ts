import { randomBytes } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { messageOf } from '../../../shared/api/failure';
import type { DaemonEndpoint } from '../../call/connect_rpc/daemon_channel';
import type { DaemonCommand } from '../../call/daemon_proc/daemon_path_resolver';
import {
  type DaemonChild,
  followDaemonStart,
  hasChildEnded,
  isPortFree,
  spawnDaemonProcess,
  waitForChildExitWithDeadline,
} from '../../call/daemon_proc/daemon_process';
import { daemonTexts } from '../../common/texts/daemon_texts';
import type { HostState } from '../window/host_state';
import type { WindowBinding, WindowConnection } from '../window/window_binding';
import {
  buildDaemonStartupFailureLog,
  classifyDaemonStartupError,
  logDaemonStartupFailure,
} from './startup_error';

/** A daemon that has run for so long didn't end because of its start. */
const STABLE_AFTER_MS = 60_000;
/** All screens ask for the daemon at the same time, and one start tells each of them why there is none. */
const FAILURE_REST_MS = 3000;
const RESTART_DELAYS_MS = [250, 250, 1000, 4000, 15_000];

interface OwnedDaemonOptions {
  host: Pick<HostState, 'isAppQuitting' | 'isAppShuttingDown' | 'windowBindings'>;
  dataDir: string;
  /** The windows' storage, which the daemon keeps agents away from. */
  profileDir: string;
  /** Has to be done before a daemon serves from the directory. */
  prepareData(): Promise<void>;
  /** Asked at every start, so a daemon that an update installed serves from the next one on. */
  resolveExecutable(): DaemonCommand;
  /** Whether another daemon is there to start in place of the one that didn't. */
  replaceFailedDaemon?(reason: string): Promise<boolean>;
  /** Ends the window's chat and assistant streams with this error. */
  failStreams(binding: WindowBinding, reason: string): void;
  /** A daemon listens there now. */
  onStarted?(endpoint: DaemonEndpoint): void;
  /** Where a developer reads the daemon's errors; no log keeps them, since they may name what the user has written. */
  errorOutput?: NodeJS.WritableStream;
  /** The wait before a new start, by how often the daemon has ended soon after the last ones. */
  restartDelaysMs?: readonly number[];
  /** Answers whether the process has ended. */
  endProcess?: typeof waitForChildExitWithDeadline;
}

/** The one daemon process that the host runs for all its windows. */
export class OwnedDaemon {
  private child: DaemonChild | undefined;
  private currentEndpoint: DaemonEndpoint | undefined;
  /** The port of the last daemon; 0 lets the next one choose. */
  private port = 0;
  private startup: Promise<DaemonEndpoint> | undefined;
  private restart: Promise<boolean> | undefined;
  private recoveryPause: AbortController | undefined;
  private startedAt = 0;
  private quickEnds = 0;
  private lastFailure: { at: number; error: unknown } | undefined;
  /** The last failure of a daemon that has ended too often: only the user starts it again. */
  private giveUpReason: string | undefined;
  /** Grows with each start, and overtakes one that has no process yet. */
  private starts = 0;

  constructor(private readonly options: OwnedDaemonOptions) {}

  /** The address of the running daemon; nothing while it starts or when there is none. */
  get endpoint(): DaemonEndpoint | undefined {
    return this.currentEndpoint;
  }

  /** The daemon for a window's next connection: the running one, the one that starts, or a new one. */
  async getOrStartOwnedDaemon(): Promise<DaemonEndpoint> {
    if (this.options.host.isAppQuitting) throw new Error('Application is quitting.');
    if (this.startup) return this.startup;
    if (this.giveUpReason) throw new Error(this.giveUpReason);
    if (this.child && !hasChildEnded(this.child)) {
      if (this.currentEndpoint) return this.currentEndpoint;
      throw new Error('Existing daemon process is still running and cannot be replaced until terminated.');
    }
    const { lastFailure } = this;
    if (lastFailure && performance.now() - lastFailure.at < FAILURE_REST_MS) throw lastFailure.error;
    return this.shareStartup(this.startDaemon());
  }

  /** The user wants a daemon now: neither earlier failures nor the pause after them hold the next start back. */
  forgetFailures(): void {
    this.quickEnds = 0;
    this.giveUpReason = undefined;
    this.lastFailure = undefined;
    this.recoveryPause?.abort();
  }

  /** Answers whether every window reached the new daemon. Never fails; requests meanwhile share the answer. */
  restartOwnedDaemonAndReconnect(): Promise<boolean> {
    this.forgetFailures();
    this.restart ??= this.replaceAndReconnect().finally(() => {
      this.restart = undefined;
    });
    return this.restart;
  }

  /** After the executable was replaced: a restart under way may have started the one before. */
  async restartWithNewExecutable(): Promise<boolean> {
    await this.restart;
    return this.restartOwnedDaemonAndReconnect();
  }

  /** For the shutdown. Answers false when the daemon would not end. */
  async stop(): Promise<boolean> {
    this.recoveryPause?.abort();
    return this.child === undefined || this.endChild(this.child);
  }

  private shareStartup(start: Promise<DaemonEndpoint>): Promise<DaemonEndpoint> {
    const shared = start
      .then(
        (endpoint) => {
          this.lastFailure = undefined;
          return endpoint;
        },
        (error) => {
          this.lastFailure = { at: performance.now(), error };
          throw error;
        },
      )
      .finally(() => {
        if (this.startup === shared) this.startup = undefined;
      });
    this.startup = shared;
    return shared;
  }

  private async startDaemon(): Promise<DaemonEndpoint> {
    try {
      return await this.spawnAndAwaitOwnedDaemon();
    } catch (error) {
      const mayStartAnother = () => !this.child && !this.options.host.isAppQuitting;
      if (!mayStartAnother() || !(await this.options.replaceFailedDaemon?.(messageOf(error)))) throw error;
      if (!mayStartAnother()) throw error;
      return this.spawnAndAwaitOwnedDaemon();
    }
  }

  private async spawnAndAwaitOwnedDaemon(): Promise<DaemonEndpoint> {
    const { host, dataDir, profileDir, prepareData, resolveExecutable } = this.options;
    this.starts += 1;
    const start = this.starts;
    await prepareData();
    // A running browser keeps its pages from the last port for certain, and from a new one only for the most part.
    const port = (await isPortFree(this.port)) ? this.port : 0;
    if (start !== this.starts) return this.getOrStartOwnedDaemon();
    this.port = 0;
    if (host.isAppQuitting) throw new Error('Application is quitting.');
    const token = randomBytes(32).toString('hex');
    this.startedAt = performance.now();
    const child = this.launch(resolveExecutable(), {
      ...process.env,
      ASPNETCORE_URLS: `http://127.0.0.1:${port}`,
      TESSARIN_DAEMON_TOKEN: token,
      TESSARIN_MANAGED_DAEMON: '1',
      TESSARIN_DATA_DIR: dataDir,
      TESSARIN_PROFILE_DIR: profileDir,
    });
    this.child = child;
    if (this.options.errorOutput) child.stderr.pipe(this.options.errorOutput, { end: false });
    let failure: string | undefined;
    try {
      // After a failed start the host itself ends the daemon, and the user should read the failure, not that.
      const daemonUrl = await followDaemonStart(child, (message) => this.handleExit(child, message, failure));
      if (host.isAppQuitting) throw new Error('Application is quitting.');
      this.port = Number(new URL(daemonUrl).port);
      this.currentEndpoint = { daemonUrl, token };
      this.options.onStarted?.(this.currentEndpoint);
      return this.currentEndpoint;
    } catch (error) {
      failure = messageOf(error);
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
    const hasEnded = await (this.options.endProcess ?? waitForChildExitWithDeadline)(child);
    if (hasEnded && this.child === child) this.child = undefined;
    return hasEnded;
  }

  private handleExit(child: DaemonChild, message: string, startFailure: string | undefined): void {
    if (this.child !== child) return;
    this.child = undefined;
    this.currentEndpoint = undefined;
    const { host, failStreams } = this.options;
    if (host.isAppShuttingDown) return; // It ends because we asked it to, and nobody is left to tell.
    const isStable = performance.now() - this.startedAt > STABLE_AFTER_MS;
    this.quickEnds = isStable ? 0 : this.quickEnds + 1;
    const delay = (this.options.restartDelaysMs ?? RESTART_DELAYS_MS)[this.quickEnds];
    if (delay === undefined) this.giveUpReason = startFailure ?? `The daemon keeps ending. ${message}`;
    const reason = this.giveUpReason ?? startFailure ?? message;
    logDaemonStartupFailure(reason, { phase: 'runtime-exit' });
    for (const binding of host.windowBindings.values())
      failStreams(binding, 'Daemon process exited unexpectedly');
    this.tellWindows(reason);
    // A restart that still starts one has its own answer to this.
    const isRestarting = this.restart !== undefined && this.startup !== undefined;
    if (delay !== undefined && !host.isAppQuitting && !isRestarting) void this.recover(delay);
  }

  /** Each window shows why it has no daemon. */
  private tellWindows(reason: string): void {
    for (const connection of this.listConnections())
      connection.markDaemonProcessExited(() => classifyDaemonStartupError(reason));
  }

  /** Several windows may share one. */
  private listConnections(): Set<WindowConnection> {
    return new Set([...this.options.host.windowBindings.values()].map(({ connection }) => connection));
  }

  /** Starts the next daemon after a while. Windows that want one sooner wait for it too. */
  private async recover(delay: number): Promise<void> {
    const { host } = this.options;
    this.recoveryPause = new AbortController();
    const { signal } = this.recoveryPause;
    const start: Promise<DaemonEndpoint> = this.shareStartup(
      wait(delay, undefined, { signal })
        .catch(() => {}) // The user doesn't want to wait.
        // A restart may have taken its place.
        .then(() => (this.startup === start ? this.startDaemon() : this.getOrStartOwnedDaemon())),
    );
    try {
      await this.connectWindows(await start);
    } catch (error) {
      if (host.isAppQuitting) return;
      const record = buildDaemonStartupFailureLog(messageOf(error), { phase: 'auto-restart', error });
      console.error('[DAEMON_AUTO_RESTART_FAILED]', record);
      this.tellWindows(messageOf(error));
    }
  }

  private async replaceAndReconnect(): Promise<boolean> {
    try {
      return await this.connectWindows(await this.shareStartup(this.replaceDaemon()));
    } catch (error) {
      // The message may quote the daemon's output, which the record masks.
      console.error('[DAEMON_RESTART_FAILED]', buildDaemonStartupFailureLog(messageOf(error), { error }));
      if (!this.options.host.isAppQuitting) this.tellWindows(messageOf(error));
      return false;
    }
  }

  /** Answers whether each of them reached the daemon. */
  private async connectWindows(endpoint: DaemonEndpoint): Promise<boolean> {
    let isEveryWindowConnected = true;
    for (const connection of this.listConnections()) {
      // This daemon has ended by now, and the next one connects the windows.
      if (endpoint !== this.currentEndpoint) return false;
      if (connection.isClosing) continue;
      await connection.connectWithEndpoint(endpoint);
      isEveryWindowConnected &&= connection.isFullyConnected;
    }
    return isEveryWindowConnected;
  }

  private async replaceDaemon(): Promise<DaemonEndpoint> {
    this.starts += 1;
    this.currentEndpoint = undefined;
    if (this.child && !(await this.endChild(this.child))) {
      throw new Error(daemonTexts().stillRunning);
    }
    for (const connection of this.listConnections()) {
      await connection.resetChannelsForRestart();
      connection.notifyStatusChanged();
    }
    return this.startDaemon();
  }
}
