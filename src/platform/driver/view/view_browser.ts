import type { CDPSession, Protocol } from 'puppeteer-core';
import type { BrowserViewDisplay } from '../../../shared/api/browser_view';
import { Emitter } from '../../signal';
import type { BrowserPage, LaunchedBrowser } from '../browser/launched_browser';

/** Displays lie side by side, so that each has room for whole windows. */
const DISPLAY_DISTANCE = 20_000;

/** The browser behind the views of one partition: its pages, and the displays on which they believe to be. */
export class ViewBrowser {
  readonly targetEnded = new Emitter<[targetId: string]>();
  /** Pages that have appeared and that nobody has claimed yet. */
  private readonly appeared = new Map<string, CDPSession>();
  private openings = 0;
  private readonly displays = new Map<string, Promise<number>>();

  constructor(readonly browser: LaunchedBrowser) {}

  get root(): CDPSession {
    return this.browser.root;
  }

  async watchPages(): Promise<void> {
    const { root } = this;
    root.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => this.admit(sessionId, targetInfo));
    root.on('Target.targetDestroyed', ({ targetId }) => this.targetEnded.emit(targetId));
    await root.send('Target.setDiscoverTargets', { discover: true });
    await root.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
  }

  /** Opens an empty page in a window that nobody sees. */
  async openPage(): Promise<BrowserPage> {
    this.openings += 1;
    try {
      const request = { url: 'about:blank', newWindow: true };
      const { targetId } = await this.root.send('Target.createTarget', request);
      const session = this.appeared.get(targetId);
      this.appeared.delete(targetId);
      if (!session) throw new Error('The browser closed its new page.');
      return { session, targetId };
    } finally {
      this.openings -= 1;
      if (this.openings === 0) for (const targetId of this.appeared.keys()) this.turnAway(targetId);
    }
  }

  /** Answers where the left edge of a display like this is; a browser that can't have one keeps to its first. */
  findDisplay({ width, height, pixelRatio }: BrowserViewDisplay, session: CDPSession): Promise<number> {
    const name = `${width} ${height} ${pixelRatio}`;
    const left = (this.displays.size + 1) * DISPLAY_DISTANCE;
    const display =
      this.displays.get(name) ??
      session
        .send('Emulation.addScreen', {
          left,
          top: 0,
          width: Math.round(width * pixelRatio),
          height: Math.round(height * pixelRatio),
          devicePixelRatio: pixelRatio,
        })
        .then(
          ({ screenInfo }) => screenInfo.left,
          () => 0,
        );
    this.displays.set(name, display);
    return display;
  }

  private admit(sessionId: string, { targetId, type, openerId }: Protocol.Target.TargetInfo): void {
    const session = this.root.connection()?.session(sessionId);
    // Hidden pages are of another type, and were attached on purpose.
    if (!session || type !== 'page') return;
    this.appeared.set(targetId, session);
    if (openerId || this.openings === 0) this.turnAway(targetId);
  }

  /** Ends a page that another one has opened. It may share that one's thread, so it must not go on waiting. */
  private turnAway(targetId: string): void {
    const session = this.appeared.get(targetId);
    this.appeared.delete(targetId);
    // Its address is for whoever opens a tab for it, and is not asked twice.
    session?.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }).catch(() => undefined);
    session?.send('Runtime.runIfWaitingForDebugger').catch(() => undefined);
    this.root.send('Target.closeTarget', { targetId }).catch(() => undefined);
  }
}
