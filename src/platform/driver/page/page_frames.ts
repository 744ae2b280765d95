import type { CDPSession } from 'puppeteer-core';

/** The frames of a page, across all the processes that show them. */
export class PageFrames {
  private readonly urls = new Map<string, string>();
  mainFrameId = '';

  get mainUrl(): string {
    return this.urls.get(this.mainFrameId) ?? '';
  }

  urlOf(frameId: string): string | undefined {
    return this.urls.get(frameId);
  }

  watch(session: CDPSession): void {
    session.on('Page.frameAttached', ({ frameId }) => {
      this.urls.set(frameId, '');
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      this.urls.set(frame.id, frame.url + (frame.urlFragment ?? ''));
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      this.urls.set(frameId, url);
    });
    session.on('Page.frameDetached', ({ frameId, reason }) => {
      // A frame that only changes its process stays.
      if (reason === 'remove') this.urls.delete(frameId);
    });
  }
}
