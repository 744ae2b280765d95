import { type ChatStreamEnvelope, tellsTurnEnd } from '../../../shared/api/sessions/types';

/** So long after a turn the daemon has written down what it took. */
const TURN_SETTLED_MS = 4000;

export interface RefreshSurroundings {
  page: Pick<Document, 'hidden' | 'addEventListener' | 'removeEventListener'>;
  onChatStreamEvent(listener: (envelope: ChatStreamEnvelope) => void): () => void;
  /** Whether the screen is the one on show. */
  isRouteActive(): boolean;
  refresh(): void;
  /** In place of a refresh, wherever no turn has brought news. */
  keepCurrent(): void;
}

/** Refreshes at each period, when the page comes back into sight and after each finished turn. */
export function followRefreshes(periodMs: number, surroundings: RefreshSurroundings): () => void {
  const { page, onChatStreamEvent, isRouteActive, refresh, keepCurrent } = surroundings;
  let timer: ReturnType<typeof setInterval> | undefined;
  let turnTimer: ReturnType<typeof setTimeout> | undefined;

  const refreshShown = () => {
    if (isRouteActive()) keepCurrent();
  };
  const restart = () => {
    clearInterval(timer);
    if (!page.hidden) timer = setInterval(refreshShown, periodMs);
  };
  const followVisibility = () => {
    restart();
    if (!page.hidden) refreshShown();
  };

  restart();
  page.addEventListener('visibilitychange', followVisibility);
  const stopListening = onChatStreamEvent((envelope) => {
    if (!tellsTurnEnd(envelope) || turnTimer !== undefined || page.hidden || !isRouteActive()) return;
    turnTimer = setTimeout(() => {
      turnTimer = undefined;
      refresh();
    }, TURN_SETTLED_MS);
  });

  return () => {
    clearInterval(timer);
    clearTimeout(turnTimer);
    page.removeEventListener('visibilitychange', followVisibility);
    stopListening();
  };
}
