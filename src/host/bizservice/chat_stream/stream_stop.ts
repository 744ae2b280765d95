/*
 * Stops a chat stream and decides which final event the window gets. The observer keeps running
 * while the daemon is asked, and leaves what it saw in the record: a completed turn, a pending end
 * or a pending error. After the answer these notes are weighed against the outcome, so that the
 * stream is ended once and with the right event.
 */
import { hostFailures } from '../../../shared/api/failure';
import type { StreamFailure } from '../../../shared/api/sessions/types';
import type { ActiveStreamRecord } from '../../domainservice/stream/active_stream_record';
import type { WindowBinding } from '../window/window_binding';
import { type StreamEnd, type StreamLane, terminateChatStream } from './stream_lane';
import { prematureEnd } from './stream_relay';

/** Stops a stream and answers the outcome; `stopTurn` asks the daemon for it. */
export async function handleChatStopInternal<Outcome extends string>(
  lane: StreamLane,
  binding: WindowBinding,
  record: ActiveStreamRecord,
  stopTurn: () => Promise<Outcome>,
): Promise<Outcome | 'stopped' | 'already_completed'> {
  // A second stop during the first gets this answer too, without asking the daemon again.
  if (record.hasSeenTurnCompleted || record.isTerminal || record.isStopping) return 'already_completed';
  // The stream isn't open yet, so there is no turn to stop. Once the record is terminal, the start
  // that still waits for its connection returns without opening one.
  if (!record.subscription) {
    record.stopOutcome = 'stopped';
    terminateChatStream(lane, binding, record, { type: 'cancelled' });
    return 'stopped';
  }

  // Has to be set before the request: from here on the observer holds back ends instead of sending
  // them.
  record.isStopping = true;
  let outcome: Outcome;
  try {
    outcome = await stopTurn();
  } catch (error) {
    // The turn goes on, and its stream with it, unless that has ended meanwhile.
    record.isStopping = false;
    // The observer only noted this end and won't send it again, so it has to be sent here.
    if (hasStreamEnded(record)) {
      const end: StreamEnd = record.hasSeenTurnCompleted
        ? { type: 'completed' }
        : { type: 'error', ...(record.pendingError ?? prematureEnd) };
      terminateChatStream(lane, binding, record, end);
    }
    throw error;
  }
  if (record.isTerminal) return 'already_completed';
  if (record.hasSeenTurnCompleted) {
    record.stopOutcome = 'already_completed';
    // If the stream is still open, `isStopping` stays set and the observer ends it as completed
    // when it closes.
    if (hasStreamEnded(record)) terminateChatStream(lane, binding, record, { type: 'completed' });
    return 'already_completed';
  }
  record.stopOutcome = outcome;
  terminateChatStream(lane, binding, record, endOfStop(record, outcome));
  return outcome;
}

const notFoundOnStop: StreamFailure = {
  error: 'Stream not found on daemon during stop',
  code: hostFailures.unfinished,
};

function hasStreamEnded(record: ActiveStreamRecord): boolean {
  return record.pendingComplete || record.pendingError !== null;
}

/**
 * Reached only when no turn end was seen. So for 'already_completed' a stream that has closed is
 * an error, while an open one counts as completed.
 */
function endOfStop(record: ActiveStreamRecord, outcome: string): StreamEnd {
  const hasEnded = hasStreamEnded(record);
  switch (outcome) {
    case 'already_completed':
      return hasEnded ? { type: 'error', ...(record.pendingError ?? prematureEnd) } : { type: 'completed' };
    case 'not_found':
      return hasEnded ? { type: 'error', ...(record.pendingError ?? notFoundOnStop) } : { type: 'cancelled' };
    default:
      return { type: 'cancelled' };
  }
}
