import { atom, readonlyType } from 'nanostores';
import { describeReadFailure } from '../design/notify';
import type { BilingualText } from '../texts/bilingual_text';
import { onDaemonReconnected } from './daemon_status_store';
import { createRuns } from './latest_run';
import { createLazyStore } from './lazy_store';
import { createReadRepeats } from './read_repeats';
import { keepSame } from './share_unchanged';
import { createSingleRuns } from './single_runs';
import { onPossibleChange } from './window_news';

export interface ReadState<Value> {
  /** Null before the first answer. */
  readonly value: Value | null;
  /** Why the last read failed, in the user's words. What was read before stays. */
  readonly error: string | null;
}

/** Something after which the answer may be another one. */
type Sign = (listener: () => unknown) => () => void;

/** The daemon is there again, or the user has been busy in another window. */
export const usualSigns: readonly Sign[] = [onDaemonReconnected, onPossibleChange];

/**
 * What the daemon answers, for as long as somebody listens to it: it is read when the first one begins to, after each
 * sign, and again after a failure. What nobody looks at isn't read.
 */
export function createLiveRead<Value>(
  what: BilingualText,
  ask: () => Promise<Value>,
  signs: readonly Sign[] = usualSigns,
) {
  const state = createLazyStore(atom<ReadState<Value>>({ value: null, error: null }), () => {
    void read();
    const removals = signs.map((onSign) => onSign(read));
    return () => {
      for (const remove of removals) remove();
    };
  });
  const startRun = createRuns();
  const repeats = createReadRepeats(state, read);
  const reads = createSingleRuns(async () => {
    const isLatest = startRun();
    try {
      const value = await ask();
      if (!isLatest()) return;
      repeats.end();
      show(keepSame(state.get().value, value));
    } catch (error) {
      if (!isLatest()) return;
      repeats.noteFailure();
      state.set({ ...state.get(), error: describeReadFailure(what, error) });
    }
  });

  function show(value: Value): void {
    const known = state.get();
    if (value !== known.value || known.error !== null) state.set({ value, error: null });
  }

  /** Resolves once the answer is as new as this call. */
  function read(): Promise<void> {
    return reads.start();
  }

  return {
    state: readonlyType(state),
    read,

    /** The user doesn't want to wait until it is read again by itself. */
    retry(): Promise<void> {
      state.set({ ...state.get(), error: null });
      return read();
    },

    /** What this window knows better than an answer that is on its way. */
    set(value: Value): void {
      startRun();
      show(value);
      if (reads.isRunning()) void read();
    },
  };
}

export type LiveRead<Value> = ReturnType<typeof createLiveRead<Value>>;
