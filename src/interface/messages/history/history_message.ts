import { isRecord, type JsonRecord, parseRecord } from '../../../shared/api/json_record';

/** Longer metadata, such as a whole model transcript, is never parsed. */
export const MAX_PARSED_METADATA = 512 * 1024;

/**
 * A stored message as the daemon's histories return it. Which fields are there, and in what form, depends on
 * how and when the daemon kept it, so each is checked where it is read.
 */
export interface HistoryMessage {
  id?: unknown;
  messageId?: unknown;
  /** `user`, `assistant` or `tool`; anything else is read as `assistant`. */
  role?: unknown;
  content?: unknown;
  status?: unknown;
  isError?: unknown;
  /** A JSON text. */
  metadataJson?: unknown;
  /** The calls of an assistant message, each with `callId`, `toolName` and `argumentsJson`. */
  toolCalls?: unknown;
  /** On a tool's result: the call that it answers. */
  toolCallId?: unknown;
  toolName?: unknown;
  thinking?: unknown;
  orderedParts?: unknown;
  images?: unknown;
  modelMessages?: unknown;
  memberId?: unknown;
  memberName?: unknown;
  instruction?: unknown;
  completeness?: unknown;
  taskIndex?: unknown;
  servingProvider?: unknown;
  servingModelId?: unknown;
  source?: unknown;
  turnId?: unknown;
  steerId?: unknown;
  inputMode?: unknown;
  seq?: unknown;
  createdAt?: unknown;
  createdAtUnixMs?: unknown;
  sessionId?: unknown;
}

/** A piece of an answer: `reasoning`, `text`, `image`, `tool` or `status`. */
export type OrderedPart = JsonRecord & { type: string };

export const metadataTextOf = ({ metadataJson }: HistoryMessage): string =>
  typeof metadataJson === 'string' ? metadataJson : '';

export function parseMetadata(text: string): JsonRecord | undefined {
  return text === '' || text.length > MAX_PARSED_METADATA ? undefined : parseRecord(text);
}

const isOrderedPart = (entry: unknown): entry is OrderedPart =>
  isRecord(entry) && typeof entry.type === 'string';

/** The pieces of the answer in their order, from the record itself or from its metadata. */
export function getOrderedParts(message: HistoryMessage): OrderedPart[] {
  if (Array.isArray(message.orderedParts) && message.orderedParts.length > 0) {
    return message.orderedParts.filter(isOrderedPart);
  }
  const text = metadataTextOf(message);
  const parts = text.includes('"orderedParts"') ? parseMetadata(text)?.orderedParts : undefined;
  return Array.isArray(parts) ? parts.filter(isOrderedPart) : [];
}
