import { inSystemLanguage, type Wording } from '../common/language';
import { causesIn, type KnownCause } from './known_refusals';
import type { ServiceFailure, ServiceRefusal } from './model_request';

export type FailureCause =
  'key' | 'credit' | 'tooLong' | 'model' | 'busy' | 'unready' | 'down' | 'unsafe' | 'refused' | FailureKind;

/** Causes that are known without any words of the service. */
type FailureKind = Exclude<ServiceFailure['kind'], 'failed'>;

const texts: Readonly<Record<FailureCause, Wording>> = {
  key: {
    zh: '{provider} 不接受所填的密钥，请在供应商设置里检查。',
    en: '{provider} does not accept the key. Check it in the settings of the provider.',
  },
  credit: {
    zh: '{provider} 的账户余额或额度不足。',
    en: 'The account at {provider} has run out of credit or quota.',
  },
  tooLong: {
    zh: '消息本身超出了模型 {model} 的长度上限。请缩短消息，或者换一个更大的模型。',
    en: 'The message itself is too long for the model {model}. Shorten it, or choose a model with more room.',
  },
  model: { zh: '{provider} 没有模型 {model}。', en: '{provider} has no model {model}.' },
  busy: {
    zh: '{provider} 的请求过多，请{when}再试。',
    en: '{provider} has too many requests at the moment. Try again {when}.',
  },
  unready: {
    zh: '{provider} 暂时还没有准备好，请稍后再试。',
    en: '{provider} is not ready yet. Try again in a moment.',
  },
  down: {
    zh: '{provider} 没有响应，请确认服务已启动、地址无误。',
    en: '{provider} does not answer. Make sure that the service runs and that its address is right.',
  },
  unsafe: {
    zh: '无法与 {provider} 建立安全连接。可能需要先登录当前网络，或者这台电脑的时间不正确。',
    en: 'There is no safe connection to {provider}. Perhaps this network wants a log-in first, or this computer’s clock is wrong.',
  },
  refused: { zh: '{provider} 无法处理这个请求。', en: '{provider} could not answer this.' },
  unclear: { zh: '无法识别 {provider} 的回答。', en: 'The answer of {provider} could not be understood.' },
  cut: { zh: '{provider} 的回答中途断开了。', en: 'The answer of {provider} broke off.' },
  endless: {
    zh: '{provider} 的回答没有尽头，已被中止。',
    en: 'The answer of {provider} had no end, so it was cut off.',
  },
  proxy: {
    zh: '无法通过代理 {address} 建立连接。请确认代理已启动，并检查供应商设置里的代理地址。',
    en: 'The proxy {address} gives no connection. Make sure that it runs, and that its address in the settings of the provider is right.',
  },
  certificate: {
    zh: '这台电脑不信任 {provider} 的证书，公司网络里常会如此。请把环境变量 NODE_EXTRA_CA_CERTS 设为公司证书文件的路径，然后在菜单里退出应用，再重新启动。',
    en: 'This computer doesn’t trust the certificate of {provider}, as often in a firm’s network. Set the environment variable NODE_EXTRA_CA_CERTS to the path of the firm’s certificate, then quit the application in its menu and start it again.',
  },
  moved: {
    zh: '{provider} 要把请求转到另一个地址 {address}。密钥和对话没有发往那里；如果这个地址是对的，请在供应商设置里填写它。',
    en: '{provider} passes requests on to another address, {address}. Neither the key nor the conversation went there. If that address is right, enter it in the settings of the provider.',
  },
  limit: {
    zh: '模型 {model} 达到了输出长度上限，没有说完。',
    en: 'The model {model} reached its output limit before it was done.',
  },
  withheld: {
    zh: '{provider} 拒绝给出这个回答，或只给出了一部分。',
    en: '{provider} withheld this answer, or a part of it.',
  },
  garbled: {
    zh: '模型 {model} 调用工具的方式无法识别。',
    en: 'The model {model} used a tool in a way that could not be understood.',
  },
  silent: {
    zh: '模型 {model} 没有给出回答。',
    en: 'The model {model} gave no answer.',
  },
};

const ABOUT_OUTPUT =
  /\bmax_?(\w+_)?tokens\W{1,5}(\d+ ?>|is too|must|should|cannot|exceeds)|(output|completion) tokens.{0,40}(exceed|maximum|at most)|(exceed|maximum|at most).{0,40}(output|completion) tokens|range of max_\w*tokens/i;
const FEWEST_OUTPUT_TOKENS = 256;
/** Every service lets its models write so much. */
const USUAL_OUTPUT_TOKENS = 4096;

const readNumber = (text: string): number => Number(text.replaceAll(',', ''));

/** How much a model has room for, as far as the refusal of a longer conversation says it. */
export function contextLimitIn(detail: string): number | null {
  const [, told] =
    /> ?(\d[\d,]{2,})/.exec(detail) ??
    /(?:context (?:length|window|size|limit)|maximum model length|maximum(?: number of)?(?: tokens)?(?: allowed)?|n_ctx)\D{0,12}(\d[\d,]{2,})/i.exec(
      detail,
    ) ??
    [];
  return told ? readNumber(told) : null;
}

const INPUT_TOKENS =
  /(\d[\d,]*) (?:\+ \d|input tokens|(?:in|of) (?:the |your )?(?:messages|prompt|text input))/i;

/**
 * The room for an answer beside a conversation that its service has counted, where both together were too much; null
 * where the service hasn't, and 0 where that would hardly be an answer.
 */
function roomBesideInput(detail: string): number | null {
  const limit = contextLimitIn(detail);
  const [, input] = INPUT_TOKENS.exec(detail) ?? [];
  if (limit === null || input === undefined) return null;
  const room = limit - readNumber(input);
  return room < Math.min(limit / 10, USUAL_OUTPUT_TOKENS) ? 0 : room;
}

const isAboutOutput = (detail: string): boolean => {
  const room = roomBesideInput(detail);
  return room === null ? ABOUT_OUTPUT.test(detail) : room > 0;
};

/** How much a service lets a model write, when it was asked for more; null when it has refused for something else. */
export function outputLimitIn(failure: ServiceFailure, asked: number | null): number | null {
  if (failure.kind !== 'failed' || !isAboutOutput(failure.detail)) return null;
  const numbers = (failure.detail.match(/\b\d[\d,]*\b/g) ?? [])
    .map(readNumber)
    .filter((number) => number >= FEWEST_OUTPUT_TOKENS);
  const told =
    roomBesideInput(failure.detail) ?? (numbers.length > 0 ? Math.min(...numbers) : USUAL_OUTPUT_TOKENS);
  const limit = asked === null || told < asked ? told : Math.floor(asked / 2);
  return limit >= FEWEST_OUTPUT_TOKENS ? limit : null;
}

/** How much services say that they read in a minute. */
const MINUTE_LIMIT =
  /(\d[\d,]*) (?:input )?tokens per.min|(?:tokens per.min|\bTPM\b)[^.]*?\blimit:? (\d[\d,]*)/i;
/** A request with so much of that would have to wait for almost every other one. */
const MINUTE_SHARE = 0.8;
/** Services count up to that much more than this side does. */
const MOST_COUNTED = 1.5;

export function minuteLimitIn(detail: string): number | null {
  const [, before, after] = MINUTE_LIMIT.exec(detail) ?? [];
  const told = before ?? after;
  return told ? readNumber(told) : null;
}

const REQUESTED = /\brequested:? (\d[\d,]*)/i;

/** Whether a service has read enough for now, and doesn't say how much of it this request would have been. */
export const isFullForNow = (failure: ServiceFailure): boolean =>
  failure.kind === 'failed' &&
  failure.status === 429 &&
  /token|\bTPM\b/i.test(failure.detail) &&
  !REQUESTED.test(failure.detail);

/** Whether a request would have been too long for a service's minute by itself. */
function fillsMinute({ detail, tokens = 0, isUsualSize = false }: ServiceRefusal): boolean {
  const limit = minuteLimitIn(detail);
  const [, requested] = REQUESTED.exec(detail) ?? [];
  const counted = requested ? readNumber(requested) : isUsualSize ? 0 : tokens * MOST_COUNTED;
  return limit !== null && counted > limit * MINUTE_SHARE;
}

/** The meanings of each status, the likeliest first. The service's words only choose among these; with others they are free. */
const statuses: Readonly<Record<number, readonly [FailureCause, ...KnownCause[]]>> = {
  401: ['key', 'credit', 'model'],
  402: ['credit'],
  404: ['model'],
  413: ['tooLong'],
  429: ['busy', 'credit'],
  // A local server that still loads its model answers so.
  503: ['unready', 'busy', 'model'],
  529: ['busy'],
};

/** How Ollama refuses a call that its own model has written, and repeats. */
const QUOTED_CALL = /error parsing tool call/i;

/** The cause of a failure, as far as the service's status, its code and, at last, its words tell. */
export function causeOf(failure: ServiceFailure): FailureCause {
  if (failure.kind !== 'failed') return failure.kind;
  if (failure.isUnsafe) return 'unsafe';
  const { status, code = '', detail } = failure;
  // What follows are the words of the model.
  if (QUOTED_CALL.test(detail)) return 'refused';
  if (fillsMinute(failure)) return 'tooLong';
  const [usual, ...others] = statuses[status ?? 0] ?? [];
  const find = (text: string) => {
    const [cause, another] = [...causesIn(text)].filter(
      (known) => !usual || [usual, ...others].includes(known),
    );
    return another ? undefined : cause;
  };
  const cause = find(code) ?? find(detail) ?? usual;
  // The conversation isn't to blame where the model was only to write less.
  if (cause === 'filtered' || (cause === 'tooLong' && isAboutOutput(detail))) return 'refused';
  if (cause) return cause;
  if (failure.hasSpoken) return 'cut';
  return status === null && detail === '' ? 'down' : 'refused';
}

/** Whether a filter says in plain words that it won't have what was said. */
export const isFiltered = (failure: ServiceFailure): boolean =>
  failure.kind === 'failed' && causesIn(failure.detail).has('filtered');

/**
 * The attempts after a failure, in their order, with the causes that leave them a chance. The daemon's README tells the
 * whole way, with those that don't depend on the cause.
 */
const attempts = {
  /** The same request goes out once more, as whatever has failed may have passed by then. */
  again: ['busy', 'unready', 'down', 'cut', 'proxy'],
  /** Documents go as their text, then less of the conversation does. */
  length: ['tooLong'],
  /** The request has another form, or goes to another place. */
  form: ['key', 'model', 'tooLong', 'refused'],
  /** The provider's next account asks. */
  account: ['key', 'credit', 'busy'],
  /** The model is asked without what its service has failed at before. */
  words: ['key', 'model', 'refused', 'unclear', 'cut', 'endless', 'withheld', 'silent'],
} satisfies Record<string, readonly FailureCause[]>;

/** Whether a service tells of an error of its own, or of somebody's behind it. */
function isOwnError(failure: ServiceRefusal): boolean {
  const { status, detail } = failure;
  if (status === null) return causeOf(failure) === 'refused' && !isFiltered(failure);
  return (
    status >= 500 || [408, 409, 429].includes(status) || /provider returned error|took too long/i.test(detail)
  );
}

export function mayHelp(attempt: keyof typeof attempts, failure: ServiceFailure): boolean {
  const causes: readonly FailureCause[] = attempts[attempt];
  if (causes.includes(causeOf(failure))) return true;
  if (failure.kind !== 'failed') return false;
  // The model may write it better at once.
  if (attempt === 'again') return isOwnError(failure) && !QUOTED_CALL.test(failure.detail);
  // Nobody knows whether a service that has hung up was down, or what one has forbidden.
  if (attempt === 'words') return failure.hasHungUp === true;
  return attempt === 'account' && failure.status === 403 && !isFiltered(failure);
}

/** Some services read the calls that their models make, and refuse their own answer when they can't. */
export const isUnreadableCall = (failure: ServiceFailure): boolean =>
  failure.kind === 'failed' &&
  (QUOTED_CALL.test(failure.detail) ||
    /failed to (call a function|parse tool call)|tool call validation failed/i.test(failure.detail));

/** Whether the service itself has said what is wrong, beyond a bare status. */
export const hasOwnReason = (failure: ServiceFailure): boolean =>
  failure.kind === 'failed' && !['refused', 'down', 'cut'].includes(causeOf({ ...failure, status: null }));

interface ModelNames {
  provider: string;
  model: string;
}

function describeWait(seconds: number | undefined): string {
  if (!seconds) return inSystemLanguage({ zh: '稍后', en: 'later' });
  const format = new Intl.RelativeTimeFormat(inSystemLanguage({ zh: 'zh-CN', en: 'en-US' }));
  return seconds > 120
    ? format.format(Math.ceil(seconds / 60), 'minute')
    : format.format(Math.ceil(seconds), 'second');
}

/** The failure in words for the user; the service's own follow where it has any. */
export function describeFailure({ accounts, ...failure }: ServiceFailure, names: ModelNames): string {
  if (accounts) {
    return accounts.map(({ name, failure: own }) => `${name}: ${describeFailure(own, names)}`).join('\n');
  }
  const text = inSystemLanguage(texts[causeOf(failure)])
    .replace('{provider}', names.provider)
    .replace('{model}', names.model)
    .replace('{address}', 'address' in failure ? failure.address : '')
    .replace('{when}', describeWait(failure.waitSeconds));
  const reasons = failure.kind === 'failed' ? [failure.status, failure.detail.trim()].filter(Boolean) : [];
  return reasons.length > 0 ? `${text} (${reasons.join(': ')})` : text;
}
