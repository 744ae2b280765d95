/*
 * Paints a session's frames from the cache onto a canvas and publishes size and rate in an atom.
 * `accept` filters a frame and leaves it in `pending`, `schedule` asks for an animation frame, and
 * `paint` decodes and draws, then schedules again for what came meanwhile. A newer frame replaces
 * the waiting one, so slow decoding skips pictures instead of queueing them.
 */
import { atom, readonlyType } from 'nanostores';
import { decodeBase64 } from '../../data/base64';
import type { BrowserFrame } from './browser_frame';
import type { BrowserFrameCache } from './browser_frame_cache';

const RATE_SPAN_MS = 5000;
const REFRESH_MS = 500;

export interface DrawnFrame {
  width: number;
  height: number;
  framesPerSecond: number;
  drawnAtUnixMs: number;
}

interface FrameViewportState {
  /** The session whose frames are drawn; empty until there is one. */
  sessionId: string;
  /** Null until a frame was drawn. */
  drawn: DrawnFrame | null;
}

interface FrameViewportOptions {
  /** Without one, the first session that comes along. */
  sessionId: string;
  cache: BrowserFrameCache;
}

/** Draws the frames of a session as they come, each time only the latest. */
export function createFrameViewport({ sessionId, cache }: FrameViewportOptions) {
  const state = atom<FrameViewportState>({ sessionId, drawn: null });
  let canvas: HTMLCanvasElement | null = null;
  let pending: BrowserFrame | null = null;
  let highestNumber = 0;
  // 0 means that no animation frame is asked for.
  let request = 0;
  let isDecoding = false;
  let drawTimes: number[] = [];

  function count(width: number, height: number): void {
    const now = Date.now();
    // The rate counts the drawings of the last 5000 ms: 50 of them give 50 / 5 = 10 per second. A
    // drawing counts even when the state is not refreshed below.
    drawTimes = [...drawTimes.filter((time) => time >= now - RATE_SPAN_MS), now];
    const { drawn, ...rest } = state.get();
    if (drawn && now - drawn.drawnAtUnixMs < REFRESH_MS) return;
    const framesPerSecond = drawTimes.length / (RATE_SPAN_MS / 1000);
    state.set({ ...rest, drawn: { width, height, framesPerSecond, drawnAtUnixMs: now } });
  }

  function draw(frame: BrowserFrame, picture: ImageBitmap): void {
    const width = frame.width > 0 ? frame.width : picture.width;
    const height = frame.height > 0 ? frame.height : picture.height;
    if (!canvas) return;
    // Setting a canvas size clears the canvas, even when the value is the same, so it is set only
    // when it differs.
    if (canvas.width !== width) canvas.width = width;
    if (canvas.height !== height) canvas.height = height;
    canvas.getContext('2d')?.drawImage(picture, 0, 0, width, height);
    count(width, height);
  }

  async function paint(): Promise<void> {
    request = 0;
    const frame = pending;
    if (!frame) return;
    pending = null;
    // One decoding at a time keeps an older picture from finishing late and covering a newer one.
    isDecoding = true;
    try {
      const type = frame.format.includes('png') ? 'image/png' : 'image/jpeg';
      const picture = await createImageBitmap(new Blob([decodeBase64(frame.dataBase64)], { type }));
      draw(frame, picture);
      picture.close();
    } catch {
      // A broken picture; the next one comes soon.
    }
    isDecoding = false;
    schedule();
  }

  function schedule(): void {
    if (canvas && pending && !isDecoding && request === 0) request = requestAnimationFrame(paint);
  }

  function accept(frame: BrowserFrame): void {
    const { sessionId: ownSessionId } = state.get();
    // Once a session is set, frames of others are dropped; those that name none pass.
    if (ownSessionId && frame.sessionId && frame.sessionId !== ownSessionId) return;
    if (!ownSessionId && frame.sessionId) state.set({ ...state.get(), sessionId: frame.sessionId });
    // Frames without a number have 0 and pass; after 7, another 7 or a 6 is dropped.
    if (frame.frameSeq > 0 && frame.frameSeq <= highestNumber) return;
    highestNumber = Math.max(highestNumber, frame.frameSeq);
    pending = frame;
    schedule();
  }

  return {
    state: readonlyType(state),

    /** Draws on the canvas until the returned function is called. */
    start(target: HTMLCanvasElement): () => void {
      canvas = target;
      const stops = [cache.view(sessionId), cache.subscribe(accept)];
      // The subscription brings only later frames, so one that the cache already holds is accepted
      // by hand.
      const latest = cache.latest(sessionId);
      if (latest) accept(latest);
      return () => {
        // A decoding under way goes on, but without a canvas `draw` does nothing with its picture.
        canvas = null;
        pending = null;
        cancelAnimationFrame(request);
        request = 0;
        for (const stop of stops) stop();
      };
    },
  };
}
