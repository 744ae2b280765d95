/** The parts of a message, and the blocks of its texts. */
const BLOCKS = ['[data-item]', '.markdown > *'];

/** Where an element stands in what a container scrolls. */
const placeOf = (element: Element, container: Element): number =>
  element.getBoundingClientRect().top - container.getBoundingClientRect().top + container.scrollTop;

/**
 * What the user is reading: the first block in view. A picture above it may load inside the same message, which then
 * still begins where it did.
 */
export class ReadingPlace {
  private block: Element | null = null;
  private place = 0;

  /** `row` is the first message in view. */
  remember(row: Element, container: Element): void {
    const viewTop = container.getBoundingClientRect().top;
    const isInView = (element: Element) => element.getBoundingClientRect().bottom > viewTop + 1;
    this.block = BLOCKS.reduce(
      (outer, selector) => [...outer.querySelectorAll(selector)].find(isInView) ?? outer,
      row,
    );
    this.place = placeOf(this.block, container);
  }

  forget(): void {
    this.block = null;
  }

  /** How far the block has been moved by what changed around it; nothing when it is gone. */
  getShift(container: Element): number | undefined {
    return this.block?.isConnected ? placeOf(this.block, container) - this.place : undefined;
  }
}
