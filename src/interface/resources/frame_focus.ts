import { UNASKED_FOCUS_EVENT } from '../../shared/scripted_frame';
import { isEditableTarget } from '../design/editable_target';

/** So soon after it was opened a page may take the focus by itself. */
const OPENING_MS = 5_000;
/** The frame's word about its focus comes this late at most. */
const NEWS_MS = 1_000;
/** The key or the script that gives a frame the focus, and the window's loss of it, are one moment. */
const MOMENT_MS = 200;
/** So long after a press in it a page can take the focus. */
const REACH_MS = 5_000;
/** A page that takes it once has only put the cursor into its next field. */
const MOST_TAKEN = 2;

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
  private takenAtMs: number[] = [];

  constructor(
    private readonly frame: HTMLIFrameElement,
    /** The page takes the focus again and again. */
    private readonly onStealing: () => void,
  ) {}

  /** The page asks for its first focus. */
  ask(): void {
    if (!this.mayBegin(document.activeElement)) return;
    this.givenAtMs = performance.now();
    // The element itself would pass for the active one also when the page in another frame has the focus.
    this.frame.contentWindow?.focus();
  }

  /** Until the returned function is called. */
  watch(): () => void {
    const stop = new AbortController();
    const { signal } = stop;
    const options = { signal, capture: true };
    const noteUse = () => {
      this.isPassedOver = true;
      this.givenAtMs = Number.NEGATIVE_INFINITY;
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
    this.frame.addEventListener(UNASKED_FOCUS_EVENT, (event) => this.judge(event), { signal });
    return () => stop.abort();
  }

  private judge(event: Event): void {
    // Otherwise the user was in another frame, from which nothing but a press or a key leads here.
    const isFromWindow = performance.now() - this.leftAtMs < NEWS_MS;
    const isGiven = Math.abs(this.leftAtMs - this.givenAtMs) < MOMENT_MS;
    if (isFromWindow && (isGiven || this.mayBegin(this.lastFocused))) return;
    event.preventDefault();
    this.takeBack();
  }

  private takeBack(): void {
    const now = performance.now();
    this.takenAtMs = [...this.takenAtMs.filter((takenAtMs) => now - takenAtMs < REACH_MS), now];
    if (this.takenAtMs.length > MOST_TAKEN) this.onStealing();
    if (this.lastFocused instanceof HTMLElement) this.lastFocused.focus({ preventScroll: true });
    if (document.activeElement === this.frame) this.frame.blur();
  }

  private mayBegin(focused: Element | null): boolean {
    const isFirst = !this.hasBegun && performance.now() - this.openedAtMs < OPENING_MS;
    this.hasBegun = true;
    if (this.isPassedOver) return false;
    return isFirst && !isEditableTarget(focused) && !(focused instanceof HTMLIFrameElement);
  }
}
