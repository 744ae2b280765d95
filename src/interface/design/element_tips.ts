/**
 * Watches pointer, focus, key and scroll events of a whole page and reports the one tooltip that
 * is due, or null. An element carries its tip in the two attributes from `tipOf`; `turnTo` finds
 * it current, waits, and `describe` then reads text and place. The tip and its timer are shared,
 * so a new element always takes over from the one before.
 */
export interface ElementTip {
  text: string;
  side: 'top' | 'right';
  place: DOMRect;
}

/** The attributes that give an element a tooltip, which `ElementTipLayer` draws. */
export const tipOf = (text: string, side: ElementTip['side'] = 'top') => ({
  'data-tip': text,
  'data-tip-side': side,
});

const REST_MS = 200;

const findTipped = (target: EventTarget | null) =>
  target instanceof Element ? target.closest('[data-tip]') : null;

function describe(element: Element): ElementTip {
  return {
    text: element.getAttribute('data-tip') ?? '',
    side: element.getAttribute('data-tip-side') === 'right' ? 'right' : 'top',
    place: element.getBoundingClientRect(),
  };
}

/** Tells which tooltip shall show: where the pointer rests, or the keyboard has led. */
export function followElementTips(page: Document, show: (tip: ElementTip | null) => void): () => void {
  const listeners = new AbortController();
  let current: Element | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function turnTo(element: Element | null, delay = REST_MS): void {
    // Moving between the children of one tipped element ends here, so its tip neither flickers nor
    // waits anew.
    if (element === current) return;
    clearTimeout(timer);
    current = element;
    show(null);
    // The element may vanish during the wait, and its place is measured only when the wait is
    // over.
    if (element) timer = setTimeout(() => element.isConnected && show(describe(element)), delay);
  }
  /** Until the pointer or the focus comes anew. */
  function silence(): void {
    // `current` stays, so moving on within the same element doesn't bring the tip back.
    clearTimeout(timer);
    show(null);
  }

  // Capturing also hears inner areas scroll, whose events don't bubble up to the document.
  const options = { capture: true, passive: true, signal: listeners.signal };
  page.addEventListener(
    'pointerover',
    ({ target, pointerType }) => turnTo(pointerType === 'touch' ? null : findTipped(target)),
    options,
  );
  page.addEventListener('pointerdown', silence, options);
  page.addEventListener('scroll', silence, options);
  page.addEventListener('keydown', silence, options);
  page.documentElement.addEventListener('pointerleave', () => turnTo(null), { signal: listeners.signal });
  page.addEventListener(
    'focusin',
    ({ target }) =>
      turnTo(target instanceof Element && target.matches(':focus-visible') ? findTipped(target) : null, 0),
    options,
  );
  page.addEventListener('focusout', () => turnTo(null), options);
  return () => {
    listeners.abort();
    clearTimeout(timer);
  };
}
