import { inSystemLanguage, type Wording } from '../common/language';
import type { ServiceFailure } from './model_request';

export type FailureCause = 'key' | 'credit' | 'tooLong' | 'model' | 'busy' | 'down' | 'refused' | FailureKind;

/** What the failure itself tells, without any words of the service. */
type FailureKind = Exclude<ServiceFailure['kind'], 'failed'>;

const words: Readonly<Record<FailureCause, Wording>> = {
  key: {
    zh: '{provider} 不接受所填的密钥，请在供应商设置里检查。',
    en: '{provider} does not accept the key. Check it in the settings of the provider.',
  },
  credit: {
    zh: '{provider} 的账户余额或额度不足。',
    en: 'The account at {provider} has run out of credit or quota.',
  },
  tooLong: {
    zh: '对话超出了模型 {model} 的长度上限。请压缩或清空上下文，或者换一个更大的模型。',
    en: 'The conversation is too long for the model {model}. Compact or clear its context, or choose a model with more room.',
  },
  model: { zh: '{provider} 没有模型 {model}。', en: '{provider} has no model {model}.' },
  busy: {
    zh: '{provider} 的请求过多，请稍后再试。',
    en: '{provider} has too many requests at the moment. Try again later.',
  },
  down: {
    zh: '{provider} 没有响应，请确认服务已启动、地址无误。',
    en: '{provider} does not answer. Make sure that the service runs and that its address is right.',
  },
  refused: { zh: '{provider} 无法处理这个请求。', en: '{provider} could not answer this.' },
  cut: { zh: '{provider} 的回答中途断开了。', en: 'The answer of {provider} broke off.' },
  endless: {
    zh: '{provider} 的回答没有尽头，已被中止。',
    en: 'The answer of {provider} had no end, so it was cut off.',
  },
  moved: {
    zh: '{provider} 要把请求转到另一个地址 {origin}。密钥和对话没有发往那里；如果这个地址是对的，请在供应商设置里填写它。',
    en: '{provider} passes requests on to another address, {origin}. Neither the key nor the conversation went there. If that address is right, enter it in the settings of the provider.',
  },
};

const patterns = {
  key: /\b(invalid|incorrect|missing|wrong)\b.{0,20}\b(key|token|credential)\b|\b(key|token|credential)\b.{0,30}\b(invalid|incorrect|missing|not valid)\b|unauthori[sz]ed/i,
  credit: /insufficient|credit|\bbalance\b|billing|quota|payment|欠费|余额/i,
  tooLong:
    /context.{0,9}(length|window|size|limit)|(prompt|input|request).{0,20}too (long|large)|(maximum|too many|exceed).{0,40}tokens(?!.{0,20}wait)/i,
  busy: /overload|too many requests|rate.?limit|at capacity/i,
  model: /model.{0,80}(not found|not exist|unknown|not supported|invalid)|(no such|unknown|invalid) model/i,
};

/** What went wrong, as far as the service's status and words tell. */
export function causeOf(failure: ServiceFailure): FailureCause {
  if (failure.kind !== 'failed') return failure.kind;
  const { status, detail } = failure;
  if (status === 402 || patterns.credit.test(detail)) return 'credit';
  if (status === 413 || patterns.tooLong.test(detail)) return 'tooLong';
  if (status === 401 || status === 403 || patterns.key.test(detail)) return 'key';
  if ((status !== null && [429, 503, 529].includes(status)) || patterns.busy.test(detail)) return 'busy';
  if (status === 404 || patterns.model.test(detail)) return 'model';
  if (failure.hasSpoken) return 'cut';
  return status === null && detail === '' ? 'down' : 'refused';
}

/** Whether the service itself has said what is wrong, beyond a bare status. */
export const hasOwnReason = (failure: ServiceFailure): boolean =>
  failure.kind === 'failed' && !['refused', 'down', 'cut'].includes(causeOf({ ...failure, status: null }));

/** What the user reads when a service has failed; its own words follow where it has any. */
export function describeFailure(
  failure: ServiceFailure,
  { provider, model }: { provider: string; model: string },
): string {
  const text = inSystemLanguage(words[causeOf(failure)])
    .replace('{provider}', provider)
    .replace('{model}', model)
    .replace('{origin}', failure.kind === 'moved' ? failure.origin : '');
  const reasons = failure.kind === 'failed' ? [failure.status, failure.detail.trim()].filter(Boolean) : [];
  return reasons.length > 0 ? `${text} (${reasons.join(': ')})` : text;
}
