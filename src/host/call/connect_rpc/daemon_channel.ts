/** Where the owned daemon listens, and the token of this launch. Never given to the interface. */
export interface DaemonEndpoint {
  daemonUrl: string;
  token: string;
}

export interface StreamHandlers {
  next(value: unknown): void;
  /** Exactly one of `complete` and `error` runs, once, unless the subscription is disposed first. */
  complete?(): void;
  error?(error: Error): void;
}

export interface StreamSubscription {
  dispose(): void;
}

/** What handlers need of the channel to the daemon; method names are the host's, ending in `Async`. */
export interface DaemonChannel {
  invoke(methodName: string, argument?: unknown): Promise<unknown>;
  openStream(
    methodName: string,
    argument: unknown,
  ): { subscribe(handlers: StreamHandlers): StreamSubscription };
}
