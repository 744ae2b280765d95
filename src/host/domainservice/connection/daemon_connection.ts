import { Emitter } from '../../../platform/signal';
import type {
  DaemonConnectionState,
  DaemonInfo,
  DaemonStatusPayload,
} from '../../../shared/api/daemon_status';
import { Failure, failureDetails, hostFailures, messageOf } from '../../../shared/api/failure';
import type {
  ConnectChannelRequest,
  DaemonChannel,
  DaemonEndpoint,
  OwnedDaemonChannel,
} from '../../call/connect_rpc/daemon_channel';
import { mapDaemonInfo } from '../../call/connect_rpc/rpc_result';

const POLL_INTERVAL_MS = 100;
const CONNECT_WAIT_MS = 4000;
/** A daemon that has just started may fail at its first questions, and is asked again after these pauses. */
const LINK_PAUSES_MS = [150, 500, 1000];
/** A daemon that runs is never given up. */
const NEXT_CONNECT_MS = 5000;

/** Texts for the user about a broken link, in the language that the windows show just then. */
interface ConnectionLabels {
  daemonReconnecting: string;
  daemonClosedUnexpectedly: string;
  daemonClosed: string;
  daemonDisconnectedFallback: string;
}

/** A text in the language that the windows show when it is read. */
export type UserText = () => string;

export interface DaemonConnectionPorts {
  /** Whether a window is there that can use the connection. */
  isWindowUsable(): boolean;
  /** Finds the address of the owned daemon; starts one where none runs. */
  ensureEndpoint(): Promise<DaemonEndpoint>;
  createChannel(request: ConnectChannelRequest): OwnedDaemonChannel;
  labels(): ConnectionLabels;
  /** The user's text for a failed connect. */
  describeFailure(message: string): UserText;
  onHubEvent(eventName: string, payload: unknown): void;
}

interface ConnectRun {
  completion: Promise<void>;
  /** False while the run still waits to hear where the daemon is. */
  hasEndpoint: boolean;
}

/** A link to the daemon. Whatever newer work has overtaken changes nothing any more. */
export class DaemonConnection {
  private currentState: DaemonConnectionState = 'disconnected';
  private error: string | UserText | null = null;
  private endpoint: DaemonEndpoint | undefined;
  private info: DaemonInfo | null = null;
  private channel: OwnedDaemonChannel | undefined;
  private completedLinks = 0;
  private currentRun: ConnectRun | undefined;
  private nextConnect: NodeJS.Timeout | undefined;
  private readonly statusChanged = new Emitter<[]>();
  private readonly streamsInvalidated = new Emitter<[reason: string]>();

  constructor(private readonly ports: DaemonConnectionPorts) {}

  get state(): DaemonConnectionState {
    return this.currentState;
  }

  /** Tells a new link from one already served: it grows with every completed connect or reconnect. */
  get generation(): number {
    return this.completedLinks;
  }

  get lastError(): string | null {
    return typeof this.error === 'function' ? this.error() : this.error;
  }

  get daemonUrl(): string {
    return this.endpoint?.daemonUrl ?? '';
  }

  get token(): string {
    return this.endpoint?.token ?? '';
  }

  get isFullyConnected(): boolean {
    return this.currentState === 'connected' && this.channel?.state === 'Connected';
  }

  statusPayload(): DaemonStatusPayload {
    return {
      state: this.currentState,
      daemonUrl: this.daemonUrl,
      error: this.lastError,
      daemonInfo: this.info,
    };
  }

  onStatusChanged(listener: () => void): () => void {
    return this.statusChanged.subscribe(listener);
  }

  /** The window's live streams cannot go on, for a reason that the user may read. */
  onStreamsInvalidated(listener: (reason: string) => void): () => void {
    return this.streamsInvalidated.subscribe(listener);
  }

  notifyStatusChanged(): void {
    this.statusChanged.emit();
  }

  /** Completes when the attempt has ended, whatever its outcome; callers meanwhile share it. */
  async connect(): Promise<void> {
    if (!this.ports.isWindowUsable()) return;
    console.info(`[connectBinding] invoked. State=${this.currentState}, hub=${this.channelLabel}`);
    if (this.isFullyConnected) return;
    if (!this.currentRun) {
      clearTimeout(this.nextConnect);
      const run: ConnectRun = { completion: Promise.resolve(), hasEndpoint: false };
      this.currentRun = run;
      if (this.currentState !== 'connected') this.changeState('connecting', this.error);
      run.completion = this.runConnect(run).finally(() => {
        if (this.currentRun === run) this.currentRun = undefined;
      });
    }
    await this.currentRun?.completion;
  }

  /** Answers a usable channel within four seconds, or fails with what the connection knows. */
  async ensureConnected(): Promise<DaemonChannel> {
    let channel = this.adoptConnectedChannel();
    if (channel) return channel;
    void this.connect();
    const deadline = performance.now() + CONNECT_WAIT_MS;
    while (performance.now() < deadline) {
      if (!this.ports.isWindowUsable()) throw new Error('Window was closed during connection.');
      channel = this.adoptConnectedChannel();
      if (channel) return channel;
      if (this.currentState === 'error') {
        throw this.notConnected(`Daemon connection failed: ${this.lastError || 'Unknown error'}`);
      }
      await this.waitForChange();
    }
    channel = this.adoptConnectedChannel();
    if (channel) return channel;
    throw this.notConnected(
      `Daemon not connected (current state: ${this.currentState}, hub: ${this.channelLabel}, error: ${this.lastError ?? 'none'})`,
    );
  }

  openDaemonStream(methodName: string, argument: unknown): ReturnType<DaemonChannel['openStream']> {
    if (!this.channel) throw this.notConnected('Daemon connection is not established.');
    return this.channel.openStream(methodName, argument);
  }

  updateDaemonInfo(info: DaemonInfo): void {
    this.info = info;
  }

  /** Makes the next connect build a new channel in place of one that failed to start. */
  discardDisconnectedChannel(): void {
    if (this.channel?.state === 'Disconnected') this.channel = undefined;
  }

  markDaemonProcessExited(reason: UserText): void {
    // A run that still waits for its endpoint goes on: it will hear of the next daemon.
    if (this.currentRun?.hasEndpoint) this.currentRun = undefined;
    void this.dropChannel();
    this.changeState('error', reason);
  }

  /** Tells nobody: the restart announces the change window by window. */
  async resetChannelsForRestart(): Promise<void> {
    this.currentRun = undefined;
    this.endpoint = undefined;
    this.currentState = 'reconnecting';
    await this.dropChannel();
  }

  async connectWithEndpoint(endpoint: DaemonEndpoint): Promise<void> {
    if (!isSameEndpoint(endpoint, this.endpoint)) {
      this.currentRun = undefined;
      this.endpoint = endpoint;
      await this.dropChannel();
    }
    await this.connect();
  }

  /** Nobody uses the link any more. */
  end(): void {
    this.currentRun = undefined;
    void this.dropChannel();
  }

  /** Hands over the channel, still running, for the shutdown to stop. */
  takeChannelForShutdown(): OwnedDaemonChannel | undefined {
    const { channel } = this;
    this.channel = undefined;
    return channel;
  }

  /** The connection's last error is a text for the user already. */
  private notConnected(message: string): Failure {
    return new Failure(message, {
      code: hostFailures.notConnected,
      explanation: this.lastError ?? undefined,
    });
  }

  private get channelLabel(): string {
    return this.channel?.state ?? 'none';
  }

  private async runConnect(run: ConnectRun): Promise<void> {
    const isCurrent = () => this.currentRun === run && this.ports.isWindowUsable();
    try {
      const endpoint = await this.ports.ensureEndpoint();
      if (!isCurrent()) return;
      run.hasEndpoint = true;
      if (!isSameEndpoint(endpoint, this.endpoint)) {
        this.endpoint = endpoint;
        await this.dropChannel();
        if (!isCurrent()) return;
      }
      const channel = this.channel ?? this.createChannel(endpoint);
      this.channel = channel;
      const info = await this.startChannel(channel, isCurrent);
      if (!isCurrent()) return;
      this.info = info;
      this.completeLink();
    } catch (error) {
      if (!isCurrent()) return;
      if (run.hasEndpoint) this.nextConnect = setTimeout(() => void this.connect(), NEXT_CONNECT_MS).unref();
      this.changeState('error', this.ports.describeFailure(messageOf(error)));
    }
  }

  private async startChannel(channel: OwnedDaemonChannel, isCurrent: () => boolean): Promise<DaemonInfo> {
    for (let attempt = 0; ; attempt += 1) {
      try {
        await channel.start();
        return mapDaemonInfo(await channel.invoke('GetDaemonInfoAsync'));
      } catch (error) {
        const pause = LINK_PAUSES_MS[attempt];
        // A daemon that hangs has had its time.
        const isHanging = failureDetails(error).code === hostFailures.notAnswering;
        if (pause === undefined || isHanging || !isCurrent()) throw error;
        console.warn(`[daemon-connection] asking again: ${messageOf(error)}`);
        await new Promise((resolve) => setTimeout(resolve, pause));
        if (!isCurrent()) throw error;
      }
    }
  }

  private createChannel(endpoint: DaemonEndpoint): OwnedDaemonChannel {
    const { labels } = this.ports;
    const isCurrent = () => this.channel === channel && this.ports.isWindowUsable();
    const channel = this.ports.createChannel({
      endpoint,
      accessToken: () => this.token,
      onHubEvent: (eventName, payload) => {
        if (isCurrent()) this.ports.onHubEvent(eventName, payload);
      },
      onReconnecting: ({ message }) => {
        if (!isCurrent()) return;
        console.warn(`[daemon-connection] reconnecting: ${message}`);
        this.changeState('reconnecting', () => labels().daemonReconnecting);
        this.streamsInvalidated.emit(labels().daemonReconnecting);
      },
      onReconnected: () => {
        if (!isCurrent()) return;
        console.info('[daemon-connection] reconnected');
        this.completeLink();
      },
      onClose: (error) => {
        if (!isCurrent()) return;
        console.warn(`[daemon-connection] closed: ${error?.message ?? 'no error'}`);
        if (this.currentState === 'error') {
          this.streamsInvalidated.emit(labels().daemonClosedUnexpectedly);
          return;
        }
        this.changeState('disconnected', error ? () => labels().daemonClosed : null);
        this.streamsInvalidated.emit(this.lastError ?? labels().daemonDisconnectedFallback);
      },
    });
    return channel;
  }

  private completeLink(): void {
    this.completedLinks += 1;
    this.changeState('connected', null);
  }

  private changeState(state: DaemonConnectionState, error: string | UserText | null): void {
    this.currentState = state;
    this.error = error;
    this.notifyStatusChanged();
  }

  private async dropChannel(): Promise<void> {
    clearTimeout(this.nextConnect);
    await this.takeChannelForShutdown()?.stop();
  }

  private adoptConnectedChannel(): DaemonChannel | undefined {
    if (this.channel?.state !== 'Connected') return undefined;
    // A connect or reconnect under way reports itself, once the window will hear of events again.
    if (this.currentState === 'error' || this.currentState === 'disconnected') {
      this.changeState('connected', null);
    }
    return this.channel;
  }

  /** The channel and the window don't announce every change, so this looks again after an interval. */
  private waitForChange(): Promise<void> {
    return new Promise((resolve) => {
      const finish = () => {
        clearTimeout(timer);
        removeListener();
        resolve();
      };
      const timer = setTimeout(finish, POLL_INTERVAL_MS);
      const removeListener = this.onStatusChanged(finish);
    });
  }
}

function isSameEndpoint(first: DaemonEndpoint, second: DaemonEndpoint | undefined): boolean {
  return first.daemonUrl === second?.daemonUrl && first.token === second.token;
}
