import { type DeliveredStreamEvent, endsTurn, kindOfEvent } from '../../shared/api/sessions/types';
import { QUEUE_REFRESH_EVENT } from '../composer/queue/queue_tray';
import { firePageEvent, pageEvents } from '../stores/page_events';
import {
  applySteerEvent,
  clearPendingSteers,
  consumePendingSteer,
  consumeTurnSteers,
  steerEventText,
} from '../stores/pending_steer_store';

interface SteeredSession {
  sessionId: string;
  projectId: string;
}

/** Has the queue above the composer read again. */
export const refreshQueue = (session: SteeredSession): void =>
  firePageEvent(pageEvents, QUEUE_REFRESH_EVENT, session);

/**
 * Keeps what the user said into a turn in step with the turn's events. Answers whether the event was about nothing
 * else, so that it leaves the conversation as it is.
 */
export function noteSteers(event: DeliveredStreamEvent, session: SteeredSession): boolean {
  const { sessionId } = session;
  const { turnId, steerId, steerIds } = event;
  const kind = kindOfEvent(event);
  if (kind === 'steer_pending') {
    applySteerEvent({ ...event, sessionId });
    return true;
  }
  if (kind === 'steer_pending_cleared') {
    consumeTurnSteers({ sessionId, turnId, steerIds });
    if (event.recycledToQueue) refreshQueue(session);
    return true;
  }
  if (kind === 'turn_steered') {
    consumePendingSteer({ sessionId, steerId, content: steerEventText(event), turnId });
  } else if (endsTurn(event)) {
    clearPendingSteers(sessionId, turnId);
  }
  return false;
}
