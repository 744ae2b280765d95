import type { BrowserPage } from './launched_browser';

/**
 * One of the browser's own pages that may change its settings. The page of the settings themselves can't be opened
 * without a window; this address shows a text, of which no script runs.
 */
const SETTINGS_ADDRESS = 'chrome://password-manager/strings.m.js';

/**
 * How large a browser draws all its pages, as its user sets it. The debugging protocol can only enlarge the picture of a
 * page, of which input methods and dropped files know nothing.
 */
export class PageZoom {
  private lastChange: Promise<unknown> = Promise.resolve();

  constructor(private readonly openHiddenPage: () => Promise<BrowserPage>) {}

  set(factor: number): Promise<void> {
    const change = this.lastChange.then(() => this.change(factor));
    this.lastChange = change.catch(() => undefined);
    return change;
  }

  private async change(factor: number): Promise<void> {
    const { session } = await this.openHiddenPage();
    try {
      await session.send('Page.navigate', { url: SETTINGS_ADDRESS });
      const { result } = await session.send('Runtime.evaluate', {
        expression: `new Promise((resolve) => chrome.settingsPrivate.setDefaultZoom(${factor}, resolve))`,
        awaitPromise: true,
        returnByValue: true,
      });
      if (result.value !== true) throw new Error('The browser keeps the size of its pages.');
    } finally {
      session.send('Page.close').catch(() => undefined);
    }
  }
}
