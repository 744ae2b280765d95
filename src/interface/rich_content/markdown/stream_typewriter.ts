import { atom, readonlyType } from 'nanostores';
import { createTypewriterState, initialTypewriterText, nextTypewriterFrame } from './typewriter';

interface TypewriterSurroundings {
  /** Calls back once, at the page's next frame; answers how to call that off. */
  requestFrame(callback: (nowMs: number) => void): () => void;
  prefersReducedMotion(): boolean;
}

export interface StreamedText {
  text: string;
  streaming: boolean;
  /** Another id starts a new text. */
  streamId?: string;
}

/** Shows a text that arrives in jumps at an even pace. */
export function createStreamTypewriter({ requestFrame, prefersReducedMotion }: TypewriterSurroundings) {
  const shown = atom('');
  let state = createTypewriterState();
  let target = '';
  let runningId: string | undefined;
  let isRunning = false;
  let cancelFrame: (() => void) | null = null;

  function stopFrame(): void {
    cancelFrame?.();
    cancelFrame = null;
  }

  function schedule(): void {
    if (shown.get() !== target) cancelFrame ??= requestFrame(drawFrame);
  }

  function drawFrame(nowMs: number): void {
    cancelFrame = null;
    const { nextText, hasMore } = nextTypewriterFrame({
      target,
      emitted: shown.get(),
      state,
      nowMs,
      reducedMotion: prefersReducedMotion(),
    });
    shown.set(nextText);
    if (hasMore) schedule();
  }

  return {
    /** The text that a running stream shows. */
    shown: readonlyType(shown),

    /** The part of a text to show right now, also before `update` has heard of it. */
    textFor({ text, streaming, streamId }: StreamedText): string {
      if (!streaming) return text;
      if (isRunning && streamId === runningId) return shown.get();
      return initialTypewriterText(text, prefersReducedMotion());
    },

    update({ text, streaming, streamId }: StreamedText): void {
      target = text;
      if (streaming && isRunning && streamId === runningId) {
        schedule();
        return;
      }
      stopFrame();
      state = createTypewriterState();
      runningId = streamId;
      isRunning = streaming;
      if (!streaming) return;
      shown.set(initialTypewriterText(text, prefersReducedMotion()));
      schedule();
    },

    stop: stopFrame,
  };
}

export const pageTypewriterSurroundings: TypewriterSurroundings = {
  requestFrame(callback) {
    const handle = requestAnimationFrame(callback);
    return () => cancelAnimationFrame(handle);
  },
  prefersReducedMotion: () => matchMedia('(prefers-reduced-motion: reduce)').matches,
};
