import type { CDPSession } from 'puppeteer-core';

/** Beyond this many pixels to the inch, the colours that a quick picture smears are too small to be seen. */
const FINE_PIXEL_RATIO = 1.5;
/** After this time without a change a page is worth a faithful picture. */
const REST_MS = 150;
/** So many images in quick succession are a movement, and not only a letter or the picture's own renewal. */
const MOVEMENT_IMAGES = 3;
const QUICK = { format: 'jpeg', quality: 85 } as const;
const FAITHFUL = { format: 'png' } as const;

/**
 * The running picture of a page. It sends the next image only when an earlier one was drawn, so that what the
 * user sees is never old. While much moves the images are quick ones, and faithful ones as soon as it rests.
 */
export class ViewCast {
  private isRunning = false;
  private isFine = false;
  private isQuick = true;
  private lastImageAtMs = 0;
  private imagesInRow = 0;
  private restTimer: NodeJS.Timeout | undefined;
  /** Images on their way to the screen. */
  private undrawn: number[] = [];

  constructor(
    private readonly session: CDPSession,
    private readonly onImage: (image: Uint8Array, width: number, height: number) => void,
  ) {
    session.on('Page.screencastFrame', ({ data, sessionId, metadata }) => {
      if (!this.isRunning) {
        this.release(sessionId);
        return;
      }
      this.undrawn.push(sessionId);
      this.onImage(Buffer.from(data, 'base64'), metadata.deviceWidth, metadata.deviceHeight);
      this.chooseQuality();
    });
  }

  start(pixelRatio: number): void {
    this.isRunning = true;
    // Whoever looks from now on doesn't draw what was sent before.
    this.undrawn = [];
    this.isFine = pixelRatio >= FINE_PIXEL_RATIO;
    this.run(this.isFine);
  }

  stop(): void {
    if (!this.isRunning) return;
    this.isRunning = false;
    clearTimeout(this.restTimer);
    this.undrawn = [];
    this.session.send('Page.stopScreencast').catch(() => undefined);
  }

  /** The oldest image has come to the screen. */
  drawn(): void {
    const image = this.undrawn.shift();
    if (image !== undefined) this.release(image);
  }

  private chooseQuality(): void {
    if (this.isFine) return;
    const now = performance.now();
    this.imagesInRow = now - this.lastImageAtMs < REST_MS ? this.imagesInRow + 1 : 1;
    this.lastImageAtMs = now;
    clearTimeout(this.restTimer);
    if (this.imagesInRow >= MOVEMENT_IMAGES && !this.isQuick) this.run(true);
    if (this.isQuick) this.restTimer = setTimeout(() => this.run(false), REST_MS);
  }

  private run(isQuick: boolean): void {
    this.isQuick = isQuick;
    // A running cast can't be changed. A new one also forgets the images that nobody will draw any more.
    this.session.send('Page.stopScreencast').catch(() => undefined);
    this.session
      .send('Page.startScreencast', { ...(isQuick ? QUICK : FAITHFUL), everyNthFrame: 1 })
      .catch(() => undefined);
  }

  private release(sessionId: number): void {
    this.session.send('Page.screencastFrameAck', { sessionId }).catch(() => undefined);
  }
}
