import { isRecord, recordOf, textOf } from '../../../shared/api/json_record';

export type SteerOutcome = 'steered' | 'degraded_queued' | 'degraded_new_turn';

/** What the user said into the running turn, as an event tells it; else the empty text. */
export function getSteerText(event: {
  textDelta?: unknown;
  content?: unknown;
  steerContent?: unknown;
}): string {
  return textOf(recordOf(event), 'textDelta', 'content', 'steerContent').trim();
}

/** What became of a steer: the turn took it, or had ended, so that it was queued or began a new turn. */
export function classifySteerOutcome(reply: unknown): SteerOutcome {
  const { outcome, status } = recordOf(reply);
  const word =
    typeof outcome === 'string' ? outcome : isRecord(outcome) ? (outcome.status ?? status) : status;
  switch (String(word).trim().toLowerCase()) {
    case 'degraded_queued':
    case 'queued':
      return 'degraded_queued';
    case 'degraded_new_turn':
    case 'accepted':
      return 'degraded_new_turn';
    default:
      return 'steered';
  }
}
