/**
 * A button that hides or shows a panel often goes with it. If the focus went along, it is given to the first of the
 * named elements that is there: what does the opposite.
 */
export function handFocusTo(...testIds: string[]): void {
  requestAnimationFrame(() => {
    const focused = document.activeElement;
    // What has just been hidden keeps the focus for a moment.
    if (focused && focused !== document.body && focused.checkVisibility()) return;
    for (const testId of testIds) {
      const found = document.querySelectorAll<HTMLElement>(`[data-testid="${testId}"]`);
      const shown = [...found].find((element) => element.checkVisibility() && !element.closest('[inert]'));
      if (shown) return shown.focus();
    }
  });
}
