import { isRecord } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';

export type SendOutcome = 'queued' | 'steer' | 'start';

const OUTCOMES: ReadonlyMap<unknown, SendOutcome> = new Map<unknown, SendOutcome>([
  ['degraded_queued', 'queued'],
  ['queued', 'queued'],
  ['steered', 'steer'],
  ['steer_accepted', 'steer'],
  ['degraded_new_turn', 'start'],
  ['accepted', 'start'],
]);

/** What became of a message that was sent to a member; none when the answer doesn't say. */
export function classifySendOutcome(answer: unknown): SendOutcome | null {
  if (!isRecord(answer)) return null;
  const { outcome, status, turnId } = answer;
  const words = [outcome, isRecord(outcome) ? outcome.status : null, status];
  const word = words.find((value) => typeof value === 'string' && value !== '');
  return OUTCOMES.get(word) ?? (isNonBlankText(turnId) ? 'start' : null);
}
