import type { CDPSession } from 'puppeteer-core';
import type { DownloadNotice } from '../../../shared/api/browser_view';

/**
 * The browser tells that it goes on right before a file can't be put into its place. While it asks the user for one it
 * tells nothing, and nobody cancels that so soon.
 */
const PLACING_LIMIT_MS = 250;

interface RunningDownload {
  frameId: string;
  name: string;
  /** When the browser last told of it, once all of it has come. */
  toldAtMs?: number;
}

/** Tells what becomes of the files that pages save. The browser itself puts them into the user's folder. */
export async function followDownloads(
  root: CDPSession,
  tell: (frameId: string, notice: DownloadNotice) => void,
): Promise<void> {
  const running = new Map<string, RunningDownload>();
  root.on('Browser.downloadWillBegin', ({ guid, frameId, suggestedFilename }) => {
    running.set(guid, { frameId, name: suggestedFilename });
  });
  root.on('Browser.downloadProgress', ({ guid, state, receivedBytes, totalBytes, filePath }) => {
    const download = running.get(guid);
    if (!download) return;
    const { frameId, name, toldAtMs = Number.POSITIVE_INFINITY } = download;
    if (state === 'inProgress') {
      if (receivedBytes > 0 && receivedBytes === totalBytes) download.toldAtMs = performance.now();
      return;
    }
    running.delete(guid);
    if (state === 'completed') tell(frameId, { kind: 'saved', path: filePath ?? name });
    // Whoever has closed the browser's dialog knows it.
    else if (performance.now() - toldAtMs < PLACING_LIMIT_MS) tell(frameId, { kind: 'unsaved', name });
  });
  await root.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true });
}
