/** Two presses of a double click are no further apart, in time and in pixels. */
const QUICK_MS = 500;
const NEAR_PIXELS = 5;
/** Some desktops count no further, and then begin anew. */
const MOST_COUNTED = 3;

let last = { clientX: 0, clientY: 0, timeStamp: Number.NEGATIVE_INFINITY };
let presses = 0;

function countPress(press: PointerEvent): void {
  const isQuick = press.timeStamp - last.timeStamp < QUICK_MS;
  const isNear = Math.hypot(press.clientX - last.clientX, press.clientY - last.clientY) < NEAR_PIXELS;
  presses = isQuick && isNear ? presses + 1 : 1;
  last = press;
}
// Also those on buttons that can't be clicked yet.
globalThis.addEventListener?.('pointerdown', countPress, true);

/** Whether the click, which is no key's, came right after another press in its place. */
export const isQuickClick = ({ detail }: { detail: number }): boolean => detail > 0 && presses > 1;

/**
 * Whether it is the second click of a double click, or a later one. That was meant for what stood here at the first:
 * it must not answer the question that the first has brought up, close what it has opened, or make one more.
 */
export const isRepeatedClick = ({ detail }: { detail: number }): boolean =>
  detail > 1 || (detail === 1 && presses > MOST_COUNTED);
