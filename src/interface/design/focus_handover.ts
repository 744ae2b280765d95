const canHaveFocus = (element: Element): boolean => element.checkVisibility() && !element.closest('[inert]');

function isFocusLost(): boolean {
  const focused = document.activeElement;
  // An element that has just been hidden keeps the focus for a moment.
  return !focused || focused === document.body || !canHaveFocus(focused);
}

function findShown(testId: string): HTMLElement | undefined {
  const found = document.querySelectorAll<HTMLElement>(`[data-testid="${testId}"]`);
  return [...found].find(canHaveFocus);
}

/**
 * A button that hides or shows a panel often goes with it. If the focus went along, it is given to the first of the
 * named elements that is there: what does the opposite.
 */
export function handFocusTo(...testIds: string[]): void {
  requestAnimationFrame(() => {
    if (!isFocusLost()) return;
    for (const testId of testIds) {
      const shown = findShown(testId);
      if (shown) return shown.focus();
    }
  });
}

/** The element that the user has just pressed; for an entry, which goes with its menu, the button that names it. */
export function findOpener(): Element | null {
  const pressed = document.activeElement;
  const menu = pressed?.closest('[role="menu"]');
  return menu ? document.getElementById(menu.getAttribute('aria-labelledby') ?? '') : pressed;
}

/** Gives a lost focus back to what has opened something, once that is closed. It may have been drawn anew meanwhile. */
export function returnFocusTo(opener: Element | null): void {
  requestAnimationFrame(() => {
    if (!(opener instanceof HTMLElement) || !isFocusLost()) return;
    const { testid } = opener.dataset;
    if (opener.isConnected) opener.focus();
    else if (testid) findShown(testid)?.focus();
  });
}
