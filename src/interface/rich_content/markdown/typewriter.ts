const FRAME_MS = 1000 / 60;
/** A stalled frame earns no more than this. */
const MAX_FRAME_MS = 50;

const BASE_RATE = 42;
const STEADY_RATE = 160;
/** At this many waiting characters the steady rate is reached. */
const STEADY_BACKLOG = 236;
/** No model is as fast, and no page could draw more in a frame. */
const FASTEST_RATE = 20_000;

/** Of a text that is there when its stream opens, all but this much shows at once. */
const TYPED_OPENING = 120;
const SHORT_TEXT = 24;

interface TypewriterState {
  /** Characters earned and not shown yet; seldom a whole number. */
  charBudget: number;
  lastTickMs: number | null;
}

export const createTypewriterState = (): TypewriterState => ({ charBudget: 0, lastTickMs: null });

/**
 * Characters a second. Beyond the steady rate it grows with the backlog, so that a fast model is followed within a
 * second instead of being left behind until its last word.
 */
export function typewriterCharsPerSecond(pending: number): number {
  if (pending <= 0) return BASE_RATE;
  if (pending <= STEADY_BACKLOG) return Math.min(STEADY_RATE, BASE_RATE + pending / 2);
  return Math.min(FASTEST_RATE, STEADY_RATE + 2 * (pending - STEADY_BACKLOG));
}

/** The cut, moved behind a character that it would halve. */
function surrogateSafeCut(text: string, index: number): number {
  if (index <= 0) return 0;
  if (index >= text.length) return text.length;
  const before = text.charCodeAt(index - 1);
  return before >= 0xd800 && before <= 0xdbff ? index + 1 : index;
}

/** The part that a stream shows at once of the text that it opens with. */
export function initialTypewriterText(text: string, reducedMotion: boolean): string {
  if (reducedMotion || text.length <= SHORT_TEXT) return text;
  const shown = text.length <= 2 * TYPED_OPENING ? SHORT_TEXT : text.length - TYPED_OPENING;
  return text.slice(0, surrogateSafeCut(text, shown));
}

interface TypewriterFrame {
  target: string;
  /** The text that shows now. */
  emitted: string;
  /** Changed by the call. */
  state: TypewriterState;
  nowMs: number;
  reducedMotion: boolean;
}

export function nextTypewriterFrame({ target, emitted, state, nowMs, reducedMotion }: TypewriterFrame): {
  nextText: string;
  hasMore: boolean;
} {
  const pending = target.length - emitted.length;
  if (pending <= 0 || reducedMotion || !target.startsWith(emitted)) {
    Object.assign(state, createTypewriterState());
    return { nextText: target, hasMore: false };
  }
  const elapsed = state.lastTickMs === null ? FRAME_MS : nowMs - state.lastTickMs;
  state.lastTickMs = nowMs;
  state.charBudget +=
    (typewriterCharsPerSecond(pending) * Math.min(Math.max(elapsed, 0), MAX_FRAME_MS)) / 1000;
  const earned = Math.floor(state.charBudget);
  if (earned < 1) return { nextText: emitted, hasMore: true };

  state.charBudget -= earned;
  const cut = surrogateSafeCut(target, emitted.length + earned);
  const hasMore = cut < target.length;
  if (!hasMore) Object.assign(state, createTypewriterState());
  return { nextText: target.slice(0, cut), hasMore };
}
