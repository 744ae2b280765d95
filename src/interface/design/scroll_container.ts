/** The nearest element around this one that scrolls up and down; nothing where only the page does. */
export function scrollContainerOf(element: Element): HTMLElement | null {
  for (
    let parent = element.parentElement;
    parent && parent !== document.body;
    parent = parent.parentElement
  ) {
    if (/^(?:auto|scroll)$/.test(getComputedStyle(parent).overflowY)) return parent;
  }
  return null;
}
