import { pageEvents } from '../stores/page_events';

/** The shell fires it for the Escape key. */
const STOP_TURN_EVENT = 'tessarin:agent-stop-turn';

export function followStopRequests(stop: () => unknown): () => void {
  pageEvents.addEventListener(STOP_TURN_EVENT, stop);
  return () => pageEvents.removeEventListener(STOP_TURN_EVENT, stop);
}
