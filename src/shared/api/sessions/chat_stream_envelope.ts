import { type FailureDetails, tellFailure } from '../failure';
import { endsTurn } from './event_kind';
import type { DeliveredStreamEvent } from './stream_event';

/** Before a session's id: the request id of a turn that no stream of the window carries. */
export const RELAYED_REQUEST_PREFIX = 'team:';

interface StreamAddress {
  /** The id that the window gave its stream; relayed events have one of the host's. */
  requestId: string;
  sessionId: string;
  /** The daemon's number of the event, or of the last one before the stream's end. */
  seq?: number;
}

/** Why a stream broke off: a message, and what else is known. */
export interface StreamFailure extends FailureDetails {
  error: string;
}

export function streamFailure(failure: unknown): StreamFailure {
  const { message, details } = tellFailure(failure);
  return { error: message, ...details };
}

/** A push of the host for a stream; a stream of the window ends with one of the last three. */
export type ChatStreamEnvelope = StreamAddress &
  (
    | { type: 'event'; event: DeliveredStreamEvent }
    | { type: 'todo_updated'; items: unknown; handledAtUnixMs: number }
    | { type: 'completed' }
    | { type: 'cancelled' }
    | ({ type: 'error' } & StreamFailure)
  );

/** The principal agent's turn is over, or the stream that has carried it. */
export const tellsTurnEnd = (envelope: ChatStreamEnvelope): boolean =>
  envelope.type === 'event' ? endsTurn(envelope.event) : envelope.type !== 'todo_updated';
