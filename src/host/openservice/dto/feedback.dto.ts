import { recordOf } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';

const MOST_FEEDBACK = 200;

/** How many entries the page wants; absent when it didn't say. */
export function feedbackLimit(input: unknown): unknown {
  const { limit } = recordOf(input);
  if (limit === undefined) return undefined;
  if (!Number.isInteger(limit) || Number(limit) < 1 || Number(limit) > MOST_FEEDBACK) {
    throw new Error(`[INVALID_ARGUMENT] limit must be an integer from 1 to ${MOST_FEEDBACK}`);
  }
  return limit;
}

export function feedbackResolution(input: unknown): { feedbackId: string; resolution: string } {
  const { feedbackId, resolution } = recordOf(input);
  if (!isNonBlankText(feedbackId) || !isNonBlankText(resolution)) {
    throw new Error('[INVALID_ARGUMENT] feedbackId and resolution must be non-empty strings');
  }
  return { feedbackId, resolution };
}
