import type { CDPSession, Protocol } from 'puppeteer-core';

type ImageSize = Pick<Protocol.Page.ScreencastFrameMetadata, 'deviceWidth' | 'deviceHeight'>;

/** Beyond this many pixels to the inch, the colours that a quick picture smears are too small to be seen. */
const FINE_PIXEL_RATIO = 1.5;
/** So many changes, each so soon after the last one, are a movement, and not only a letter or a blinking caret. */
const MOVEMENT_IMAGES = 3;
const MOVEMENT_PAUSE_MS = 400;
/** A longer one may falter more often before it counts as over. */
const LONGEST_ROW = 64;
/** The shortest time without a change after which a movement may be over. */
const REST_MS = 400;
/** So many images may be on their way to the screen before the browser has to wait. */
const IMAGES_AHEAD = 2;

/**
 * The running picture of a page. It sends further images only while earlier ones are being drawn, so that what the
 * user sees is never old. Quick ones show a movement; whatever stays gets a faithful one.
 */
export class ViewCast {
  private isRunning = false;
  private isFine = false;
  private lastImage = '';
  private lastImageAtMs = Number.NEGATIVE_INFINITY;
  private imagesInRow = 0;
  /** Set while a movement goes on, whose end gets a faithful image. */
  private restTimer: NodeJS.Timeout | undefined;
  /** The faithful image that is being taken. */
  private capture: object | undefined;
  private undrawnImages = 0;
  /** Images for which the browser still waits. */
  private unconfirmedImages: number[] = [];

  constructor(
    private readonly session: CDPSession,
    private readonly onImage: (image: Uint8Array, width: number, height: number) => void,
  ) {
    session.on('Page.screencastFrame', ({ data, sessionId, metadata }) => {
      this.unconfirmedImages.push(sessionId);
      // To take a faithful image makes the browser send the same one again.
      if (this.isRunning && data !== this.lastImage) this.take(data, metadata);
      this.release();
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId === undefined) this.beginAnew();
    });
  }

  start(pixelRatio: number): void {
    this.isRunning = true;
    this.isFine = pixelRatio >= FINE_PIXEL_RATIO;
    // Whoever looks from now on doesn't draw what was sent before. A new cast also forgets what it waits for.
    this.undrawnImages = 0;
    this.unconfirmedImages = [];
    this.beginAnew();
    this.session.send('Page.stopScreencast').catch(() => undefined);
    this.session
      .send('Page.startScreencast', { format: 'jpeg', quality: 85, everyNthFrame: 1 })
      .catch(() => undefined);
  }

  stop(): void {
    if (!this.isRunning) return;
    this.isRunning = false;
    this.stopWaiting();
    this.session.send('Page.stopScreencast').catch(() => undefined);
  }

  /** The oldest image has come to the screen. */
  drawn(): void {
    this.undrawnImages = Math.max(0, this.undrawnImages - 1);
    this.release();
  }

  private get isMoving(): boolean {
    return this.imagesInRow >= MOVEMENT_IMAGES;
  }

  /** Shows what comes next at once. The browser may never answer what it was asked of an earlier page. */
  private beginAnew(): void {
    this.lastImage = '';
    this.capture = undefined;
  }

  private take(data: string, size: ImageSize): void {
    const now = performance.now();
    const pause = now - this.lastImageAtMs;
    const isFirst = this.lastImage === '';
    this.lastImage = data;
    this.lastImageAtMs = now;
    this.imagesInRow =
      pause < MOVEMENT_PAUSE_MS
        ? Math.min(this.imagesInRow + 1, LONGEST_ROW)
        : 1 + Math.floor(this.imagesInRow / 4);
    this.stopWaiting();
    if (this.isFine || this.isMoving || isFirst) this.send(data, size);
    if (this.isFine) return;
    const finish = () => {
      this.restTimer = undefined;
      void this.sendFaithful(size);
    };
    if (this.isMoving) this.restTimer = setTimeout(finish, Math.max(REST_MS, 2 * pause));
    else finish();
  }

  private stopWaiting(): void {
    clearTimeout(this.restTimer);
    this.restTimer = undefined;
  }

  private async sendFaithful(size: ImageSize): Promise<void> {
    if (this.capture) return;
    const capture = {};
    this.capture = capture;
    for (;;) {
      const image = this.lastImage;
      const data = await this.session.send('Page.captureScreenshot', { format: 'png' }).then(
        (answer) => answer.data,
        () => image, // Of a page that is just coming or going there is only the quick one.
      );
      if (this.capture !== capture) return;
      const isLast = image === this.lastImage;
      // A movement that goes on has sent newer ones.
      if (!this.isRunning || (this.restTimer && !isLast)) break;
      if (data) this.send(data, size);
      if (isLast) break;
    }
    this.capture = undefined;
  }

  private send(data: string, { deviceWidth, deviceHeight }: ImageSize): void {
    this.undrawnImages += 1;
    this.onImage(Buffer.from(data, 'base64'), deviceWidth, deviceHeight);
  }

  private release(): void {
    if (this.undrawnImages > IMAGES_AHEAD) return;
    for (const sessionId of this.unconfirmedImages.splice(0))
      this.session.send('Page.screencastFrameAck', { sessionId }).catch(() => undefined);
  }
}
