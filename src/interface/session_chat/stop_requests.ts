import { firePageEvent, pageEvents } from '../stores/page_events';

const STOP_TURN_EVENT = 'tessarin:agent-stop-turn';

/** For the Escape key: the conversation on show stops its running turn. */
export const askToStopTurn = (): void => firePageEvent(pageEvents, STOP_TURN_EVENT);

export function followStopRequests(stop: () => unknown): () => void {
  pageEvents.addEventListener(STOP_TURN_EVENT, stop);
  return () => pageEvents.removeEventListener(STOP_TURN_EVENT, stop);
}
