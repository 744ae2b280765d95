import { expect, test } from 'vitest';
import { causeOf } from './model_failure';

test.each([
  [400, 'prompt is too long: 210000 tokens > 200000 maximum', 'tooLong'],
  [400, 'The input token count (1200000) exceeds the maximum number of tokens allowed (1048576).', 'tooLong'],
  [400, 'the request exceeds the available context size. try increasing the context size', 'tooLong'],
  [429, 'Request too large for this model on tokens per min (TPM): Limit 30000, Requested 50000.', 'tooLong'],
  // A shorter conversation would have to wait, too.
  [429, 'Too many tokens, please wait before trying again.', 'busy'],
  [429, 'You exceeded your current quota, please check your plan and billing details.', 'credit'],
  [400, 'Failed to load the model: insufficient memory', 'refused'],
  [400, 'API key not valid. Please pass a valid API key.', 'key'],
  [400, 'model "llama9" not found, try pulling it first', 'model'],
  [500, 'EOF', 'refused'],
])('a service that answers %i: %s', (status, detail, cause) => {
  expect(causeOf({ kind: 'failed', hasSpoken: false, status, detail })).toBe(cause);
});
