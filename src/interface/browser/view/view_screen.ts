export type PagePicture = ImageBitmap | VideoFrame;

/** A track that shows what is written to it; the types of the browser don't know it yet. */
interface WrittenTrack extends MediaStreamTrack {
  readonly writable: WritableStream<VideoFrame>;
}
declare global {
  var MediaStreamTrackGenerator: undefined | (new (options: { kind: 'video' }) => WrittenTrack);
}

/** The browser doesn't tell of a picture that it has left out. */
const SHOWING_LIMIT_MS = 250;
const REST_MS = 1000;

const nextFrame = () => new Promise(requestAnimationFrame);

/** The host sends movements in this format and, where its losses can be seen, everything that stays in another one. */
const isOfMovement = ([first, second]: Uint8Array) => first === 0xff && second === 0xd8;

async function read(content: Uint8Array<ArrayBuffer>): Promise<PagePicture> {
  if (!isOfMovement(content) || !globalThis.MediaStreamTrackGenerator)
    return createImageBitmap(new Blob([content]));
  const decoder = new ImageDecoder({ data: content, type: 'image/jpeg' });
  try {
    return (await decoder.decode()).image;
  } finally {
    decoder.close();
  }
}

interface Places {
  canvas: { readonly current: HTMLCanvasElement | null };
  /** Lies above the canvas. */
  video: { readonly current: HTMLVideoElement | null };
}

/**
 * Draws a page in the pixels of the display. A movement runs as a video: the browser then neither converts nor copies
 * each picture, which is most of the work that a canvas makes.
 */
export function createViewScreen(places: Places) {
  let movement: { track: WrittenTrack; writer: WritableStreamDefaultWriter<VideoFrame> } | undefined;
  /** The last picture of a movement, until another one comes or it rests on the canvas. */
  let last: VideoFrame | undefined;
  let restTimer: ReturnType<typeof setTimeout> | undefined;

  function getWriter(video: HTMLVideoElement): WritableStreamDefaultWriter<VideoFrame> | undefined {
    if (!movement && globalThis.MediaStreamTrackGenerator) {
      const track = new globalThis.MediaStreamTrackGenerator({ kind: 'video' });
      movement = { track, writer: track.writable.getWriter() };
      video.srcObject = new MediaStream([track]);
    }
    return movement?.writer;
  }

  function forgetLast(): void {
    clearTimeout(restTimer);
    last?.close();
    last = undefined;
  }

  function end(): void {
    forgetLast();
    movement?.track.stop();
    movement = undefined;
    if (places.video.current) places.video.current.srcObject = null;
  }

  function resize(width: number, height: number): void {
    const canvas = places.canvas.current;
    if (canvas && canvas.width !== width) canvas.width = width;
    if (canvas && canvas.height !== height) canvas.height = height;
    for (const place of [canvas, places.video.current]) {
      if (!place) continue;
      place.style.width = `${width / devicePixelRatio}px`;
      place.style.height = `${height / devicePixelRatio}px`;
    }
  }

  function showStill(picture: ImageBitmap | null): void {
    forgetLast();
    if (picture) resize(picture.width, picture.height);
    places.canvas.current?.getContext('bitmaprenderer')?.transferFromImageBitmap(picture);
    const video = places.video.current;
    if (!video) return;
    video.style.visibility = 'hidden';
    video.pause();
  }

  /** A video that plays keeps the display awake, and one that pauses changes its colours. */
  async function rest(): Promise<void> {
    const picture = last;
    const still = picture && (await createImageBitmap(picture));
    if (still && picture === last) showStill(still);
    else still?.close();
  }

  async function play(video: HTMLVideoElement, picture: VideoFrame): Promise<void> {
    const { displayWidth, displayHeight } = picture;
    const writer = getWriter(video);
    forgetLast();
    last = picture.clone();
    restTimer = setTimeout(() => rest().catch(() => {}), REST_MS);
    if (video.paused) video.play().catch(() => {});
    const shown = new Promise((resolve) => video.requestVideoFrameCallback(resolve));
    const late = new Promise((resolve) => setTimeout(resolve, SHOWING_LIMIT_MS)).then(nextFrame);
    await writer?.write(picture);
    await Promise.race([shown, late]);
    resize(displayWidth, displayHeight);
    video.style.visibility = 'visible';
  }

  return {
    read,
    end,

    /** Completes with the frame that shows the picture or, without one, nothing. */
    async draw(picture: PagePicture | null): Promise<void> {
      const video = places.video.current;
      if (picture instanceof VideoFrame) {
        if (video) await play(video, picture).catch(() => {});
        picture.close();
        return;
      }
      await nextFrame();
      showStill(picture);
      // The next movement may be another page's.
      if (!picture) end();
    },
  };
}
