import type { CDPSession } from 'puppeteer-core';
import type { DownloadNotice } from '../../../shared/api/browser_view';

/** Tells what becomes of the files that pages save. The browser itself puts them into the user's folder. */
export async function followDownloads(
  root: CDPSession,
  tell: (frameId: string, notice: DownloadNotice) => void,
): Promise<void> {
  const running = new Map<string, { frameId: string; name: string }>();
  root.on('Browser.downloadWillBegin', ({ guid, frameId, suggestedFilename }) => {
    running.set(guid, { frameId, name: suggestedFilename });
  });
  root.on('Browser.downloadProgress', ({ guid, state, filePath }) => {
    const download = running.get(guid);
    if (!download || state === 'inProgress') return;
    running.delete(guid);
    const { frameId, name } = download;
    if (state === 'completed') tell(frameId, { kind: 'saved', path: filePath ?? name });
    else tell(frameId, { kind: 'unsaved', name });
  });
  await root.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true });
}
