import { UNASKED_FOCUS_EVENT } from '../../shared/scripted_frame';
import { isEditableTarget } from '../design/editable_target';

/** So soon after it was opened a page may take the focus by itself. */
const OPENING_MS = 5_000;
/** The frame's word about its focus comes this late at most. */
const NEWS_MS = 1_000;
/** The key or the script that gives a frame the focus, and the window's loss of it, are one moment. */
const MOMENT_MS = 200;

/**
 * Whoever types in the window must not find the next letter in a frame. The browser gives pages no focus of their own
 * accord, but for some seconds after the user has pressed in them, and older ones at any time.
 */
export class FrameFocus {
  private readonly openedAtMs = performance.now();
  private hasBegun = false;
  /** The user has gone on to something else in the window, which may be about to take the focus. */
  private isPassedOver = false;
  /** When the focus went from the window into the frame, and nobody knows yet by whom. */
  private leftAtMs = Number.NEGATIVE_INFINITY;
  /** When a key or the window's own scripts led there. */
  private givenAtMs = Number.NEGATIVE_INFINITY;
  private lastFocused: Element | null = document.activeElement;

  constructor(
    private readonly frame: HTMLIFrameElement,
    private readonly onStolen: (from: Element | null) => void,
  ) {}

  /** The page asks for its first focus. */
  ask(): void {
    if (this.mayBegin(document.activeElement) && !this.isPassedOver) this.frame.focus();
  }

  /** Until the returned function is called. */
  watch(): () => void {
    const stop = new AbortController();
    const { signal } = stop;
    const options = { signal, capture: true };
    const noteUse = () => {
      this.isPassedOver = true;
    };
    const noteKey = ({ key }: KeyboardEvent) => {
      noteUse();
      if (key === 'Tab') this.givenAtMs = performance.now();
    };
    const noteFocus = ({ target }: FocusEvent) => {
      if (target === this.frame) this.givenAtMs = performance.now();
      else if (target instanceof Element) this.lastFocused = target;
    };
    const noteLeaving = ({ target }: FocusEvent) => {
      if (target === window && document.activeElement === this.frame) this.leftAtMs = performance.now();
    };
    window.addEventListener('pointerdown', noteUse, options);
    window.addEventListener('keydown', noteKey, options);
    window.addEventListener('focus', noteFocus, options);
    window.addEventListener('blur', noteLeaving, options);
    this.frame.addEventListener(UNASKED_FOCUS_EVENT, () => this.judge(), { signal });
    return () => stop.abort();
  }

  private judge(): void {
    // Otherwise the user was in another frame, from which nothing but a press or a key leads here.
    const isFromWindow = performance.now() - this.leftAtMs < NEWS_MS;
    const isGiven = Math.abs(this.leftAtMs - this.givenAtMs) < MOMENT_MS;
    if (isFromWindow && (isGiven || this.mayBegin(this.lastFocused))) return;
    this.onStolen(this.lastFocused);
  }

  private mayBegin(focused: Element | null): boolean {
    const isFirst = !this.hasBegun && performance.now() - this.openedAtMs < OPENING_MS;
    this.hasBegun = true;
    return isFirst && !isEditableTarget(focused) && !(focused instanceof HTMLIFrameElement);
  }
}
