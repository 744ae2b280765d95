import { useStore } from '@nanostores/react';
import type { AppUpdateCheckResult, AppUpdateDownloadResult } from '../../../shared/api/app_update_records';
import { mergeClasses } from '../../design/merge_classes';
import { appLocale } from '../../texts/active_locale';
import { useMessages } from '../../texts/message_formatter';
import { downloadResultText, pickUpdateNotes, updateCheckResultText } from './update_result_texts';

const box =
  'flex select-text flex-col gap-item-gap-xs break-words rounded-lg bg-muted/subtle p-card-compact text-sm';

export function CheckResultBox({ result }: { result: AppUpdateCheckResult }) {
  const t = useMessages();
  const statusText = updateCheckResultText(result, t);
  const notes = pickUpdateNotes(result, useStore(appLocale));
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
          {t('settings.space.updatePublishedAt')}: {publishedAt}
        </p>
      )}
    </div>
  );
}

export function DownloadResultBox({ result }: { result: AppUpdateDownloadResult }) {
  const t = useMessages();
  const text = downloadResultText(result, t);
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
