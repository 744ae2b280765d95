/*
 * Turns the outcome of an update check or a download, the publication date and the release notes
 * into text a user can read. The functions keep no state: the caller passes the record with either
 * the translator or the locale, and gets back a string or, where there is nothing to say, an empty
 * value.
 */
import type { AppUpdateCheckResult, AppUpdateDownloadResult } from '../../../shared/api/app_update_records';
import type { AppLocale } from '../../../shared/api/locale';
import type { FormatMessage } from '../../texts/message_formatter';

export function updateCheckResultText(result: AppUpdateCheckResult, t: FormatMessage): string {
  const { status, remoteVersion, errorCode, errorMessage } = result;
  if (status === 'up-to-date') return t('settings.space.updateUpToDate');
  if (status === 'available' && remoteVersion) {
    return t('settings.space.updateAvailable', { version: remoteVersion });
  }
  // An 'available' result without a version lands here too. Codes without a case of their own show
  // the raw message if there is one.
  switch (errorCode) {
    case 'unconfigured':
      return t('settings.space.updateUnconfigured');
    case 'no-platform':
      return t('settings.space.updateNoPackage');
    case 'invalid-json':
      return t('settings.space.updateInvalidJson');
    case 'invalid-manifest':
      return t('settings.space.updateInvalidManifest');
    default:
      return errorMessage || t('settings.space.updateCheckFailed');
  }
}

/** The result of a download, in words. */
export function downloadResultText(result: AppUpdateDownloadResult, t: FormatMessage): string | null {
  const { status, filePath, errorCode, errorMessage } = result;
  // Without a path the empty value itself is returned, and the box then shows no text.
  if (status === 'ok') return filePath && t('settings.space.updateDownloadReady', { path: filePath });
  if (errorCode === 'checksum-mismatch') return t('settings.space.updateChecksumFailed');
  return errorMessage || t('settings.space.updateCheckFailed');
}

/** The day on which the server says that the version came out; its own words when they name none. */
export function publicationDay(publishedAt: string, locale: AppLocale): string {
  const time = Date.parse(publishedAt);
  if (Number.isNaN(time)) return publishedAt;
  // Fixed to UTC so that everybody reads the same day: 23:30 UTC on a Monday stays Monday in
  // Shanghai, where Tuesday has begun.
  return new Intl.DateTimeFormat(locale, { dateStyle: 'medium', timeZone: 'UTC' }).format(time);
}

/** In the user's language, else in the other one. */
export function pickUpdateNotes({ notes }: AppUpdateCheckResult, locale: AppLocale): string | undefined {
  const [own, other] = locale === 'zh-CN' ? [notes?.['zh-CN'], notes?.en] : [notes?.en, notes?.['zh-CN']];
  // An empty string counts as missing here, so blank notes in one language give way to the
  // other's.
  return own || other;
}
