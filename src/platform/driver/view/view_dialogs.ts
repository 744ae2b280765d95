import type { CDPSession, Protocol } from 'puppeteer-core';
import type { BrowserViewDialog } from '../../../shared/api/browser_view';
import type { WindowPicture } from './window_picture';

/** What a page asks while its scripts stand still. Without anybody to answer the answer is no. */
export class ViewDialogs {
  private session: CDPSession | undefined;
  private open: BrowserViewDialog | null = null;

  constructor(private readonly getPicture: () => WindowPicture | undefined) {}

  watch(session: CDPSession): void {
    this.session = session;
    session.on('Page.javascriptDialogOpening', (dialog) => this.show(dialog));
    session.on('Page.javascriptDialogClosed', () => {
      this.open = null;
      this.report();
    });
  }

  report(): void {
    this.getPicture()?.notify({ kind: 'dialog', dialog: this.open });
  }

  answer(isAccepted: boolean, text: string): void {
    if (!this.open) return;
    this.open = null;
    this.send(isAccepted, text);
  }

  private show({ type, url, message, defaultPrompt }: Protocol.Page.JavascriptDialogOpeningEvent): void {
    if (type === 'beforeunload') {
      this.send(true, '');
      return;
    }
    const site = URL.canParse(url) ? new URL(url).host : '';
    this.open = { type, site, message, defaultText: defaultPrompt ?? '' };
    if (this.getPicture()?.isWatched) this.report();
    else this.answer(false, '');
  }

  private send(accept: boolean, promptText: string): void {
    this.session?.send('Page.handleJavaScriptDialog', { accept, promptText }).catch(() => undefined);
  }
}
