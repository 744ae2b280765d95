import {
  type AgUiStreamEvent,
  type ChatStreamEnvelope,
  type DeliveredStreamEvent,
  isChunk,
  kindOfEvent,
} from '../../../shared/api/sessions/types';

/** Wherever an event may carry its piece of text. */
const TEXT_NAMES = ['delta', 'textDelta', 'thinkingDelta', 'thought', 'content'] as const;
/** Pieces that agree in these continue each other. */
const PLACE_NAMES = ['turnId', 'stepIndex', 'messageId', 'memberId', 'servingModelId'] as const;
/** Far more than a window falls behind; one that hangs must not fill the host's memory with one text. */
const MAX_CHUNK_LENGTH = 16 * 1024 * 1024;

/** So many turns tell something at the same time. */
const MOST_TURNS = 100;

/**
 * Some daemons send a piece of text twice. A window tells a repeat by its number, which is gone once the piece was joined
 * to the next one.
 */
export class ChunkOrder {
  private readonly latestNumbers = new Map<string, number>();

  isRepeated(event: AgUiStreamEvent): boolean {
    const seq = event.seq ?? event.ordinal;
    // A daemon that doesn't number its events sends zeros.
    if (seq === 0 || !isChunk(event)) return false;
    const turn = `${event.turnId} ${event.memberId ?? ''}`;
    if (seq <= (this.latestNumbers.get(turn) ?? 0)) return true;
    this.latestNumbers.delete(turn);
    this.latestNumbers.set(turn, seq);
    const [oldest] = this.latestNumbers.keys();
    if (this.latestNumbers.size > MOST_TURNS && oldest !== undefined) this.latestNumbers.delete(oldest);
    return false;
  }
}

function isContinued(first: DeliveredStreamEvent, second: DeliveredStreamEvent): boolean {
  return (
    isChunk(first) &&
    kindOfEvent(first) === kindOfEvent(second) &&
    PLACE_NAMES.every((name) => (first[name] ?? null) === (second[name] ?? null)) &&
    TEXT_NAMES.every((name) => typeof first[name] === typeof second[name]) &&
    (first.textDelta ?? first.thinkingDelta ?? '').length < MAX_CHUNK_LENGTH
  );
}

/** One envelope for two pieces of text; none when the second doesn't go on where the first ends. */
export function joinChunks(
  first: ChatStreamEnvelope,
  second: ChatStreamEnvelope,
): ChatStreamEnvelope | undefined {
  if (first.type !== 'event' || second.type !== 'event') return undefined;
  const isSameStream = first.requestId === second.requestId && first.sessionId === second.sessionId;
  if (!isSameStream || !isContinued(first.event, second.event)) return undefined;
  const event: DeliveredStreamEvent = {
    ...first.event,
    ...second.event,
    // Without it a reader takes the pieces before the last for lost.
    firstSeq: first.event.firstSeq ?? first.event.seq ?? first.event.ordinal,
    firstTimestampUnixMs: first.event.firstTimestampUnixMs ?? first.event.timestampUnixMs,
  };
  for (const name of TEXT_NAMES) {
    const end = second.event[name];
    if (typeof end === 'string') Object.assign(event, { [name]: `${first.event[name]}${end}` });
  }
  return { ...second, event };
}
