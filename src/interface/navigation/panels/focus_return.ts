/**
 * An element that is switched off while it works loses the focus for good: the browser forgets it. Here it gets the
 * focus back as soon as it can have it, unless that is elsewhere by then.
 */
export function returnFocusToEnabled(): () => void {
  let lost: HTMLElement | null = null;
  const observer = new MutationObserver((changes) => {
    for (const { target } of changes) {
      const focused = document.activeElement;
      if (!(target instanceof HTMLElement)) continue;
      if (target.matches(':disabled')) {
        if (focused instanceof HTMLElement && target.contains(focused)) lost = focused;
      } else if (lost && target.contains(lost) && !lost.matches(':disabled')) {
        if (focused === document.body) lost.focus({ preventScroll: true });
        lost = null;
      }
    }
  });
  observer.observe(document, { subtree: true, attributeFilter: ['disabled'] });
  return () => observer.disconnect();
}
