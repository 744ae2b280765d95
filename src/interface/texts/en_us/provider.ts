/*
 * English texts that tell the two ways to reach a provider apart: official account or API key.
 */
import type { provider as reference } from '../zh_cn/provider';

export const provider: typeof reference = {
  oauthLogin: 'Sign in with the official account',
  officialSubscription: 'Official subscription',
  apiKeyDirect: 'Direct with API key',
  oauthSuccess: 'Authorized',
};
