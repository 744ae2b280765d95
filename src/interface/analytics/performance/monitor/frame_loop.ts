/**
 * Requests animation frames while the page is in use and passes their timestamps on. Inputs move
 * the end of sampling ahead; a frame asks for the next until that end has passed and the listener
 * wants no more. Both share the one pending request.
 */
const SAMPLED_AFTER_INPUT_MS = 1500;
const inputs = ['pointerdown', 'wheel', 'keydown', 'touchstart'] as const;
const changes = ['hashchange', 'popstate', 'resize'] as const;

interface FrameLoopListener {
  onFrame(timestamp: number): void;
  /** Whether more frames are wanted although nobody has done anything for a while. */
  needsMore(): boolean;
  onPause(): void;
}

/** Follows the page's frames around each input only: an idle page is left alone. */
export function followFrames(page: Window, listener: FrameLoopListener): () => void {
  const { document } = page;
  let end = 0;
  let request: number | undefined;

  function handleFrame(timestamp: number): void {
    request = undefined;
    listener.onFrame(timestamp);
    if (performance.now() < end || listener.needsMore()) request = page.requestAnimationFrame(handleFrame);
    else listener.onPause();
  }

  function extend(): void {
    // An input at 10,000 ms keeps frames coming until 11,500; another at 11,000 moves that to
    // 12,500.
    end = performance.now() + SAMPLED_AFTER_INPUT_MS;
    // A pending request is kept, or an input would start a second loop beside the first.
    if (!document.hidden) request ??= page.requestAnimationFrame(handleFrame);
  }

  function stop(): void {
    if (request !== undefined) page.cancelAnimationFrame(request);
    request = undefined;
  }

  const followVisibility = () => (document.hidden ? stop() : extend());
  // Capturing on the window sees an input before a handler further down can stop it; passive
  // listeners cannot hold up scrolling.
  for (const name of inputs) page.addEventListener(name, extend, { capture: true, passive: true });
  for (const name of changes) page.addEventListener(name, extend);
  document.addEventListener('visibilitychange', followVisibility);
  extend();
  return () => {
    stop();
    // Removal finds the listener only with the same capture flag.
    for (const name of inputs) page.removeEventListener(name, extend, { capture: true });
    for (const name of changes) page.removeEventListener(name, extend);
    document.removeEventListener('visibilitychange', followVisibility);
  };
}
