import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { copyFile, mkdir, rm } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Protocol } from 'puppeteer-core';
import { move } from '../../move';
import type { ViewDownload, ViewDownloadEnd } from '../../view_port';

interface ViewDownloadsOptions {
  root: CDPSession;
  /** Holds files until they are complete. */
  folder: string;
  /** Tells whoever may want the download. Answers whether the page may save it where nobody says. */
  announce(frameId: string, download: DriverDownload): Promise<boolean>;
  /** The user's folder for downloads. */
  getTargetFolder(): string;
  /** A file that nobody but the user waits for is long in coming. */
  onSlow(name: string, frameId: string): void;
  /** A file has come from this frame that nobody but the user waits for. */
  onSaved(path: string, frameId: string, name: string): void;
  /** Such a file has not come whole. */
  onBroken(name: string, frameId: string): void;
}

interface ExpectedDownload {
  mediaType: string | undefined;
  announce(download: ViewDownload): void;
}

/** Whoever sees nothing for longer presses again. */
const SLOW_MS = 1_000;

type Answer = Pick<Protocol.Fetch.RequestPausedEvent, 'responseHeaders'>;

export const findHeader = ({ responseHeaders = [] }: Answer, wanted: string): string | undefined =>
  responseHeaders.find(({ name }) => name.toLowerCase() === wanted)?.value;

export const readMediaType = (answer: Answer): string | undefined =>
  findHeader(answer, 'content-type')?.split(';', 1)[0]?.trim();

/** The first of "a.txt", "a (1).txt", "a (2).txt" and so on that doesn't exist. */
function findFreePath(folder: string, name: string): string {
  const { name: stem, ext } = parse(name);
  let path = join(folder, name);
  for (let number = 1; existsSync(path); number += 1) path = join(folder, `${stem} (${number})${ext}`);
  return path;
}

/** Nobody ever finds half a file under the name of a whole one. */
async function moveFile(from: string, to: string): Promise<void> {
  const copy = `${to}.${randomUUID()}.tmp`;
  try {
    await move(from, to);
  } catch {
    // The folders may lie on different disks.
    await copyFile(from, copy);
    await move(copy, to);
  } finally {
    await rm(copy, { force: true });
  }
}

export class DriverDownload implements ViewDownload {
  path: string | undefined;
  /** Also a file that is already there goes. */
  isRefused = false;
  isAllowed: Promise<boolean> = Promise.resolve(true);
  /** Its user knows that it comes, and nobody else has asked for it. */
  isAwaited = false;
  finish: (end: ViewDownloadEnd | Promise<ViewDownloadEnd>) => void = () => {};
  readonly ended = new Promise<ViewDownloadEnd>((resolve) => {
    this.finish = resolve;
  });

  constructor(
    readonly frameId: string,
    readonly url: string,
    readonly suggestedName: string,
    public mediaType: string | undefined,
    private readonly stop: () => void,
  ) {
    // Not everyone who starts a download waits for its end.
    this.ended.catch(() => undefined);
  }

  saveTo(path: string): void {
    this.path = path;
  }

  cancel(): void {
    this.isRefused = true;
    this.stop();
  }
}

/** The files that the pages of one browser send. */
export class ViewDownloads {
  private readonly running = new Map<string, DriverDownload>();
  private readonly expected = new Map<string, ExpectedDownload>();

  constructor(private readonly options: ViewDownloadsOptions) {}

  get isBusy(): boolean {
    return this.running.size > 0;
  }

  /** The names of the files that the user waits for. */
  listAwaited(): string[] {
    return [...this.running.values()]
      .filter(({ isAwaited }) => isAwaited)
      .map(({ suggestedName }) => suggestedName);
  }

  async watch(): Promise<void> {
    const { root, folder } = this.options;
    root.on('Browser.downloadWillBegin', (event) => this.begin(event));
    root.on('Browser.downloadProgress', (event) => this.follow(event));
    await root.send('Browser.setDownloadBehavior', {
      behavior: 'allowAndName',
      downloadPath: folder,
      eventsEnabled: true,
    });
  }

  /** The next file from this frame is what somebody has asked for. */
  expect(frameId: string, download: ExpectedDownload): void {
    this.expected.set(frameId, download);
  }

  /** There will be none. */
  forget(frameId: string): void {
    this.expected.delete(frameId);
  }

  private begin({ guid, frameId, url, suggestedFilename }: Protocol.Browser.DownloadWillBeginEvent): void {
    const stop = () => {
      this.options.root.send('Browser.cancelDownload', { guid }).catch(() => undefined);
    };
    const expected = this.expected.get(frameId);
    this.expected.delete(frameId);
    const download = new DriverDownload(frameId, url, suggestedFilename, expected?.mediaType, stop);
    this.running.set(guid, download);
    if (expected) {
      expected.announce(download);
      return;
    }
    download.isAllowed = this.options.announce(frameId, download);
    const slow = wait(SLOW_MS, undefined, { ref: false });
    download.isAllowed.then(async (isAllowed) => {
      if (!isAllowed) {
        download.cancel();
        return;
      }
      download.isAwaited = download.path === undefined;
      await slow;
      if (download.isAwaited && this.running.has(guid)) this.options.onSlow(suggestedFilename, frameId);
    });
  }

  private follow({ guid, state, receivedBytes }: Protocol.Browser.DownloadProgressEvent): void {
    const download = this.running.get(guid);
    if (!download || state === 'inProgress') return;
    this.running.delete(guid);
    const file = join(this.options.folder, guid);
    if (state === 'canceled') {
      rm(file, { force: true }).catch(() => undefined);
      download.finish({ state: 'cancelled', receivedBytes });
      const { path, suggestedName, frameId, isAllowed } = download;
      if (path === undefined)
        void isAllowed.then((wasAllowed) => wasAllowed && this.options.onBroken(suggestedName, frameId));
      return;
    }
    download.finish(
      this.store(file, download).then((isStored) => ({
        state: isStored ? 'completed' : 'cancelled',
        receivedBytes,
      })),
    );
  }

  /** Answers false for a file that the page may not save. */
  private async store(file: string, download: DriverDownload): Promise<boolean> {
    const isAllowed = await download.isAllowed;
    const { path, suggestedName, frameId } = download;
    try {
      if (!isAllowed || download.isRefused) return false;
      if (path !== undefined) {
        await moveFile(file, path);
        return true;
      }
      const folder = this.options.getTargetFolder();
      await mkdir(folder, { recursive: true });
      const target = findFreePath(folder, suggestedName || 'download');
      await moveFile(file, target);
      this.options.onSaved(target, frameId, suggestedName);
      return true;
    } catch (error) {
      if (path === undefined) this.options.onBroken(suggestedName, frameId);
      throw error;
    } finally {
      await rm(file, { force: true });
    }
  }
}
