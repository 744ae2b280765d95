import { recordsOf, textOf } from '../../../shared/api/json_record';
import { isNonBlankText, textOrNull } from '../../../shared/api/json_value';
import { type HistoryMessage, metadataTextOf } from './history_message';
import { scanJsonBooleanField } from './json_scanner';

const STEER_PREFIX = /^\s*\[User Steer\]:\s?/;
const CHECKPOINT = /^<(context_snapshot|context_checkpoint)>.*<\/\1>$/is;

/** A stored message with what its fields say together. */
export interface StoredRecord {
  message: HistoryMessage;
  role: 'user' | 'assistant' | 'tool';
  text: string;
  /** The text was marked as said into a running turn. */
  hasSteerPrefix: boolean;
  memberId: string | null;
  isCanceled: boolean;
  isCanceledOrFailed: boolean;
  isTerminal: boolean;
  isStreaming: boolean;
}

export interface ListedCall {
  callId: string;
  toolName: string;
  argumentsJson: string | null;
}

const contentOf = ({ content }: HistoryMessage): string => textOrNull(content) ?? '';

export const isCanceledStatus = (status: unknown): boolean => status === 'canceled' || status === 'cancelled';

/** Whether the daemon keeps the message for the model alone. */
export function isCheckpointMessage(message: HistoryMessage): boolean {
  return (
    textOrNull(message.id)?.startsWith('msg-ckpt-') === true ||
    scanJsonBooleanField(metadataTextOf(message), 'checkpoint') === true ||
    (message.role === 'user' && CHECKPOINT.test(contentOf(message).trim()))
  );
}

export function readStoredRecord(message: HistoryMessage): StoredRecord {
  const { role, status, memberId } = message;
  const isCanceled = isCanceledStatus(status);
  const isCanceledOrFailed = isCanceled || status === 'failed' || message.isError === true;
  const isTerminal = isCanceledOrFailed || status === 'completed';
  const content = contentOf(message);
  const text = role === 'tool' ? content : content.replace(STEER_PREFIX, '');
  return {
    message,
    role: role === 'user' || role === 'tool' ? role : 'assistant',
    text,
    hasSteerPrefix: text !== content,
    memberId: isNonBlankText(memberId) ? memberId : null,
    isCanceled,
    isCanceledOrFailed,
    isTerminal,
    isStreaming: !isTerminal && isMarkedStreaming(message),
  };
}

/** Whether the message says by itself that its turn still runs. */
function isMarkedStreaming(message: HistoryMessage): boolean {
  return (
    textOrNull(message.id)?.startsWith('draft-') === true ||
    scanJsonBooleanField(metadataTextOf(message), 'streaming') === true
  );
}

/** The calls that stand on an assistant's message itself, not among its ordered parts. */
export function listedCallsOf({ role, toolCalls }: HistoryMessage): ListedCall[] {
  if (role === 'user' || role === 'tool') return [];
  return recordsOf(toolCalls).map((call) => ({
    callId: textOf(call, 'callId'),
    toolName: textOf(call, 'toolName'),
    argumentsJson: textOrNull(call.argumentsJson),
  }));
}
