import { onChatStreamEvent } from '../../data/chat_operations';
import { type BrowserFrame, parseBrowserFrameEvent } from './browser_frame';

/** How many sessions keep a frame while fewer than that are on show. */
const KEPT_SESSIONS = 2;

type FrameListener = (frame: BrowserFrame) => void;

/** The latest picture of each browser that an agent drives, for as long as somebody may want to see it. */
export function createBrowserFrameCache(listen: (receive: (envelope: unknown) => void) => () => void) {
  /** The session that was heard of last stands at the end. */
  const frames = new Map<string, BrowserFrame>();
  const viewers = new Map<string, number>();
  const listeners = new Set<FrameListener>();
  let isListening = false;

  function prune(): void {
    let kept = viewers.size;
    for (const sessionId of [...frames.keys()].reverse()) {
      if (viewers.has(sessionId)) continue;
      kept += 1;
      if (kept > KEPT_SESSIONS) frames.delete(sessionId);
    }
  }

  function receive(envelope: unknown): void {
    const frame = parseBrowserFrameEvent(envelope);
    if (!frame) return;
    if (frame.sessionId !== '') {
      frames.delete(frame.sessionId);
      frames.set(frame.sessionId, frame);
      prune();
    }
    for (const listener of [...listeners]) listener(frame);
  }

  function start(): void {
    if (isListening) return;
    isListening = true;
    listen(receive); // For the life of the page.
  }

  return {
    start,

    subscribe(listener: FrameListener): () => void {
      start();
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },

    /** Keeps the frames of a session until the returned function is called. */
    view(sessionId: string): () => void {
      const id = sessionId.trim();
      if (id === '') return () => {};
      viewers.set(id, (viewers.get(id) ?? 0) + 1);
      return () => {
        const left = (viewers.get(id) ?? 0) - 1;
        if (left > 0) {
          viewers.set(id, left);
          return;
        }
        viewers.delete(id);
        frames.delete(id);
      };
    },

    /** The latest frame of a session, or of any that is on show. */
    latest(sessionId?: string): BrowserFrame | null {
      if (sessionId) return frames.get(sessionId) ?? null;
      return [...frames.values()].findLast((frame) => viewers.has(frame.sessionId)) ?? null;
    },
  };
}

export type BrowserFrameCache = ReturnType<typeof createBrowserFrameCache>;

export const browserFrameCache = createBrowserFrameCache(onChatStreamEvent);
