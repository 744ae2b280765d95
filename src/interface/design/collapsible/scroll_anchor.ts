import { flushSync } from 'react-dom';
import { scrollContainerOf } from '../scroll_container';

const HOLD_MS = 500;
/** Smaller offsets would only make the view tremble. */
const LEAST_OFFSET = 0.5;

/** The element that keeps its place on the screen while the list around it changes. */
interface Hold {
  anchor: Element;
  top: number;
  startedAt: number;
}

/** Room kept below content that became too short for the scroll position. */
interface Reservation {
  content: HTMLElement;
  container: Element;
  height: number;
  earlierMinHeight: string;
}

let hold: Hold | null = null;
let reservation: Reservation | null = null;
let frame = 0;
let isWatchingUser = false;

/** Runs a change that opens or closes something, with the anchor's top edge staying where it is. */
export function toggleWithScrollAnchor(anchor: Element | null | undefined, apply: () => void): void {
  if (!anchor) {
    apply();
    return;
  }
  cancelAnimationFrame(frame);
  watchUser();
  // A second press within a hold must not take over a place that is still being corrected.
  const top = hold?.anchor === anchor ? hold.top : anchor.getBoundingClientRect().top;
  const container = containerOf(anchor);
  const content = contentRootOf(container, anchor);
  const shownEnd = Math.ceil(container.scrollTop + container.clientHeight);
  hold = { anchor, top, startedAt: performance.now() };

  flushSync(apply);
  if (content) reserveHeight(container, content, shownEnd);
  restoreAnchor();
  frame = requestAnimationFrame(followAnchor);
  anchor.closest('[data-message-id]')?.dispatchEvent(new CustomEvent('virtual-remeasure', { bubbles: true }));
}

/** Whether lists have to leave the scroll position alone. */
export function isScrollAnchorActive(): boolean {
  if (!hold) return false;
  if (performance.now() - hold.startedAt < HOLD_MS) return true;
  cancelScrollAnchorHold();
  return false;
}

export function cancelScrollAnchorHold(release = false): void {
  cancelAnimationFrame(frame);
  hold = null;
  if (release) dropReservation();
  unwatchUser();
}

function followAnchor(): void {
  restoreAnchor();
  if (isScrollAnchorActive()) frame = requestAnimationFrame(followAnchor);
}

function restoreAnchor(): void {
  // A list may have taken the element away.
  if (!hold?.anchor.isConnected) return;
  const offset = hold.anchor.getBoundingClientRect().top - hold.top;
  if (Math.abs(offset) >= LEAST_OFFSET) containerOf(hold.anchor).scrollTop += offset;
}

const containerOf = (element: Element): Element =>
  scrollContainerOf(element) ?? document.scrollingElement ?? document.documentElement;

function contentRootOf(container: Element, anchor: Element): HTMLElement | undefined {
  const lists = container.querySelectorAll<HTMLElement>('[data-slot="chat-message-list-root"]');
  const children = [...container.children].filter((child) => child instanceof HTMLElement);
  return [...lists, ...children].find((content) => content.contains(anchor));
}

function reserveHeight(container: Element, content: HTMLElement, height: number): void {
  // The content's own height counts, without the room that was kept for it before.
  dropReservation();
  const earlierMinHeight = content.style.minHeight;
  if (height <= 0 || content.scrollHeight >= height) return;
  content.style.minHeight = `${height}px`;
  reservation = { content, container, height, earlierMinHeight };
  container.addEventListener('scroll', onScroll, { passive: true });
}

function dropReservation(): void {
  if (!reservation) return;
  const { container, content, earlierMinHeight } = reservation;
  content.style.minHeight = earlierMinHeight;
  container.removeEventListener('scroll', onScroll);
  reservation = null;
}

function onScroll(): void {
  if (!isScrollAnchorActive()) shrinkReservation();
}

/** Gives back the room that the scroll position no longer needs. */
function shrinkReservation(): void {
  if (!reservation) return;
  const { container, content, height, earlierMinHeight } = reservation;
  const { scrollTop } = container;
  content.style.minHeight = earlierMinHeight;
  if (scrollTop <= Math.max(0, container.scrollHeight - container.clientHeight)) {
    dropReservation();
    unwatchUser();
    return;
  }
  reservation.height = Math.min(height, Math.ceil(scrollTop + container.clientHeight));
  content.style.minHeight = `${reservation.height}px`;
  if (container.scrollTop !== scrollTop) container.scrollTop = scrollTop;
}

/** The user's own scrolling ends every hold. */
function onUserScroll(event: Event): void {
  cancelScrollAnchorHold();
  if (event instanceof WheelEvent && event.deltaY > 0) dropReservation();
  else shrinkReservation();
  unwatchUser();
}

function watchUser(): void {
  if (isWatchingUser) return;
  isWatchingUser = true;
  for (const type of ['wheel', 'touchstart'])
    window.addEventListener(type, onUserScroll, { capture: true, passive: true });
}

function unwatchUser(): void {
  if (!isWatchingUser || hold || reservation) return;
  isWatchingUser = false;
  for (const type of ['wheel', 'touchstart'])
    window.removeEventListener(type, onUserScroll, { capture: true });
}
