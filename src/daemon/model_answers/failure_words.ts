/*
 * Turns a failed or broken-off model reply into text for the user. findCause sorts the failure
 * into one cause by its HTTP status and the wording of its detail, and describeFailure fills the
 * sentence for that cause in the asked language, then adds the service's own detail if there is
 * one.
 */
import type { Language } from '../language';
import type { ModelReply } from '../model_client/model_request';

type Failure = Exclude<ModelReply, { kind: 'answered' }>;

type Cause = 'key' | 'credit' | 'tooLong' | 'model' | 'busy' | 'down' | 'refused' | 'cut';

/**
 * Each placeholder may stand only once in a sentence, since replace with a string changes just the
 * first.
 */
const words: Record<Language, Record<Cause, string>> = {
  zh: {
    key: '{provider} 不接受所填的密钥，请在供应商设置里检查。',
    credit: '{provider} 的账户余额或额度不足。',
    tooLong: '对话超出了模型 {model} 的长度上限。请压缩或清空上下文，或者换一个更大的模型。',
    model: '{provider} 没有模型 {model}。',
    busy: '{provider} 的请求过多，请稍后再试。',
    down: '{provider} 没有响应，请确认服务已启动、地址无误。',
    refused: '{provider} 拒绝了请求。',
    cut: '{provider} 的回答中途断开了。',
  },
  en: {
    key: '{provider} does not accept the key. Check it in the settings of the provider.',
    credit: 'The account at {provider} has run out of credit or quota.',
    tooLong:
      'The conversation is too long for the model {model}. Compact or clear its context, or choose a model with more room.',
    model: '{provider} has no model {model}.',
    busy: '{provider} has too many requests at the moment. Try again later.',
    down: '{provider} does not answer. Make sure that the service runs and that its address is right.',
    refused: '{provider} refused the request.',
    cut: 'The answer of {provider} broke off.',
  },
};

const says = {
  key: /(api|access|auth)[ _-]?(key|token).*(invalid|incorrect|not valid|missing)|(invalid|incorrect).*(api|access|auth)[ _-]?(key|token)|unauthori[sz]ed/i,
  credit: /insufficient|credit|balance|billing|quota|payment|欠费|余额/i,
  tooLong:
    /context.{0,9}(length|window|size|limit)|(prompt|input|request).{0,20}too (long|large)|(maximum|too many|exceeds?).{0,40}tokens/i,
  model: /model.*(not found|not exist|unknown|not supported|invalid)|(no such|unknown|invalid) model/i,
};

/**
 * The order decides where several tests match: a 429 whose detail mentions a quota counts as
 * 'credit', and only one that matches none of the earlier patterns as 'busy'.
 */
function findCause(failure: Failure): Cause {
  if (failure.kind === 'cut') return 'cut';
  const { status, detail } = failure;
  // Without a status the detail is not searched for words of payment, while the later patterns are
  // tried even then.
  if (status === 402 || (status !== null && says.credit.test(detail))) return 'credit';
  if (status === 401 || status === 403 || says.key.test(detail)) return 'key';
  if (status === 413 || says.tooLong.test(detail)) return 'tooLong';
  if (status === 429) return 'busy';
  if (status === 404 || says.model.test(detail)) return 'model';
  return status === null || status >= 500 ? 'down' : 'refused';
}

/** What the user reads when a model could not answer; the service's own words follow where it has any. */
export function describeFailure(
  failure: Failure,
  { provider, model }: { provider: string; model: string },
  language: Language,
): string {
  const text = words[language][findCause(failure)].replace('{provider}', provider).replace('{model}', model);
  // A detail without a status is left out, as is a blank one; a 402 with "No funds" ends in "402 ·
  // No funds".
  const detail = failure.kind === 'failed' && failure.status !== null ? failure.detail.trim() : '';
  return detail ? `${text}\n\n${failure.kind === 'failed' && failure.status} · ${detail}` : text;
}
