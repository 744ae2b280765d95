import type { CDPSession, Protocol } from 'puppeteer-core';
import type { ReloadOptions } from '../../page_port';
import { Emitter } from '../../signal';

/** A navigation that has come to nothing by then no longer explains why the page leaves. */
const LEAVING_LIMIT_MS = 2_000;

/** The document that a page's main frame shows, and its way to the next one. */
export class MainDocument {
  readonly shown = new Emitter<[Protocol.Page.Frame]>();
  readonly loaded = new Emitter<[]>();
  private readonly changed = new Emitter<[]>();
  private loaderId = '';
  private isLoaded = false;
  private isGone = false;
  private leavingUntil = Number.NEGATIVE_INFINITY;
  private isLedByPage = false;
  private reload: ReloadOptions | undefined;

  /** Whether the page is on its way elsewhere, by itself or by the host. */
  get isLeaving(): boolean {
    return performance.now() < this.leavingUntil;
  }

  /** How the page is about to begin anew when neither it nor the host wants that, but a key of the browser. */
  get foreignReload(): ReloadOptions | undefined {
    return this.reload;
  }

  watch(session: CDPSession, mainFrameId: string): void {
    session.on('Page.frameRequestedNavigation', ({ frameId, disposition }) => {
      if (frameId === mainFrameId && disposition === 'currentTab') {
        this.isLedByPage = true;
        this.leave();
      }
    });
    session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (frameId !== mainFrameId) return;
      const isReload = navigationType.startsWith('reload');
      this.reload =
        isReload && !this.isLedByPage
          ? { ignoreCache: navigationType === 'reloadBypassingCache' }
          : undefined;
      this.isLedByPage = false;
      // A busy page answers late whether it lets itself be loaded anew.
      this.leave(isReload ? Number.POSITIVE_INFINITY : undefined);
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== mainFrameId) return;
      this.stay();
      this.loaderId = frame.loaderId;
      this.isLoaded = false;
      this.changed.emit();
      this.shown.emit(frame);
    });
    session.on('Page.lifecycleEvent', ({ name, loaderId }) => {
      if (name !== 'load' || loaderId !== this.loaderId) return;
      this.isLoaded = true;
      this.changed.emit();
      this.loaded.emit();
    });
  }

  /** The page does not leave after all. */
  stay(): void {
    this.leavingUntil = Number.NEGATIVE_INFINITY;
    this.reload = undefined;
    this.isLedByPage = false;
  }

  end(): void {
    this.isGone = true;
    this.changed.emit();
  }

  /** Completes when the document of a navigation has loaded. */
  waitFor(loaderId: string, url: string): Promise<void> {
    return new Promise((resolve, reject) => {
      let wasShown = false;
      const check = () => {
        const isShown = this.loaderId === loaderId;
        wasShown ||= isShown;
        if (this.isGone || (wasShown && !isShown)) {
          stop();
          reject(new Error(`The page went elsewhere before it had loaded (${url}).`));
        } else if (isShown && this.isLoaded) {
          stop();
          resolve();
        }
      };
      const stop = this.changed.subscribe(check);
      check();
    });
  }

  private leave(limitMs = LEAVING_LIMIT_MS): void {
    this.leavingUntil = performance.now() + limitMs;
  }
}
