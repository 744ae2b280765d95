/** A property of the document: where the shown page lets toasts begin, when that isn't below a header of the usual height. */
export const TOASTS_TOP = '--toasts-top';

const elementsAbove = new Set<HTMLElement>();

function placeToasts(): void {
  const { style } = document.documentElement;
  if (elementsAbove.size === 0) style.removeProperty(TOASTS_TOP);
  else {
    const bottoms = [...elementsAbove].map((element) => element.getBoundingClientRect().bottom);
    style.setProperty(TOASTS_TOP, `${Math.max(...bottoms)}px`);
  }
}

/** For a header with fields or tabs in it, or a question: a toast must not cover them. */
export function keepToastsBelow(element: HTMLElement | null): (() => void) | undefined {
  if (!element) return;
  const observer = new ResizeObserver(placeToasts);
  elementsAbove.add(element);
  observer.observe(element);
  return () => {
    observer.disconnect();
    elementsAbove.delete(element);
    placeToasts();
  };
}
