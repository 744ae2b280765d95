/*
 * Turns the frames of a daemon stream into envelopes for the window and settles how that stream
 * ends. A repeated frame is dropped, a hidden one leaves only its number behind, and the rest are
 * pushed, chunks by their own paced route. The record is shared with the stop handling: while
 * `isStopping` is set, an end is merely noted there as pending, and the daemon's answer to the
 * stop picks the final event.
 */
import { hostFailures } from '../../../shared/api/failure';
import {
  type ChatStreamEnvelope,
  isChunk,
  kindOfEvent,
  type StreamFailure,
  streamFailure,
} from '../../../shared/api/sessions/types';
import type { StreamHandlers } from '../../call/connect_rpc/daemon_channel';
import type { ActiveStreamRecord } from '../../domainservice/stream/active_stream_record';
import { ChunkOrder } from '../../domainservice/stream/joined_chunks';
import type { WindowBinding } from '../window/window_binding';
import { pushToWindow } from '../window/window_push';
import { type StreamEnd, type StreamLane, terminateChatStream } from './stream_lane';
import { sendChunk, sendWaitingChunk, whenCaughtUp } from './stream_pace';

export const prematureEnd: StreamFailure = {
  error: 'Stream completed prematurely without turn_completed event',
  code: hostFailures.unfinished,
};

/** Carries a daemon stream to the window, frame by frame and as fast as that takes them. */
export function createChatStreamObserver(
  lane: StreamLane,
  binding: WindowBinding,
  record: ActiveStreamRecord,
): Required<StreamHandlers> {
  const { requestId, sessionId } = record;
  const order = new ChunkOrder();
  let lastSeq: number | undefined;
  /** Of the frames before the next one that the window doesn't get, so that it doesn't miss them. */
  let firstHiddenSeq: number | undefined;
  // A chunk that still waits has to go out first, or this later envelope would overtake it.
  const send = (envelope: ChatStreamEnvelope) => {
    sendWaitingChunk(lane, binding, record);
    pushToWindow(binding, lane.events, envelope);
  };
  // Adds the number of the last frame that was passed on; it stays undefined when the stream ends
  // before any.
  const end = (last: StreamEnd) => terminateChatStream(lane, binding, record, { ...last, seq: lastSeq });
  /** During a stop the daemon's answer decides how the stream ended, unless that is known already. */
  const endDuringStop = () => {
    // The stop sets this outcome once it knows the turn was completed but the stream was still
    // open, so the end that arrives now is a plain completion.
    if (record.stopOutcome === 'already_completed') end({ type: 'completed' });
  };

  return {
    next(frame) {
      if (record.isTerminal) return;
      const { event, isTurnEnd, isPlanUpdate, isHidden } = lane.readFrame(frame);
      // During a stop the daemon's answer to that decides.
      if (record.isStopping && kindOfEvent(event) === 'cancelled') return;
      if (order.isRepeated(event)) return;
      const seq = event.seq ?? event.ordinal;
      if (isHidden) {
        // Keeps the first of a run: with 4 and 5 hidden, the visible frame 6 goes out with
        // `firstSeq` 4.
        firstHiddenSeq ??= seq;
        return;
      }
      if (isTurnEnd) record.hasSeenTurnCompleted = true;
      lastSeq = seq;
      const envelope = {
        requestId,
        sessionId,
        type: 'event',
        event: {
          ...event,
          seq,
          ordinal: seq,
          ...(firstHiddenSeq !== undefined && { firstSeq: firstHiddenSeq }),
        },
        seq,
      } as const;
      // The gap has been reported with this envelope; the next hidden frame begins a new one.
      firstHiddenSeq = undefined;
      if (isChunk(event)) sendChunk(lane, binding, record, envelope);
      else send(envelope);
      // The plan follows its own event under the same `seq`. A handling time that is missing, zero
      // or not a number becomes the current time.
      if (isPlanUpdate) {
        send({
          requestId,
          sessionId: event.sessionId || sessionId,
          type: 'todo_updated',
          items: event.items ?? [],
          handledAtUnixMs: Number(event.handledAtUnixMs) || Date.now(),
          seq,
        });
      }
    },
    complete() {
      if (record.isTerminal) return;
      if (record.isStopping) {
        record.pendingComplete = true;
        endDuringStop();
      } else {
        // A stream may close without an error and still be a failure: only a turn end seen before
        // makes it a completion.
        end(record.hasSeenTurnCompleted ? { type: 'completed' } : { type: 'error', ...prematureEnd });
      }
    },
    error(failure) {
      if (record.isTerminal) return;
      if (record.isStopping) {
        record.pendingError = streamFailure(failure);
        endDuringStop();
      } else {
        end({ type: 'error', ...streamFailure(failure) });
      }
    },
    whenReady: () => whenCaughtUp(binding, record),
  };
}
