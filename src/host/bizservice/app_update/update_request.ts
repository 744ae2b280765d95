import type { AppUpdateClientInfo } from '../../../shared/api/app_update_records';
import { messageOf } from '../../../shared/api/failure';
import { HttpFailure } from '../../call/http/http_get';
import { updateTexts } from '../../common/texts/update_texts';

export function buildUserAgent({ version, platform, arch }: AppUpdateClientInfo): string {
  return `tessarin-Desktop/${version} (${platform}; ${arch})`;
}

export const isHttpUrl = (text: string): boolean =>
  URL.canParse(text) && ['http:', 'https:'].includes(new URL(text).protocol);

export const isSha256Hex = (text: string): boolean => /^[0-9a-f]{64}$/i.test(text);

/** Why a request for a whole package failed, as the settings show it. */
export const describeRequestFailure = (error: unknown): string =>
  error instanceof HttpFailure ? updateTexts().request[error.reason](error.subject) : messageOf(error);
