import { HOUR_MS } from '../../shared/durations';
import type { ModelCandidate } from '../models/choose_model';
import type { RequestForm } from './request_form';

interface Known {
  form: RequestForm;
  /** The settings that the latest request was to have. */
  wanted: string;
  since: number;
  /** The forms of questions that were answered in another protocol than the next ones begin with. */
  ofQuestions: WeakMap<AbortSignal, RequestForm>;
}

const describeWanted = ({ reasoningEffort, serviceTier }: ModelCandidate): string =>
  JSON.stringify([reasoningEffort, serviceTier]);

/** The forms in which models take requests, as far as their refusals have taught them. */
export class KnownForms {
  private readonly known = new Map<string, Known>();

  constructor(private readonly now: () => number = () => performance.now()) {}

  /** Whoever runs a model may have loaded it anew by then, so what it didn't take is tried again after an hour. */
  find(id: string, candidate: ModelCandidate, question: AbortSignal): RequestForm | undefined {
    const known = this.known.get(id);
    if (!known) return undefined;
    const { wanted, ofQuestions } = known;
    const form = ofQuestions.get(question) ?? known.form;
    if (!this.holds(known))
      return { ...form, tuning: 0, takesFunctions: true, mostPictureBytes: null, refusedPictures: [] };
    // The refusal of one effort says nothing of another.
    return wanted === describeWanted(candidate) ? form : { ...form, tuning: 0 };
  }

  /** In `form` the question goes on, which is known by what ends it, and in `next` others begin. */
  note(
    id: string,
    candidate: ModelCandidate,
    { form, next }: { form: RequestForm; next: RequestForm },
    question: AbortSignal,
  ): void {
    const known = this.known.get(id);
    const ofQuestions = known?.ofQuestions ?? new WeakMap<AbortSignal, RequestForm>();
    const hasOwnForm = ofQuestions.has(question);
    if (hasOwnForm || next !== form) ofQuestions.set(question, form);
    if (hasOwnForm) return;
    const since = known && this.holds(known) ? known.since : this.now();
    this.known.set(id, { form: next, wanted: describeWanted(candidate), since, ofQuestions });
  }

  private holds({ since }: Known): boolean {
    return this.now() - since < HOUR_MS;
  }
}
