import type { AppUpdateClientInfo } from '../../../shared/api/app_update_records';
import { messageOf } from '../../../shared/api/failure';
import { HttpFailure } from '../../call/http/http_get';

export function buildUserAgent({ version, platform, arch }: AppUpdateClientInfo): string {
  return `tessarin-Desktop/${version} (${platform}; ${arch})`;
}

export const isHttpUrl = (text: string): boolean =>
  URL.canParse(text) && ['http:', 'https:'].includes(new URL(text).protocol);

export const isSha256Hex = (text: string): boolean => /^[0-9a-f]{64}$/i.test(text);

const failureTexts: Record<HttpFailure['reason'], (subject: string) => string> = {
  address: (url) => `非法 URL：${url}`,
  protocol: (scheme) => `不允许的协议 ${scheme}`,
  redirects: () => '重定向次数过多',
  silence: (limit) => `请求超时（${limit}ms）`,
  size: (limit) => `响应超过 ${limit} 字节上限`,
};

/** Why a request for a whole package failed, as the settings show it. */
export const describeRequestFailure = (error: unknown): string =>
  error instanceof HttpFailure ? failureTexts[error.reason](error.subject) : messageOf(error);
