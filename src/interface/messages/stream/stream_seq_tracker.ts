import {
  type AgUiStreamEvent,
  endsAnyTurn,
  firstSeqOf,
  isChunk,
  isTaskEvent,
  kindOfEvent,
} from '../../../shared/api/sessions/types';

/** The position in a live stream. It belongs to one stream and is updated in place. */
export interface StreamSeqTracker {
  sessionId: string | null;
  turnId: string | null;
  requestId: string | null;
  expectedSeq: number;
  /** -1 before the first event. */
  lastSeenSeq: number;
  /** The turn has ended. */
  isTerminal: boolean;
  /** An event was missing; never taken back. */
  hasGap: boolean;
  desynced: boolean;
  seenTurnIds: Set<string>;
  /** Numbers of events that keep no order, as far as the others haven't come to them. */
  looseSeqs?: Set<number>;
}

export function createStreamSeqTracker(
  sessionId?: string | null,
  turnId?: string | null,
  seenTurnIds?: ReadonlySet<string>,
  requestId?: string | null,
): StreamSeqTracker {
  return {
    sessionId: sessionId ?? null,
    turnId: turnId ?? null,
    requestId: requestId ?? null,
    expectedSeq: 0,
    lastSeenSeq: -1,
    isTerminal: false,
    hasGap: false,
    desynced: false,
    seenTurnIds: new Set([...(seenTurnIds ?? []), ...(turnId ? [turnId] : [])]),
  };
}

/** `repeated` and `late` events are ignored, text behind a gap is dropped. */
type SeqVerdict = 'accepted' | 'repeated' | 'late' | 'gap';

/** News of tasks and questions to the user also come on other ways, and may overtake what was said before. */
const isLoose = (event: AgUiStreamEvent): boolean =>
  isTaskEvent(event) || kindOfEvent(event) === 'turn_suspended_for_approval';

function nextSeqOf({ expectedSeq, looseSeqs }: StreamSeqTracker): number {
  let next = expectedSeq;
  while (looseSeqs?.has(next)) next += 1;
  return next;
}

/**
 * Checks an event against the stream's order and notes it. The tracker to go on with is a new one when the
 * event begins another turn.
 */
export function trackEvent(
  given: StreamSeqTracker,
  event: AgUiStreamEvent,
  stream: { sessionId: string | null; requestId: string | null },
): { tracker: StreamSeqTracker; verdict: SeqVerdict } {
  let tracker = given;
  const { turnId, seq = event.ordinal } = event;
  const firstSeq = firstSeqOf(event);
  // Most events are text, and then it is asked only once what they are.
  const isText = isChunk(event);
  if (!isText && isLoose(event)) {
    if (!tracker.isTerminal) tracker.looseSeqs = (tracker.looseSeqs ?? new Set()).add(seq);
    return { tracker, verdict: 'accepted' };
  }

  const isMember = Boolean(event.memberId);
  const isTurnEnd = !isText && endsAnyTurn(event);
  if (turnId && !isMember) {
    if (tracker.turnId === null) {
      tracker.turnId = turnId;
      tracker.seenTurnIds.add(turnId);
    } else if (tracker.turnId !== turnId && firstSeq !== nextSeqOf(tracker)) {
      if (tracker.seenTurnIds.has(turnId)) return { tracker, verdict: 'repeated' };
      tracker = createStreamSeqTracker(stream.sessionId, turnId, tracker.seenTurnIds, stream.requestId);
    }
  }
  if (tracker.isTerminal && !isTurnEnd && turnId === tracker.turnId) return { tracker, verdict: 'late' };
  // A daemon that doesn't number its events sends zeros.
  if (seq <= tracker.lastSeenSeq && tracker.lastSeenSeq > 0) return { tracker, verdict: 'repeated' };
  if (firstSeq > nextSeqOf(tracker)) {
    tracker.hasGap = true;
    tracker.desynced = true;
    if (isText) return { tracker, verdict: 'gap' };
  }
  tracker.lastSeenSeq = seq;
  tracker.expectedSeq = seq + 1;
  for (const passed of tracker.looseSeqs ?? []) if (passed <= seq) tracker.looseSeqs?.delete(passed);
  if (isTurnEnd && !isMember) tracker.isTerminal = true;
  return { tracker, verdict: 'accepted' };
}
