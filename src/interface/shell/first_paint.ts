/** A window that nobody sees draws nothing. */
const LONGEST_WAIT_MS = 200;

/** Completes when the window shows what was rendered in this turn. */
export function waitForPaint(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, LONGEST_WAIT_MS);
  });
}
