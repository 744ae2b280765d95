/** A property of the document: where the header of the shown page ends, when it isn't as high as usual. */
export const TOASTS_TOP = '--toasts-top';

/** For a header with fields or tabs in it, which a toast must not cover. */
export function keepToastsBelow(header: HTMLElement | null): (() => void) | undefined {
  if (!header) return;
  const { style } = document.documentElement;
  const observer = new ResizeObserver(() =>
    style.setProperty(TOASTS_TOP, `${header.getBoundingClientRect().bottom}px`),
  );
  observer.observe(header);
  return () => {
    observer.disconnect();
    style.removeProperty(TOASTS_TOP);
  };
}
