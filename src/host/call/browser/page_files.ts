import { constants } from 'node:fs';
import { access, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { within } from '../../../platform/time_limit';
import type { ViewDownload } from '../../../platform/view_port';
import { messageOf } from '../../../shared/api/failure';
import { makeFolder } from '../../common/make_folder';
import { browserTexts } from '../../common/texts/browser_texts';
import type { PageElement, PageRoot } from './page/page_dom';
import { buildPageScript } from './page/page_script';
import type { PageTools } from './page/page_tools';
import type { PageActor } from './page_actor';
import type { TabViewAdapter } from './tab_view_adapter';

interface Trigger {
  triggerRef?: string;
  triggerSelector?: string;
  triggerText?: string;
}

export interface BrowserUploadInput extends Trigger {
  files: string[];
  /** The file input, or what belongs to it. */
  ref?: string;
  selector?: string;
  /** Waits for the page to ask for files, instead of giving them to a file input. */
  interceptFileChooser?: boolean;
  timeoutMs?: number;
}

export interface BrowserDownloadInput extends Trigger {
  url?: string;
  /** The whole path; else a folder and, unless the page's own will do, a name. */
  targetPath?: string;
  targetDir?: string;
  filename?: string;
  timeoutMs?: number;
}

export interface BrowserDownloadResult {
  finalPath: string;
  filename: string;
  mime?: string;
  fileSize: number;
  url: string;
  savedInWorkspace: true;
}

interface CapturedPng {
  png: Uint8Array;
  width: number;
  height: number;
}

const trim = (text = ''): string => text.trim();

function limitTime(value: number | undefined, standard: number, shortest: number, longest: number): number {
  return Math.min(longest, Math.max(shortest, Math.trunc(value ?? 0) || standard));
}

async function isReadableFile(path: string): Promise<boolean> {
  try {
    await access(path, constants.R_OK);
    return (await stat(path)).isFile();
  } catch {
    return false;
  }
}

/** The name alone, whatever folders a page or a caller has put before it. */
function toSafeName(name: string): string {
  const safe = name.split(/[\\/]/).at(-1)?.replaceAll('\0', '_').trim() ?? '';
  return /^\.*$/.test(safe) ? 'download.bin' : safe;
}

/** Moves files between a tab's page and the disk, and takes its picture. */
export class PageFiles {
  constructor(
    private readonly tab: TabViewAdapter,
    private readonly actor: Pick<PageActor, 'performClick'>,
  ) {}

  async performUpload(input: BrowserUploadInput): Promise<void> {
    // The browser ends a page that it gave a file from nowhere in particular.
    const files = input.files
      .map(trim)
      .filter(Boolean)
      .map((file) => resolve(file));
    if (files.length === 0) throw new Error('[INVALID_ARGUMENT] files must not be empty');
    // The page would get an empty file in its place.
    for (const file of files)
      if (!(await isReadableFile(file))) throw new Error(`[INVALID_ARGUMENT] not a readable file: ${file}`);
    const isAsked = input.interceptFileChooser || hasTrigger(input);
    if (isAsked) await this.answerChooser(files, input);
    else {
      const locators = { ref: trim(input.ref), selector: trim(input.selector) };
      if (!(await this.tab.page.setFiles(buildPageScript(findFileInput, locators), files)))
        throw new Error(`[ELEMENT_NOT_FOUND] ${browserTexts().noFileInput}`);
    }
    await this.tab.waitForIdle(2000);
  }

  async performDownload(input: BrowserDownloadInput): Promise<BrowserDownloadResult> {
    const url = trim(input.url);
    if (!url && !hasTrigger(input))
      throw new Error('[INVALID_ARGUMENT] download requires url or triggerRef/triggerSelector/triggerText');
    const timeoutMs = limitTime(input.timeoutMs, 60_000, 1000, 300_000);
    let taken: ViewDownload | undefined;
    let stop = () => {};
    const outcome = new Promise<BrowserDownloadResult>((resolve, reject) => {
      stop = this.tab.page.downloadStarted.subscribe((download) => {
        stop();
        taken = download;
        this.store(download, input).then(resolve, reject);
      });
    });
    const work = Promise.all([outcome, url ? this.fetchFile(url) : this.pullTrigger(input)]);
    try {
      const [result] = await within(work, timeoutMs, `browser download timed out after ${timeoutMs}ms`);
      return result;
    } catch (error) {
      taken?.cancel();
      throw error;
    } finally {
      stop();
    }
  }

  /** Always shows the agent's pointer, also where no agent has been yet. */
  async capturePng(): Promise<CapturedPng> {
    await this.tab.cursor.render();
    return { png: await this.tab.page.capturePng(), ...this.tab.getViewport() };
  }

  private async answerChooser(files: string[], input: BrowserUploadInput): Promise<void> {
    const timeoutMs = limitTime(input.timeoutMs, 15_000, 500, 60_000);
    let stop = () => {};
    const answered = new Promise<void>((resolve, reject) => {
      stop = this.tab.page.takeFileChooser((chooser) => {
        chooser.choose(files).then(resolve, reject);
      });
    });
    const click = hasTrigger(input)
      ? this.pullTrigger(input)
      : input.ref || input.selector
        ? this.actor.performClick({ ref: input.ref, selector: input.selector })
        : undefined;
    try {
      const message = `timed out after ${timeoutMs}ms waiting for file chooser dialog`;
      await within(Promise.all([answered, click]), timeoutMs, message);
    } finally {
      stop();
    }
  }

  private async fetchFile(url: string): Promise<void> {
    await this.tab.page.download(url).catch((error) => {
      throw new Error(`[BROWSER_ERROR] ${messageOf(error)}`);
    });
  }

  private async pullTrigger({ triggerRef, triggerSelector, triggerText }: Trigger): Promise<void> {
    await this.actor.performClick({ ref: triggerRef, selector: triggerSelector, text: triggerText });
  }

  private async store(download: ViewDownload, input: BrowserDownloadInput): Promise<BrowserDownloadResult> {
    const targetDir = trim(input.targetDir);
    const name = toSafeName(trim(input.filename) || download.suggestedName);
    const path = trim(input.targetPath) || (targetDir && join(targetDir, name));
    if (!path) {
      // At once, or it would go where the user's own go.
      download.cancel();
      throw new Error('[INVALID_ARGUMENT] targetPath or targetDir is required for builtin download');
    }
    try {
      makeFolder(dirname(path));
    } catch (error) {
      throw new Error(`[BROWSER_ERROR] failed to set download save path: ${messageOf(error)}`);
    }
    download.saveTo(path);
    const { state, receivedBytes } = await download.ended;
    if (state !== 'completed') throw new Error(`[BROWSER_ERROR] download finished with state '${state}'`);
    return {
      finalPath: path,
      filename: basename(path),
      mime: download.mediaType,
      fileSize: receivedBytes,
      url: download.url,
      savedInWorkspace: true,
    };
  }
}

function hasTrigger({ triggerRef, triggerSelector, triggerText }: Trigger): boolean {
  return Boolean(trim(triggerRef) || trim(triggerSelector) || trim(triggerText));
}

/** Hidden ones too: most pages hide theirs behind a button. */
function findFileInput(
  { document, resolveRef }: PageTools,
  { ref, selector }: { ref: string; selector: string },
): PageElement | undefined {
  const isFileInput = ({ localName, type }: PageElement) => localName === 'input' && type === 'file';
  function search(root: PageRoot, wanted: string): PageElement[] {
    const inner = [...root.querySelectorAll('*')].flatMap(({ shadowRoot }) =>
      shadowRoot ? search(shadowRoot, wanted) : [],
    );
    return [...root.querySelectorAll(wanted), ...inner].filter(isFileInput);
  }
  const named = ref ? resolveRef(ref) : undefined;
  if (ref && !named && !selector) return undefined;
  if (named) {
    const own = [named, named.control ?? undefined, ...search(named, 'input')];
    const input = own.find((element) => element && isFileInput(element));
    if (input) return input;
  }
  return selector ? search(document, selector)[0] : search(document, 'input').at(-1);
}
