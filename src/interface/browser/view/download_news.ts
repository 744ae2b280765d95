import type { DownloadNotice } from '../../../shared/api/browser_view';
import { notify } from '../../design/notify';
import { getViewTexts } from './view_texts';

export function tellDownload(notice: DownloadNotice): void {
  if (notice.kind === 'saving') notify.info(getViewTexts().saving, notice.name);
  else if (notice.kind === 'saved') notify.success(getViewTexts().saved, notice.path);
  else notify.error(getViewTexts().unsaved, notice.name);
}
