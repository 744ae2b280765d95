import { type ChatStreamEnvelope, isTaskEvent } from '../../shared/api/sessions/types';
import type { Messages } from '../messages/records/message_reading';
import type { ConversationRules } from '../messages/stream/conversation_rules';
import { applyChatStreamEvent } from '../messages/stream/stream_reducer';
import { createStreamSeqTracker, type StreamSeqTracker } from '../messages/stream/stream_seq_tracker';
import { formatMessage } from '../texts/message_formatter';

/** Takes what the session's streams tell, each in its order: the window's own requests and the turns of others. */
export function createChatStream(rules: ConversationRules) {
  /** By request. */
  const trackers = new Map<string, StreamSeqTracker>();
  /** Turns of which a part got lost on the way. The history may tell of them only after their stream has ended. */
  const broken = new Set<string>();

  return {
    /** The conversation after an envelope; null when that was told before, or comes after the end of its turn. */
    take(messages: Messages, answerId: string, envelope: ChatStreamEnvelope): Messages | null {
      const { type, requestId, sessionId } = envelope;
      const event = type === 'event' ? envelope.event : null;
      const tracker = trackers.get(requestId) ?? createStreamSeqTracker(sessionId);
      if (event && tracker.isTerminal && event.turnId === tracker.turnId && !isTaskEvent(event)) return null;
      const { nextMessages, seqIgnored, updatedSeqTracker } = applyChatStreamEvent(
        messages,
        answerId,
        envelope,
        {
          rules,
          t: formatMessage,
          requestId,
          // Events outside of turns have no numbers to check.
          seqTracker: event && !event.turnId ? null : tracker,
          turnCompletedReceived: tracker.isTerminal,
        },
      );
      const { turnId, hasGap } = updatedSeqTracker ?? tracker;
      if (turnId && hasGap) broken.add(turnId);
      if (event) trackers.set(requestId, updatedSeqTracker ?? tracker);
      else if (type !== 'todo_updated') trackers.delete(requestId);
      return seqIgnored ? null : nextMessages;
    },

    /** Nobody follows the turn any more. */
    leave(turnId: string): void {
      broken.add(turnId);
    },

    /** Whether a part of the turn got lost on the way, so that only the history tells all of it. */
    isBroken: (turnId: string | null | undefined): boolean => broken.has(turnId ?? ''),
  };
}

export type ChatStream = ReturnType<typeof createChatStream>;
