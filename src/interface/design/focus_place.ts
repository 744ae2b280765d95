const FOCUSABLE = 'a[href], button, input, select, textarea, [tabindex="0"]';
/** A screen that knows better where the focus belongs has gone first by then. */
const GRACE_MS = 100;
/** How long a deletion may take until its record leaves the screen. */
const LONGEST_MS = 15_000;

const canHaveFocus = (element: HTMLElement): boolean =>
  element.isConnected && !element.matches(':disabled') && element.checkVisibility();

/**
 * Remembers where an element stands, and answers how to give it the focus. If it goes, as the buttons of a deleted
 * record do, what came after it in the same part of the page gets the focus, else what came before.
 */
export function rememberFocusPlace(element: HTMLElement, selector = FOCUSABLE): () => void {
  const area = element.closest('main, [role="dialog"]') ?? document.body;
  const neighbours = [...area.querySelectorAll<HTMLElement>(selector)].filter(
    (neighbour) => !element.contains(neighbour),
  );
  const firstAfter = neighbours.findIndex(
    (neighbour) => element.compareDocumentPosition(neighbour) & Node.DOCUMENT_POSITION_FOLLOWING,
  );
  const place = firstAfter < 0 ? neighbours.length : firstAfter;
  const successors = [...neighbours.slice(place), ...neighbours.slice(0, place).reverse()];

  function succeed(): void {
    if (document.activeElement === document.body) successors.find(canHaveFocus)?.focus();
  }

  return () => {
    element.focus();
    const observer = new MutationObserver(stopWhenGone);
    const end = setTimeout(() => observer.disconnect(), LONGEST_MS);
    function stopWhenGone(): void {
      const isElsewhere = ![element, document.body].includes(document.activeElement as HTMLElement);
      if (element.isConnected && !isElsewhere) return;
      observer.disconnect();
      clearTimeout(end);
      if (!isElsewhere) setTimeout(succeed, GRACE_MS);
    }
    observer.observe(document.body, { subtree: true, childList: true });
    stopWhenGone();
  };
}

/** For an action that may remove what has the focus now. The selector names what may follow it. */
export function keepFocusPlace(selector?: string): void {
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && focused !== document.body) rememberFocusPlace(focused, selector)();
}
