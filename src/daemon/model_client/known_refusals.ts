/** What a service's words, or its code, say of a refusal. */
export type KnownCause = 'key' | 'credit' | 'busy' | 'tooLong' | 'model' | 'filtered';

/**
 * What services say, in English or Chinese, each with a sample. No line goes before another: a refusal that fits several
 * causes is known for none of them.
 */
export const knownRefusals: readonly (readonly [cause: KnownCause, words: RegExp, sample: string])[] = [
  ['key', /\b(invalid|incorrect|missing|wrong|no).{0,9}(api|access|auth).?(key|token)/i, 'No API key'],
  [
    'key',
    /(api|access|security).?(key|token).{0,30}(invalid|incorrect|not (valid|found)|expired|leaked)/i,
    'API key not valid',
  ],
  ['key', /api.?key does not have permission|unregistered callers/i, 'Your API key does not have permission'],
  ['key', /auth(entication|ori[sz]ation).?(fail|error)|unauthori[sz]ed/i, 'Authentication Fails'],
  [
    'key',
    /(令牌|密钥|api.?key).{0,9}(无效|过期)|无效的.?(令牌|密钥|api.?key)|(身份验证|鉴权|认证)失败/i,
    '身份验证失败',
  ],
  ['credit', /insufficient.{0,9}(quota|balance|credit|funds)/i, 'insufficient_quota'],
  ['credit', /exceeded_current_quota/, 'exceeded_current_quota_error'],
  // Where the limit is one of a minute, the same words come with the time.
  ['credit', /plan and billing(?!.*(retry|try again) in \d)/is, 'Please check your plan and billing details'],
  ['credit', /(balance|credits?) (is|are) (too low|insufficient|depleted)/i, 'Your balance is too low'],
  ['credit', /\b(no|any|enough|out of|more) credits/i, 'This request requires more credits'],
  ['credit', /(billing|spending).{0,9}limit/i, 'Billing hard limit has been reached'],
  ['credit', /overdue|arrear/i, 'Your account has an overdue balance'],
  ['credit', /billing.not.active/i, 'billing_not_active'],
  ['credit', /api usage limits|key limit exceeded/i, 'You have reached your specified API usage limits'],
  ['credit', /free.?(tier|resource).{0,40}exhausted/i, 'The free tier of the model has been exhausted'],
  ['credit', /quota is not enough|budget.(has been.)?exceeded/i, 'token quota is not enough'],
  ['credit', /payment.required/i, 'Payment required'],
  ['credit', /欠费|套餐已到期|(余额|余量|额度).{0,4}(不足|用尽|用完)/, '账户余额不足'],
  ['busy', /rate.?limit/i, 'Rate limit reached. To raise it, add a payment method.'],
  ['busy', /\bper.min|\b[TR]PM\b/i, 'This would exceed your 30,000 input tokens per minute'],
  ['busy', /(retry|try again) (in|after) \d/i, 'Check your plan and billing. Please retry in 33s.'],
  ['busy', /too.many.requests/i, 'Too many requests'],
  ['busy', /\bwait .{0,20}before/i, 'Too many tokens, please wait before trying again.'],
  ['busy', /overload|(at|over) capacity|throttl/i, 'Model is overloaded'],
  ['busy', /(too|server) busy|high demand/i, 'Service is too busy'],
  ['busy', /速率限制|请求过多|访问量过大|频率|并发|负载已饱和|繁忙/, '您的账户已达到速率限制'],
  ['tooLong', /context.{0,9}(length|window|size|limit)/i, 'context_length_exceeded'],
  [
    'tooLong',
    /(prompt|input|request)((?!\bt(ook|ak)).){0,20}too.(long|large)/i,
    'prompt is too long: 9 tokens > 8 maximum',
  ],
  ['tooLong', /(maximum|too many|exceed).{0,40}token(s| limit)(?!.{0,20}(wait|per.min))/i, 'Too many tokens'],
  ['tooLong', /longer than the maximum|payload size exceeds/i, 'Request payload size exceeds the limit'],
  ['tooLong', /reduce the length|range of input length|超长/i, 'Please reduce the length of the messages'],
  ['model', /model.{0,80}(not.(found|exist|supported)|unknown|invalid)/i, 'The model llama9 does not exist'],
  ['model', /(no such|unknown|invalid|not a valid) model/i, 'No such model'],
  ['model', /model (disabled|.{0,80}decommissioned)/i, 'The model llama2 has been decommissioned'],
  ['model', /\b(no|not|don.t).{0,20}access.{0,9}model/i, 'Your project does not have access to model llama9'],
  ['model', /模型.{0,30}(不存在|无可用渠道)|无权访问模型/, '模型不存在，请检查模型代码'],
  ['filtered', /content (filtering|management|moderation|safety) polic/i, 'Our content management policy'],
  ['filtered', /content exists risk|considered high risk|safety system/i, 'Content Exists Risk'],
  ['filtered', /(inappropriate|prohibited|sensitive)[_ ](content|information)/i, 'inappropriate_content'],
  ['filtered', /violates usage guidelines/i, 'Content violates usage guidelines'],
  [
    'filtered',
    /\b(content|input|message|output|prompt|request|response)\b.{0,40}\b(filtered|flagged|moderat(?!.*(unavailable|timed? ?out)))/i,
    'Your input was flagged',
  ],
  ['filtered', /敏感|违规|不当内容/, '输入内容包含敏感信息'],
];

/** Services name pages, as the one for bills, whatever went wrong. */
const ADDRESSES = /(https?:\/|\.\w+)\/[\w./?=&%#~:@+-]*/gi;

/** All that a refusal can mean by its words. */
export function causesIn(text: string): ReadonlySet<KnownCause> {
  // Addresses go before any pattern is tried, since words in a path would count as the service's
  // own. "Rate limit reached" followed by a link whose path holds billing/limits would give credit
  // as well as busy; without the link it gives busy alone. An address with no scheme is taken from
  // its last dot before the first slash, so the beginning of the host name stays in the text. A
  // match runs on to the first space or other character outside the class, and takes a full stop
  // at its end along. Words on both sides move together, which matters to patterns that limit the
  // distance between two words.
  const words = text.replace(ADDRESSES, '');
  // Every pattern is tried, and the set keeps one entry for a cause that several lines find.
  // Different causes all stay: "Too many requests: insufficient quota" gives credit and busy, and
  // nothing is chosen between them here. Text that fits no line, or is empty, gives an empty set.
  // A new pattern must therefore not match the sample of another cause, and one that overlaps
  // needs an exception of its own, as "plan and billing" has: with "retry in 33s" behind it, only
  // busy is left. Patterns must also do without the flags g and y, with which test would remember
  // its position from one call to the next.
  return new Set(knownRefusals.flatMap(([cause, pattern]) => (pattern.test(words) ? [cause] : [])));
}
