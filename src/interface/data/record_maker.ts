import { failureDetails } from '../../shared/api/failure';
import type { Repeatable } from '../../shared/api/repeatable';
import { stableStringify } from './shared_reads';

interface Attempt<Input, Made> {
  input: Input;
  key: string;
  made?: Made;
}

/** Whoever answers with a refusal has made nothing. */
const isRefused = (error: unknown): boolean => failureDetails(error).status !== undefined;

/**
 * Makes one record for one form, however often its button has to be pressed. Where no answer came, the daemon may have
 * made it all the same: the same key finds that out, and what was changed in the form since goes into that record.
 * Without `update`, only the very same words mean the same record.
 */
export function createRecordMaker<Input extends object, Made>(
  create: (input: Input & Repeatable) => Promise<Made>,
  update?: (made: Made, input: Input) => Promise<Made>,
) {
  let attempt: Attempt<Input, Made> | null = null;
  let isOtherForm = false;

  async function make(input: Input): Promise<Made> {
    const isSent = () => attempt !== null && stableStringify(attempt.input) === stableStringify(input);
    if ((isOtherForm || !update) && !isSent()) attempt = null;
    isOtherForm = false;
    attempt ??= { input, key: crypto.randomUUID() };
    try {
      attempt.made ??= await create({ ...attempt.input, idempotencyKey: attempt.key });
    } catch (error) {
      if (!isRefused(error)) throw error;
      const wasSent = isSent();
      attempt = null;
      if (wasSent) throw error;
      return make(input);
    }
    const made = isSent() || !update ? attempt.made : await update(attempt.made, input);
    attempt = null;
    return made;
  }

  return {
    make,

    /** The user fills in another form. */
    beginForm(): void {
      isOtherForm = true;
    },
  };
}
