/** The owned daemon's address, and the token of this launch. Never given to the interface. */
export interface DaemonEndpoint {
  daemonUrl: string;
  token: string;
}

export interface StreamHandlers {
  next(value: unknown): void;
  /** Exactly one of `complete` and `error` runs, once, unless the subscription is disposed first. */
  complete?(): void;
  error?(error: Error): void;
  /** Asked now and then; the daemon waits with the rest until the answer, if there is one, has completed. */
  whenReady?(): Promise<void> | undefined;
}

export interface StreamSubscription {
  dispose(): void;
}

/** For calls to which a living daemon answers at once: whoever waits longer should hear that it hangs. */
export const PROMPT_ANSWER_MS = 5000;

/** The channel to the daemon as handlers use it; method names are the host's, ending in `Async`. */
export interface DaemonChannel {
  /** Waits for the answer as long as the daemon takes, or for the time that is given. */
  invoke(methodName: string, argument?: unknown, limitMs?: number): Promise<unknown>;
  openStream(
    methodName: string,
    argument: unknown,
  ): { subscribe(handlers: StreamHandlers): StreamSubscription };
}

export type ChannelState = 'Disconnected' | 'Connecting' | 'Connected';

/** The channel as the connection sees it that owns it. */
export interface OwnedDaemonChannel extends DaemonChannel {
  readonly state: ChannelState;
  /** Completes when the channel is usable or has been stopped meanwhile. */
  start(): Promise<void>;
  stop(): Promise<void>;
}

export interface ConnectChannelRequest {
  endpoint: DaemonEndpoint;
  /** Asked before every request; an empty answer means the endpoint's own token. */
  accessToken(): string;
  onHubEvent(eventName: string, payload: unknown): void;
  /** The event stream broke off; the channel goes on trying to open it again. */
  onReconnecting(reason: { message: string }): void;
  /** The daemon answers again. */
  onReconnected(): void;
  /** For channels that give their link up for good; the Connect channel never does. */
  onClose(error?: Error): void;
}
