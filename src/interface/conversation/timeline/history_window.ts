import { useState } from 'react';

const FIRST_SHOWN = 16;
const REVEALED_AT_ONCE = 24;

/** How many messages of a conversation stay folded away at its beginning. */
interface HistoryWindow {
  sessionId: string | undefined;
  hidden: number;
  isEmpty: boolean;
}

export const openWindow = (sessionId: string | undefined, count: number): HistoryWindow => ({
  sessionId,
  hidden: Math.max(0, count - FIRST_SHOWN),
  isEmpty: count === 0,
});

export const revealEarlier = (window: HistoryWindow): HistoryWindow => ({
  ...window,
  hidden: Math.max(0, window.hidden - REVEALED_AT_ONCE),
});

/** Neither earlier nor new messages change what is folded away; another conversation does, and one that has loaded. */
export function followList(
  window: HistoryWindow,
  sessionId: string | undefined,
  count: number,
): HistoryWindow {
  if (window.sessionId !== sessionId || (window.isEmpty && count > 1)) return openWindow(sessionId, count);
  const hidden = Math.min(window.hidden, Math.max(0, count - 1));
  return hidden === window.hidden && window.isEmpty === (count === 0)
    ? window
    : { sessionId, hidden, isEmpty: count === 0 };
}

export function useHistoryWindow(
  sessionId: string | undefined,
  count: number,
): [hidden: number, reveal: () => void] {
  const [current, setCurrent] = useState(() => openWindow(sessionId, count));
  const next = followList(current, sessionId, count);
  if (next !== current) setCurrent(next);
  return [next.hidden, () => setCurrent(revealEarlier)];
}
