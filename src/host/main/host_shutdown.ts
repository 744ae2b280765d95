import type { HostState } from '../bizservice/window/host_state';
import type { WindowBinding } from '../bizservice/window/window_binding';

const CHANNEL_STOP_TIMEOUT_MS = 1500;
const VOICE_END_TIMEOUT_MS = 1500;
const CLEAN_UP_TIMEOUT_MS = 1500;

export interface HostShutdownOptions {
  state: HostState;
  /** First of all: whatever fails from now on is no update's fault. */
  endUpdateWatch(): void;
  disposeVoice(): Promise<void>;
  disposeBatcher(binding: WindowBinding): void;
  endStreams(binding: WindowBinding, reason: string): void;
  /** Answers false when the daemon would not end. */
  stopOwnedDaemon(): Promise<boolean>;
  flushLog(): Promise<void>;
  flushLogSync(): void;
  exit(code: number): void;
}

/** Completes when the work is over, well or badly, or when the time is up. */
async function settleWithin(work: Promise<unknown>, milliseconds: number): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  const timeIsUp = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, milliseconds);
  });
  await Promise.race([work.catch(() => undefined), timeIsUp]);
  clearTimeout(timer);
}

/** Ends the host once, in bounded time, however often it is asked to. */
export class HostShutdown {
  private readonly cleanUps: (() => Promise<void> | void)[] = [];

  constructor(private readonly options: HostShutdownOptions) {}

  /**
   * Runs last before the process ends; what the ready sequence started is ended here. No step is waited for
   * longer than a moment.
   */
  addCleanUp(cleanUp: () => Promise<void> | void): void {
    this.cleanUps.push(cleanUp);
  }

  async handleAppShutdown(): Promise<void> {
    const {
      state,
      endUpdateWatch,
      disposeBatcher,
      endStreams,
      stopOwnedDaemon,
      flushLog,
      flushLogSync,
      exit,
    } = this.options;
    if (state.isAppShuttingDown) return;
    state.isAppShuttingDown = true;
    state.isAppQuitting = true;
    endUpdateWatch();

    const voiceEnd = this.options
      .disposeVoice()
      .catch((error: unknown) => console.error('[VOICE_DISPOSE_ERROR]', error));
    await settleWithin(voiceEnd, VOICE_END_TIMEOUT_MS);
    const channels = [...state.windowBindings.values()].map((binding) => {
      binding.isClosing = true;
      disposeBatcher(binding);
      endStreams(binding, 'Application quitting');
      // Windows that share a connection hand its channel over once.
      return binding.connection.takeChannelForShutdown();
    });
    await Promise.all(
      channels.map((channel) => channel && settleWithin(channel.stop(), CHANNEL_STOP_TIMEOUT_MS)),
    );

    const hasDaemonEnded = await stopOwnedDaemon();
    if (!hasDaemonEnded)
      console.error('[SHUTDOWN_FAILURE] Owned daemon child process failed to exit within deadlines.');
    await flushLog();
    flushLogSync();
    for (const cleanUp of this.cleanUps) {
      const work = (async () => cleanUp())().catch((error: unknown) =>
        console.error('[SHUTDOWN_FAILURE] A clean-up step failed:', error),
      );
      await settleWithin(work, CLEAN_UP_TIMEOUT_MS);
    }
    flushLogSync();
    exit(hasDaemonEnded ? 0 : 1);
  }
}
