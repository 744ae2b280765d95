import { textOf } from '../../../shared/api/json_record';
import { type DeliveredStreamEvent, isTaskEvent, kindOfEvent } from '../../../shared/api/sessions/types';
import type { FormatMessage } from '../../texts/message_formatter';
import { formatChatErrorText } from '../records/chat_errors';
import type { ConversationRules } from './conversation_rules';
import { isBareEvent, type StreamMessage } from './stream_message';
import type { StreamSeqTracker } from './stream_seq_tracker';

export interface StreamReduceOptions {
  rules: ConversationRules;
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

/** Whether a message of the stream ends it, and with what error. */
export function getStreamTerminalState(
  message: StreamMessage,
  options: StreamReduceOptions,
): StreamTerminalState {
  const { t = keyAsText, rules, turnCompletedReceived } = options;
  if (isBareEvent(message)) return stateAfterEvent(message, options);
  switch (message.type) {
    case 'event':
      return stateAfterEvent(message.event, options);
    case 'completed': {
      const isBrokenOff = rules.needsTurnEnd && !turnCompletedReceived;
      const errorText = isBrokenOff ? t('chat.incompleteStreamError') : null;
      return { isTerminal: true, errorText, isTurnCompleted: false };
    }
    case 'cancelled':
      return { isTerminal: true, errorText: null, isTurnCompleted: false };
    case 'error': {
      const failure = { ...message, error: message.error || rules.unnamedFailure };
      return { isTerminal: true, errorText: formatChatErrorText(failure, t), isTurnCompleted: false };
    }
    default:
      return RUNNING;
  }
}

/** Why a turn has failed; empty when the daemon doesn't say. */
export const reasonOfFailure = (event: DeliveredStreamEvent): string =>
  textOf(event, 'toolResult', 'message', 'error');

function stateAfterEvent(
  event: DeliveredStreamEvent,
  { t = keyAsText, seqTracker }: StreamReduceOptions,
): StreamTerminalState {
  const kind = kindOfEvent(event);
  if (event.memberId || kind === 'steer_pending' || kind === 'steer_pending_cleared') return RUNNING;
  if (kind === 'turn_completed' || kind === 'cancelled') return TURN_ENDED;
  if (kind === 'turn_failed') {
    const reason = reasonOfFailure(event) || 'Run error';
    return { ...TURN_ENDED, errorText: formatChatErrorText(reason, t) };
  }
  const isOfOtherTurn = event.turnId && seqTracker?.turnId && event.turnId !== seqTracker.turnId;
  return seqTracker?.isTerminal && !isTaskEvent(event) && !isOfOtherTurn ? TURN_ENDED : RUNNING;
}
