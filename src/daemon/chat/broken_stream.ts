import { inSystemLanguage } from '../common/language';
import type { Refusal } from '../common/refusal';

/** Ends the caller's stream without saying that the turn is over; with a reason, as a failed stream. */
export class BrokenStream extends Error {
  constructor(readonly reason?: Refusal) {
    super(reason?.message ?? inSystemLanguage({ zh: '回答中途断开了。', en: 'The answer broke off.' }));
  }
}
