/*
 * English texts for signing in by OAuth. The endpoint is written into its sentence, not filled in,
 * so it has to be kept up to date by hand.
 */
import type { oauth as reference } from '../zh_cn/oauth';

export const oauth: typeof reference = {
  uninitiatedPrompt: 'Sign in with your official account to use the models in your subscription.',
  startAuth: 'Authorize',
  endpointLocked: 'The endpoint is https://api.openai.com/v1, fixed by the official OAuth sign-in.',
  modelsPending: 'Models appear after you authorize',
  accountPending: 'Account details appear after you authorize',
};
