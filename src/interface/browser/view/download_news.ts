/*
 * Turns each download notice into a toast: a beginning leaves its toast's id in a map that all
 * calls share, and an ending of the same name takes that toast away before it shows its own.
 */
import type { DownloadNotice } from '../../../shared/api/browser_view';
import { notify } from '../../design/notify';
import { getViewTexts } from './view_texts';

/** What says that a file is still to come, by the file's name. */
const beginnings = new Map<string, string | number>();

export function tellDownload(notice: DownloadNotice): void {
  const { name = '' } = notice;
  if (notice.kind === 'saving') {
    beginnings.set(name, notify.info(getViewTexts().saving, name));
    return;
  }
  const beginning = beginnings.get(name);
  if (beginning !== undefined) notify.dismiss(beginning);
  beginnings.delete(name);
  if (notice.kind === 'saved') notify.success(getViewTexts().saved, notice.path);
  else notify.error(getViewTexts().unsaved, notice.name);
}
