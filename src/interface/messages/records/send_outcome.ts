import { isRecord, recordOf } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';

/** A message waits in the queue, was taken into the running turn, or began a turn of its own. */
export type SendOutcome = 'queued' | 'steer' | 'start';

const outcomes: ReadonlyMap<string, SendOutcome> = new Map([
  ['degraded_queued', 'queued'],
  ['queued', 'queued'],
  ['steered', 'steer'],
  ['steer_accepted', 'steer'],
  ['degraded_new_turn', 'start'],
  ['accepted', 'start'],
]);

/** The outcome of sending a message, from the daemon's answer; null when that doesn't say. */
export function classifySendOutcome(answer: unknown): SendOutcome | null {
  const { outcome, status } = recordOf(answer);
  const word = [outcome, isRecord(outcome) ? outcome.status : null, status].find(isNonBlankText);
  return outcomes.get(word?.trim().toLowerCase() ?? '') ?? null;
}
