/** What a service's words, or its code, say of a refusal. */
export type KnownCause = 'key' | 'credit' | 'busy' | 'tooLong' | 'model' | 'filtered' | 'refused';

/**
 * What services say, in English or Chinese, each with a sample. No line goes before another: a refusal that fits several
 * causes is known for none of them.
 */
export const knownRefusals: readonly (readonly [cause: KnownCause, words: RegExp, sample: string])[] = [
  ['key', /\b(invalid|incorrect|missing|wrong|no).{0,9}(api|access|auth).?(key|token)/i, 'No API key'],
  ['key', /(api|access).?(key|token).{0,30}(invalid|incorrect|not valid|expired)/i, 'API key not valid'],
  ['key', /authentication.(fail|error)|unauthori[sz]ed/i, 'Authentication Fails'],
  ['credit', /insufficient.{0,9}(quota|balance|credit|funds)/i, 'insufficient_quota'],
  ['credit', /exceeded_current_quota/, 'exceeded_current_quota_error'],
  // Where the limit is one of a minute, the same words come with the time.
  ['credit', /plan and billing(?!.*(retry|try again) in \d)/is, 'Please check your plan and billing details'],
  ['credit', /(balance|credits?) (is|are) (too low|insufficient|depleted)/i, 'Your balance is too low'],
  ['credit', /\b(no|any|enough|out of|more) credits/i, 'This request requires more credits'],
  ['credit', /(billing|spending).{0,9}limit/i, 'Billing hard limit has been reached'],
  ['credit', /overdue|arrear/i, 'Your account has an overdue balance'],
  ['credit', /payment.required/i, 'Payment required'],
  ['credit', /欠费|(余额|额度).{0,4}(不足|用尽|用完)/, '账户余额不足'],
  ['busy', /rate.?limit/i, 'Rate limit reached. To raise it, add a payment method.'],
  ['busy', /\bper.min|\b[TR]PM\b/i, 'This would exceed your 30,000 input tokens per minute'],
  ['busy', /(retry|try again) (in|after) \d/i, 'Check your plan and billing. Please retry in 33s.'],
  ['busy', /too.many.requests/i, 'Too many requests'],
  ['busy', /\bwait .{0,20}before/i, 'Too many tokens, please wait before trying again.'],
  ['busy', /overload|at capacity|throttl/i, 'Model is overloaded'],
  ['busy', /速率限制|请求过多|频率|并发/, '您的账户已达到速率限制'],
  ['tooLong', /context.{0,9}(length|window|size|limit)/i, 'context_length_exceeded'],
  ['tooLong', /(prompt|input|request).{0,20}too.(long|large)/i, 'prompt is too long: 9 tokens > 8 maximum'],
  ['tooLong', /(maximum|too many|exceed).{0,40}token(s| limit)(?!.{0,20}(wait|per.min))/i, 'Too many tokens'],
  ['tooLong', /longer than the maximum|payload size exceeds/i, 'Request payload size exceeds the limit'],
  ['tooLong', /reduce the length|超长/i, 'Please reduce the length of the messages'],
  ['model', /model.{0,80}(not.(found|exist|supported)|unknown|invalid)/i, 'The model llama9 does not exist'],
  ['model', /(no such|unknown|invalid) model/i, 'No such model'],
  ['filtered', /content (filtering|management|moderation|safety) polic/i, 'Our content management policy'],
  ['filtered', /content exists risk|safety system/i, 'Content Exists Risk'],
  ['filtered', /(inappropriate|prohibited|sensitive)[_ ]content/i, 'inappropriate_content'],
  [
    'filtered',
    /\b(content|input|message|output|prompt|request|response)\b.{0,40}\b(filtered|flagged|moderat)/i,
    'Your input was flagged',
  ],
  ['filtered', /敏感|违规|不当内容/, '输入内容包含敏感信息'],
  ['refused', /(country|region|territory|location).{0,9} not supported/i, 'Your region is not supported'],
];

/** Services name pages, as the one for bills, whatever went wrong. */
const ADDRESSES = /(https?:\/|\.\w+)\/[\w./?=&%#~:@+-]*/gi;

/** All that a refusal can mean by its words. */
export function causesIn(text: string): ReadonlySet<KnownCause> {
  const words = text.replace(ADDRESSES, '');
  return new Set(knownRefusals.flatMap(([cause, pattern]) => (pattern.test(words) ? [cause] : [])));
}
