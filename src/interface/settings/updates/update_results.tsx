/*
 * Draws the boxes that report how an update check, a download or an installation went. The wording
 * comes from the text functions and the update texts, and the components add the layout, the
 * colour of failure and the data attributes that carry the raw codes. They keep no state of their
 * own and redraw from the result they are given.
 */
import { useStore } from '@nanostores/react';
import type { AppUpdateCheckResult, AppUpdateDownloadResult } from '../../../shared/api/app_update_records';
import { mergeClasses } from '../../design/merge_classes';
import { appLocale } from '../../texts/active_locale';
import { useMessages } from '../../texts/message_formatter';
import {
  downloadResultText,
  pickUpdateNotes,
  publicationDay,
  updateCheckResultText,
} from './update_result_texts';
import { useUpdateTexts } from './update_texts';

/**
 * Shared by all three boxes. The text can be selected, so an error or a path can be copied.
 */
const box =
  'flex select-text flex-col gap-item-gap-xs break-words rounded-lg bg-muted/subtle p-card-compact text-sm';

export function CheckResultBox({ result }: { result: AppUpdateCheckResult }) {
  const t = useMessages();
  // Worked out first because the error detail is compared with it. With the message 'timeout' and
  // no known code, the status line is already 'timeout' and the detail is left out; with
  // 'invalid-json' the line is translated and the raw message follows below it.
  const statusText = updateCheckResultText(result, t);
  const locale = useStore(appLocale);
  const notes = pickUpdateNotes(result, locale);
  const { status, errorCode, errorMessage, manifestUrl, publishedAt } = result;
  const hasFailed = status === 'error';
  return (
    <div
      role="status"
      data-testid="about-update-result"
      data-update-status={status}
      data-update-error={errorCode ?? ''}
      data-manifest-url={manifestUrl ?? ''}
      className={box}
    >
      <p className={mergeClasses('font-medium', hasFailed && 'text-destructive-text')}>{statusText}</p>
      {hasFailed && errorCode !== 'unconfigured' && errorMessage && errorMessage !== statusText && (
        <p data-testid="about-update-error-detail" className="text-muted-foreground text-xs">
          {errorMessage}
        </p>
      )}
      {notes && (
        <p data-testid="about-update-notes" className="whitespace-pre-line text-muted-foreground text-xs">
          {t('settings.space.updateNotes')}: {notes}
        </p>
      )}
      {publishedAt && (
        <p className="text-muted-foreground text-xs">
          {t('settings.space.updatePublishedAt')}: {publicationDay(publishedAt, locale)}
        </p>
      )}
    </div>
  );
}

interface DownloadResultBoxProps {
  result: AppUpdateDownloadResult;
  /** Only the changed parts were fetched. */
  isDelta: boolean;
}

export function DownloadResultBox({ result, isDelta }: DownloadResultBoxProps) {
  const t = useMessages();
  const texts = useUpdateTexts();
  const isDamaged = result.errorCode === 'checksum-mismatch';
  // Stays false for a delta that failed for a reason other than its checksum; the general download
  // text then applies.
  const deltaText = result.status === 'ok' ? texts.deltaReady : isDamaged && texts.deltaDamaged;
  // The delta wording leaves out the path, which remains in the data attribute. With no text at
  // all the element stays but loses its box styling, so no empty box shows.
  const text = (isDelta && deltaText) || downloadResultText(result, t);
  return (
    <div
      role="status"
      data-testid="about-update-download-result"
      data-download-status={result.status}
      data-download-error={result.errorCode ?? ''}
      data-download-path={result.filePath ?? ''}
      className={text ? mergeClasses(box, result.status === 'error' && 'text-destructive-text') : undefined}
    >
      {text}
    </div>
  );
}

/**
 * An alert rather than a status, so that a screen reader announces it at once.
 */
export function InstallFailureBox({ reason }: { reason: string }) {
  const texts = useUpdateTexts();
  return (
    <div
      role="alert"
      data-testid="about-update-install-failure"
      className={mergeClasses(box, 'text-destructive-text')}
    >
      {texts.notInstalled(reason)}
    </div>
  );
}
