import { type JsonRecord, textOf } from '../../../shared/api/json_record';
import type { FormatMessage } from '../../texts/message_formatter';
import { formatChatErrorText } from '../records/chat_errors';
import { isBareEvent, isMemberEvent, isTaskEvent, type StreamMessage } from './stream_message';
import type { StreamSeqTracker } from './stream_seq_tracker';

export interface StreamReduceOptions {
  /** Without it notices and errors carry the catalogs' keys. */
  t?: FormatMessage;
  /** Messages of another session or request are ignored. */
  targetSessionId?: string | null;
  requestId?: string | null;
  /** Without it the events' order is not checked. */
  seqTracker?: StreamSeqTracker | null;
  /** The turn's end, good or bad, has been seen on this stream. */
  turnCompletedReceived?: boolean;
}

export interface StreamTerminalState {
  /** The stream is over for this conversation. */
  isTerminal: boolean;
  /** Why it ended badly. */
  errorText: string | null;
  /** The turn reported its end. */
  isTurnCompleted: boolean;
}

export const RUNNING: StreamTerminalState = { isTerminal: false, errorText: null, isTurnCompleted: false };
export const TURN_ENDED: StreamTerminalState = { isTerminal: true, errorText: null, isTurnCompleted: true };

export const keyAsText: FormatMessage = (key: string) => key;

const endTypes: ReadonlySet<unknown> = new Set(['turn_completed', 'RUN_FINISHED']);
const failureTypes: ReadonlySet<unknown> = new Set([
  'turn_failed',
  'error',
  'chat_stream_error',
  'RUN_ERROR',
]);

/** Whether a message of the stream ends it, and with what error. */
export function getStreamTerminalState(
  message: StreamMessage,
  options: StreamReduceOptions = {},
): StreamTerminalState {
  const { t = keyAsText, seqTracker, turnCompletedReceived } = options;
  const failed = (event: JsonRecord, ...names: string[]): StreamTerminalState => ({
    isTerminal: true,
    errorText: formatChatErrorText(textOf(event, ...names) || 'Run error', t),
    isTurnCompleted: true,
  });

  if (isBareEvent(message)) {
    if (isMemberEvent(message)) return RUNNING;
    if (message.type === 'RUN_FINISHED') return TURN_ENDED;
    return message.type === 'RUN_ERROR' ? failed(message, 'message', 'error', 'toolResult') : RUNNING;
  }
  switch (message.type) {
    case 'event': {
      const { event } = message;
      const { eventType } = event;
      if (eventType === 'steer_pending' || eventType === 'steer_pending_cleared') return RUNNING;
      const aguiType = event.aguiType ?? event.type;
      const isEnd = endTypes.has(eventType) || endTypes.has(aguiType);
      const isFailure = failureTypes.has(eventType) || failureTypes.has(aguiType);
      if (isEnd || isFailure) {
        if (isMemberEvent(event)) return RUNNING;
        return isFailure ? failed(event, 'toolResult', 'message', 'error') : TURN_ENDED;
      }
      const isOfOtherTurn = event.turnId && seqTracker?.turnId && event.turnId !== seqTracker.turnId;
      return seqTracker?.isTerminal && !isTaskEvent(eventType) && !isOfOtherTurn ? TURN_ENDED : RUNNING;
    }
    case 'completed':
      return turnCompletedReceived
        ? { isTerminal: true, errorText: null, isTurnCompleted: false }
        : { isTerminal: true, errorText: t('chat.incompleteStreamError'), isTurnCompleted: false };
    case 'cancelled':
      return { isTerminal: true, errorText: null, isTurnCompleted: false };
    case 'error':
      return { isTerminal: true, errorText: formatChatErrorText(message.error, t), isTurnCompleted: false };
    default:
      return RUNNING;
  }
}
