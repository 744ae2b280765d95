/** For `ref`: what is wider than its place can be scrolled by keyboard, and only then takes the focus. */
export function reachableScroller(element: HTMLElement | null): (() => void) | undefined {
  if (!element) return undefined;
  const check = () => {
    if (element.scrollWidth > element.clientWidth) element.tabIndex = 0;
    else element.removeAttribute('tabindex');
  };
  const observer = new ResizeObserver(check);
  observer.observe(element);
  // With them the text gets wider, its place doesn't.
  document.fonts.addEventListener('loadingdone', check);
  return () => {
    observer.disconnect();
    document.fonts.removeEventListener('loadingdone', check);
  };
}
