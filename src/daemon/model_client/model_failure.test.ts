/*
 * Feeds sample refusals, most of them a status with the service's words, to the functions that
 * judge a failed model request. The first tables and tests settle the one cause that `causeOf`
 * picks, the next whether what was said is to blame, and the last which token limits can be read
 * from the words. Each case builds a plain failure object and compares plain results, so no case
 * depends on another or on their order.
 */
import { expect, test } from 'vitest';
import { causeOf, contextLimitIn, isFiltered, mayHelp, outputLimitIn } from './model_failure';

// A status with an entry in `statuses` admits only the causes listed there, and where the words
// fit two of them, its first one stands. Before any of that comes the minute's limit: a request is
// too long once its count passes 0.8 of it, so 24,000 of 30,000. A count named after "Requested"
// is taken as it is, while our own is first multiplied by 1.5: 12,000 becomes 18,000 and stays
// `busy`, 20,000 becomes 30,000 and is `tooLong`.
test.each([
  [400, 'prompt is too long: 210000 tokens > 200000 maximum', 'tooLong'],
  [400, 'The input token count (1200000) exceeds the maximum number of tokens allowed (1048576).', 'tooLong'],
  [400, 'the request exceeds the available context size. try increasing the context size', 'tooLong'],
  [429, 'Request too large for this model on tokens per min (TPM): Limit 30000, Requested 50000.', 'tooLong'],
  [429, 'Rate limit reached on tokens per min (TPM): Limit 30000, Used 29000, Requested 2000.', 'busy'],
  [
    429,
    'Your organization’s rate limit of 30,000 input tokens per minute. Reduce the prompt length.',
    'busy',
  ],
  // As this side counts them; the service may find more.
  [429, 'This would exceed your rate limit of 30,000 input tokens per minute.', 'busy', 12_000],
  [429, 'This would exceed your rate limit of 30,000 input tokens per minute.', 'tooLong', 20_000],
  [429, 'This would exceed your rate limit of 50 requests per minute.', 'busy', 20_000],
  [
    429,
    'Crossed TPM / RPM / Max Parallel Request Limit. current rpm: 9, rpm limit: 10, current tpm: 900, tpm limit: 90000',
    'busy',
    20_000,
  ],
  [429, 'Tokens per minute limit exceeded - too many tokens processed.', 'busy', 20_000],
  // A shorter conversation would have to wait, too.
  [429, 'Too many tokens, please wait before trying again.', 'busy'],
  // Where more is sold says nothing of what went wrong.
  [413, 'Request too large, tokens per minute: Limit 9. Visit https://a.com/settings/billing', 'tooLong'],
  [429, 'Rate limit reached. Need more? Upgrade at console.a.com/settings/billing', 'busy'],
  [429, 'You exceeded your current quota, please check your plan and billing details.', 'credit'],
  [429, 'You exceeded your current quota, please check your plan. Please retry in 33.18s.', 'busy'],
  [429, 'Free models end after 50 requests a day. Add 10 credits to go on today.', 'busy'],
  [429, 'Please try again in 20s. To go on at once, add a payment method to your account.', 'busy'],
  [401, 'Insufficient balance', 'credit'],
  [401, 'Authorization Token非法', 'key'],
  // The key may well be right, so only the words can tell.
  [403, 'Access denied. Please check your network settings.', 'refused'],
  [403, 'Your input was flagged. No credits were charged.', 'refused'],
  [403, 'Your API key was reported as leaked.', 'key'],
  [403, 'Project proj_a does not have access to model llama9', 'model'],
  [503, '当前分组 default 下对于模型 llama9 无可用渠道', 'model'],
  [502, 'Unexpected token \'<\', "<!DOCTYPE "... is not valid JSON', 'refused'],
  [400, 'max_tokens: 128000 > 8192, which is the maximum allowed number of output tokens.', 'refused'],
  [400, 'Failed to load the model: insufficient memory', 'refused'],
  [400, 'API key not valid. Please pass a valid API key.', 'key'],
  [400, 'model "llama9" not found, try pulling it first', 'model'],
  [500, 'EOF', 'refused'],
  // The model itself has written what is too long there.
  [500, 'error parsing tool call: raw=\'{"text":"The prompt is too long\', err=unexpected end', 'refused'],
  [400, 'The request took too long', 'refused'],
])('a service that answers %i: %s', (status, detail, cause, tokens?: number) => {
  // Rows without `tokens` count as 0, so only a "Requested" number can make them fill a minute.
  // `hasSpoken` has to be false here, as a failure without a known cause would otherwise be `cut`
  // instead of `refused`.
  expect(causeOf({ kind: 'failed', hasSpoken: false, status, detail, tokens })).toBe(cause);
});

// Both failures have the same words and size. `isUsualSize` sets our own count to 0, so the limit
// no longer speaks against the request, and the status 429 leaves `busy`.
test('a limit of a minute is none for what the model has answered before', () => {
  const detail = 'This would exceed your rate limit of 30,000 input tokens per minute.';
  // `as const` keeps `kind` a literal, which the union `ServiceFailure` needs to tell its members
  // apart.
  const failure = { kind: 'failed', hasSpoken: false, status: 429, detail, tokens: 20_000 } as const;
  expect([failure, { ...failure, isUsualSize: true }].map(causeOf)).toEqual(['tooLong', 'busy']);
});

test('the code of a refusal counts more than its words', () => {
  const refusal = { kind: 'failed', hasSpoken: false, status: 429, detail: 'Rate limit reached' } as const;
  // The code is looked up first, and the words only when it settles nothing. Without it this 429
  // would be `busy`.
  expect(causeOf({ ...refusal, code: 'insufficient_quota' })).toBe('credit');
});

// `surely` means that a filter says so itself, `perhaps` that asking with other words may still
// help, `never` that it wouldn't. The empty row counts as `down`, and would be worth a try only
// with `hasHungUp`.
test.each([
  [400, 'The response was filtered due to the prompt triggering our content management policy.', 'surely'],
  [403, 'Your input was flagged, and this model requires moderation.', 'surely'],
  [null, '输入内容包含敏感信息', 'surely'],
  [null, 'The server had an error while processing your request.', 'perhaps'],
  [403, 'Your region is not supported.', 'perhaps'],
  [403, 'Your account was flagged.', 'perhaps'],
  [500, 'EOF', 'perhaps'],
  [500, 'Content moderation service unavailable', 'perhaps'],
  [503, 'Loading model', 'never'],
  [402, 'Insufficient balance', 'never'],
  [null, '', 'never'],
])('what was said is to blame, or not, where a service answers %s: %s', (status, detail, isToBlame) => {
  const failure = { kind: 'failed', hasSpoken: false, status, detail } as const;
  // Both are checked together because `causeOf` turns `filtered` into `refused`, which has to stay
  // among the causes that `words` may help.
  expect([isFiltered(failure), mayHelp('words', failure)]).toEqual([
    isToBlame === 'surely',
    isToBlame !== 'never',
  ]);
});

// Where the input is counted, the rest decides: 200,000 - 188,240 leaves 11,760 for the answer,
// but 200,000 - 198,240 leaves 1,760, less than 4,096, so the conversation is to blame and the
// output is null. Without such a count the smallest number from 256 up is taken, which skips the 1
// in `[1, 8192]`.
test.each<[string, room: number | null, output: number | null]>([
  ['prompt is too long: 210000 tokens > 200000 maximum', 200_000, null],
  [
    'The input token count (1200000) exceeds the maximum number of tokens allowed (1048576).',
    1_048_576,
    null,
  ],
  [
    "This model's maximum context length is 4096 tokens. However, you requested 5000 tokens (4000 in the messages, 1000 in the completion).",
    4096,
    null,
  ],
  ['input length and `max_tokens` exceed context limit: 188240 + 21333 > 200000', 200_000, 11_760],
  ['input length and `max_tokens` exceed context limit: 198240 + 21333 > 200000', 200_000, null],
  [
    "max_tokens is too large: 2048. This model's maximum context length is 4096 tokens and your request has 4000 input tokens (2048 > 4096 - 4000).",
    4096,
    null,
  ],
  ['max_tokens: 128000 > 8192, which is the maximum allowed number of output tokens', 8192, 8192],
  ['max_tokens is too large: 128000. This model supports at most 16384 completion tokens', null, 16_384],
  ['Range of max_tokens should be [1, 8192]', null, 8192],
])('a refusal tells its limits: %s', (detail, room, output) => {
  expect(contextLimitIn(detail)).toBe(room);
  // With null for `asked` the limit comes back as told. A request that had asked for no more than
  // that would get half of what it asked for, as 2,048 after 4,096.
  expect(outputLimitIn({ kind: 'failed', hasSpoken: false, status: 400, detail }, null)).toBe(output);
});
