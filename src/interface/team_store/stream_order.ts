import type { DeliveredStreamEvent } from '../../shared/api/sessions/types';

/** `missing`: something before the event never came. */
type StreamPlace = 'next' | 'repeated' | 'missing';

/** Where the stream of a session's turn stands. */
interface TurnPlace {
  turnId: string;
  lastSeq: number;
}

/** Notices chunks that come twice, and what got lost on the way or was sent before the window listened. */
export function createStreamOrder() {
  const places = new Map<string, TurnPlace>();

  return function placeEvent(sessionId: string, event: DeliveredStreamEvent): StreamPlace {
    const { turnId = '', seq = event.ordinal ?? 0 } = event;
    const firstSeq = event.firstSeq ?? seq;
    const known = places.get(sessionId);
    const lastSeq = known?.turnId === turnId ? known.lastSeq : -1;
    // A daemon that doesn't number its events sends zeros.
    if (seq <= lastSeq) return seq > 0 ? 'repeated' : 'next';
    places.set(sessionId, { turnId, lastSeq: seq });
    return firstSeq > lastSeq + 1 && event.eventType !== 'turn_started' ? 'missing' : 'next';
  };
}
