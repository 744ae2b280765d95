/*
 * Plays stream messages into a conversation for tests, one `take` per message in order of arrival.
 * What a call learns about the tracker, the answer's id and the messages is kept for the next, so
 * the order of calls matters.
 */
import { type ChatMessage, makeChatMessage } from '../records/chat_message';
import { groupChatRules } from '../stream/conversation_rules';
import type { StreamMessage } from '../stream/stream_message';
import { applyChatStreamEvent, type StreamReduceResult } from '../stream/stream_reducer';
import { createStreamSeqTracker } from '../stream/stream_seq_tracker';
import { getStreamTerminalState, type StreamReduceOptions } from '../stream/stream_terminal_state';

/** A conversation that follows a stream as the screens do: an answer waits for its content. */
export class LiveConversation {
  messages: readonly ChatMessage[];
  private readonly options: StreamReduceOptions;

  constructor(
    private assistantId = 'a',
    options: Partial<StreamReduceOptions> = {},
  ) {
    // A test's own options replace these defaults; a null tracker turns the order check off.
    this.options = {
      rules: groupChatRules,
      requestId: 'request',
      seqTracker: createStreamSeqTracker(),
      ...options,
    };
    this.messages = [
      makeChatMessage({ id: assistantId, role: 'assistant', parts: [], createdAt: '', status: 'streaming' }),
    ];
  }

  take(message: StreamMessage): StreamReduceResult {
    const terminalState = getStreamTerminalState(message, this.options);
    // Needed by a later 'completed' message, which under rules that demand a turn's end would
    // otherwise report an incomplete stream.
    if (terminalState.isTurnCompleted) this.options.turnCompletedReceived = true;
    const result = applyChatStreamEvent(
      this.messages,
      this.assistantId,
      message,
      this.options,
      terminalState,
    );
    this.options.seqTracker = result.updatedSeqTracker ?? this.options.seqTracker;
    // A new id means that the following messages go to another answer.
    this.assistantId = result.nextAssistantMessageId ?? this.assistantId;
    this.messages = result.nextMessages;
    return result;
  }
}
