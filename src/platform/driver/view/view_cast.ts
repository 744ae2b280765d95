import type { CDPSession, Protocol } from 'puppeteer-core';

type ImageSize = Pick<Protocol.Page.ScreencastFrameMetadata, 'deviceWidth' | 'deviceHeight'>;

/** Beyond this many pixels to the inch, the colours that a quick picture smears are too small to be seen. */
const FINE_PIXEL_RATIO = 1.5;
/** After this time without a change a page is worth a faithful picture, unless it only moves slowly. */
const REST_MS = 150;
const SLOWEST_MOVEMENT_MS = 1000;
/** So many images may be on their way to the screen before the browser has to wait. */
const IMAGES_AHEAD = 2;

/**
 * The running picture of a page. It sends further images only while earlier ones are being drawn, so that what
 * the user sees is never old. Its images are quick ones; a faithful one follows as soon as the page rests.
 */
export class ViewCast {
  private isRunning = false;
  private isFine = false;
  private lastImage = '';
  private lastImageAtMs = Number.NEGATIVE_INFINITY;
  private restTimer: NodeJS.Timeout | undefined;
  private undrawnImages = 0;
  /** Images for which the browser still waits. */
  private held: number[] = [];

  constructor(
    private readonly session: CDPSession,
    private readonly onImage: (image: Uint8Array, width: number, height: number) => void,
  ) {
    session.on('Page.screencastFrame', ({ data, sessionId, metadata }) => {
      // A faithful image makes the browser draw the same page again.
      const isNew = this.isRunning && data !== this.lastImage;
      this.held.push(sessionId);
      if (isNew) {
        this.lastImage = data;
        this.send(data, metadata);
        this.waitForRest(metadata);
      }
      this.release();
    });
  }

  start(pixelRatio: number): void {
    this.isRunning = true;
    this.isFine = pixelRatio >= FINE_PIXEL_RATIO;
    // Whoever looks from now on doesn't draw what was sent before. A new cast also forgets what it waits for.
    this.undrawnImages = 0;
    this.held = [];
    this.lastImage = '';
    this.session.send('Page.stopScreencast').catch(() => undefined);
    this.session
      .send('Page.startScreencast', { format: 'jpeg', quality: 85, everyNthFrame: 1 })
      .catch(() => undefined);
  }

  stop(): void {
    if (!this.isRunning) return;
    this.isRunning = false;
    clearTimeout(this.restTimer);
    this.session.send('Page.stopScreencast').catch(() => undefined);
  }

  /** The oldest image has come to the screen. */
  drawn(): void {
    this.undrawnImages = Math.max(0, this.undrawnImages - 1);
    this.release();
  }

  private waitForRest(size: ImageSize): void {
    clearTimeout(this.restTimer);
    const now = performance.now();
    const pause = now - this.lastImageAtMs;
    this.lastImageAtMs = now;
    if (this.isFine) return;
    this.restTimer = setTimeout(
      () => {
        this.takeFaithful(size).catch(() => undefined);
      },
      pause < SLOWEST_MOVEMENT_MS ? Math.max(REST_MS, 2 * pause) : REST_MS,
    );
  }

  private async takeFaithful(size: ImageSize): Promise<void> {
    const { lastImage } = this;
    const { data } = await this.session.send('Page.captureScreenshot', { format: 'png' });
    // The page may have moved on meanwhile.
    if (this.isRunning && this.lastImage === lastImage) this.send(data, size);
  }

  private send(data: string, { deviceWidth, deviceHeight }: ImageSize): void {
    this.undrawnImages += 1;
    this.onImage(Buffer.from(data, 'base64'), deviceWidth, deviceHeight);
  }

  private release(): void {
    if (this.undrawnImages > IMAGES_AHEAD) return;
    for (const sessionId of this.held.splice(0))
      this.session.send('Page.screencastFrameAck', { sessionId }).catch(() => undefined);
  }
}
