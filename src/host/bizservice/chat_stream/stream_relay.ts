import { hostFailures } from '../../../shared/api/failure';
import type {
  ChatStreamEnvelope,
  DeliveredStreamEvent,
  StreamFailure,
} from '../../../shared/api/sessions/types';
import type { StreamHandlers } from '../../call/connect_rpc/daemon_channel';
import type { ActiveStreamRecord } from '../../domainservice/stream/active_stream_record';
import type { WindowBinding } from '../window/window_binding';
import {
  type StreamEnd,
  type StreamLane,
  safeSendChatEvent,
  streamFailure,
  terminateChatStream,
} from './stream_lane';

export const prematureEnd: StreamFailure = {
  error: 'Stream completed prematurely without turn_completed event',
  code: hostFailures.unfinished,
};

export interface ReadFrame {
  event: DeliveredStreamEvent;
  isTurnEnd: boolean;
  /** The event changed the agent's plan, which the window is also told separately. */
  isPlanUpdate?: boolean;
}

/**
 * Carries a daemon stream to the window, frame by frame and at once. `read` makes the lane's event of
 * a frame, or nothing of a frame that the window doesn't get.
 */
export function createChatStreamObserver(
  lane: StreamLane,
  binding: WindowBinding,
  record: ActiveStreamRecord,
  read: (frame: unknown) => ReadFrame | undefined,
): Required<StreamHandlers> {
  const { requestId, sessionId } = record;
  let lastSeq: number | undefined;
  const send = (envelope: ChatStreamEnvelope) => safeSendChatEvent(lane, binding, envelope);
  const end = (last: StreamEnd) => terminateChatStream(lane, binding, record, { ...last, seq: lastSeq });
  /** During a stop the daemon's answer decides how the stream ended, unless that is known already. */
  const endDuringStop = () => {
    if (record.stopOutcome === 'already_completed') end({ type: 'completed' });
  };

  return {
    next(frame) {
      if (record.isTerminal) return;
      const frameRead = read(frame);
      if (!frameRead) return;
      const { event, isTurnEnd, isPlanUpdate } = frameRead;
      if (isTurnEnd) record.hasSeenTurnCompleted = true;
      const seq = event.seq ?? event.ordinal;
      lastSeq = seq;
      send({ requestId, sessionId, type: 'event', event: { ...event, seq, ordinal: seq }, seq });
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
  };
}
