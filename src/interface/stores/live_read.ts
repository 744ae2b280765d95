import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import { describeReadFailure } from '../design/notify';
import type { BilingualText } from '../texts/bilingual_text';
import { daemonStatus, onDaemonReconnected } from './daemon_status_store';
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
  /** The same as it was thrown. */
  readonly cause: unknown;
  /** The user has asked for a new answer, which is on its way. */
  readonly isAwaited: boolean;
}

/** Something after which the answer may be another one. */
export type Sign = (listener: () => unknown) => () => void;

/** The daemon is there again, or the user has been busy in another window. */
export const usualSigns: readonly Sign[] = [onDaemonReconnected, onPossibleChange];

/** A screen may be drawn anew, which is no reason to read anew. */
const LEAVING_MS = 1000;

/** So long an answer is new to whoever begins to look. Not everything that the daemon changes gives a sign. */
const FRESH_MS = 15_000;

const isDaemonAway = () => (daemonStatus.get()?.state ?? 'connected') !== 'connected';

/**
 * A value that the daemon is asked for while somebody listens to it: when the first one begins to, after each sign, and
 * again after a failure.
 */
export function createLiveRead<Value>(
  what: BilingualText,
  ask: () => Promise<Value>,
  signs: readonly Sign[] = usualSigns,
) {
  const known = atom<ReadState<Value>>({ value: null, error: null, cause: null, isAwaited: false });
  let stopFollowing: (() => void) | null = null;
  let leaving: ReturnType<typeof setTimeout> | undefined;
  let freshUntil = 0;
  let waitingCallers = 0;

  function follow(): void {
    // An answer that is on its way is as new as the listener.
    if (!reads.running()) readIfPossible();
    const removals = signs.map((onSign) => onSign(readIfPossible));
    stopFollowing = () => {
      for (const remove of removals) remove();
    };
  }

  const state = createLazyStore(atom(known.get()), () => {
    if (leaving === undefined) follow();
    clearTimeout(leaving);
    leaving = undefined;
    return () => {
      leaving = setTimeout(() => {
        leaving = undefined;
        stopFollowing?.();
        stopFollowing = null;
      }, LEAVING_MS);
    };
  });
  const startRun = createRuns();
  const repeats = createReadRepeats(state, readIfPossible);
  const { listen } = state;
  state.listen = (listener) => {
    const remove = listen(listener);
    if (performance.now() > freshUntil && !reads.running()) readIfPossible();
    return remove;
  };
  const reads = createSingleRuns(async () => {
    const isLatest = startRun();
    try {
      const value = await ask();
      if (!isLatest()) return;
      repeats.end();
      freshUntil = performance.now() + FRESH_MS;
      show({ value: keepSame(known.get().value, value), error: null, cause: null });
    } catch (cause) {
      if (!isLatest()) return;
      repeats.noteFailure();
      show({ error: describeReadFailure(what, cause), cause });
    }
  });

  function show(changes: Partial<ReadState<Value>>): void {
    const { value, error, isAwaited } = known.get();
    const next = { ...known.get(), ...changes, isAwaited: waitingCallers > 0 };
    if (next.value === value && next.error === error && next.isAwaited === isAwaited) return;
    known.set(next);
    state.set(next);
  }

  /** The return of a daemon that is away is a sign of its own. */
  function readIfPossible(): void {
    if (!isDaemonAway()) void reads.start();
  }

  return {
    /** Whoever listens has it read. */
    live: readonlyType(state),
    /** The same for who takes what others have had read. */
    known: readonlyType(known),
    /** Resolves once the answer is as new as this call. */
    read: reads.start,
    /** For what a screen will soon need. Resolves once there is an answer, or none to be had. */
    async readAhead(): Promise<void> {
      const isFresh = known.get().value !== null && (stopFollowing || performance.now() <= freshUntil);
      if (!isFresh) await (reads.running() ?? reads.start());
    },

    isInUse: (): boolean => known.lc > 0 || stopFollowing !== null || reads.running() !== null,

    /** The user doesn't want to wait until it is read again by itself. */
    async retry(): Promise<void> {
      waitingCallers += 1;
      show({ error: null, cause: null });
      await reads.start();
      waitingCallers -= 1;
      show({});
    },

    /** Takes a value that this window knows to be newer than an answer on its way. */
    set(value: Value): void {
      if (value === known.get().value) return;
      startRun();
      show({ value, error: null, cause: null });
      freshUntil = performance.now() + FRESH_MS;
      if (reads.running()) void reads.start();
    },
  };
}

export type LiveRead<Value> = ReturnType<typeof createLiveRead<Value>>;

/** Has it read as long as the page is on show, for who takes what is known. */
export function readWhile(
  isShown: ReadableAtom<boolean>,
  { live }: { live: ReadableAtom<unknown> },
): () => void {
  let leave = () => {};
  const stop = isShown.subscribe((isNowShown) => {
    leave();
    leave = isNowShown ? live.listen(() => {}) : () => {};
  });
  return () => {
    stop();
    leave();
  };
}
