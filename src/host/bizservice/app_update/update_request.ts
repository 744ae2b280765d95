import type { AppUpdateClientInfo } from '../../../shared/api/app_update_records';
import { failureDetails, isConnectionCode, messageOf } from '../../../shared/api/failure';
import { HttpFailure } from '../../call/http/http_get';
import { updateTexts } from '../../common/texts/update_texts';

export function buildUserAgent({ version, platform, arch }: AppUpdateClientInfo): string {
  return `tessarin-Desktop/${version} (${platform}; ${arch})`;
}

export const isHttpUrl = (text: string): boolean =>
  URL.canParse(text) && ['http:', 'https:'].includes(new URL(text).protocol);

export const isSha256Hex = (text: string): boolean => /^[0-9a-f]{64}$/i.test(text);

/** Why a request to the update server failed, as the settings show it. */
export function describeRequestFailure(error: unknown): string {
  const texts = updateTexts();
  if (error instanceof HttpFailure) return texts.request[error.reason](error.subject);
  const { code } = failureDetails(error);
  if (code === 'ECONNRESET') return texts.connectionLost;
  return isConnectionCode(code) ? texts.noConnection : messageOf(error);
}
