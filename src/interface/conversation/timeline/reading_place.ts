/** The blocks of a message's texts, and its other parts. */
const BLOCKS = '.markdown > *, [data-item]:not(:has(.markdown))';

/** The place of an element in what a container scrolls. */
const placeOf = (element: Element, container: Element): number =>
  element.getBoundingClientRect().top - container.getBoundingClientRect().top + container.scrollTop;

/**
 * The block that the user is reading: the first one in view. A picture above it may load inside the same message, which
 * then still begins where it did.
 */
export class ReadingPlace {
  private block: Element | null = null;
  private place = 0;

  /** `row` is the first message in view. */
  remember(row: Element, container: Element): void {
    const view = container.getBoundingClientRect();
    const blocks = [...row.querySelectorAll(BLOCKS)]
      .map((element) => ({ element, box: element.getBoundingClientRect() }))
      .filter(({ box }) => box.bottom > view.top + 1 && box.top < view.bottom);
    // A block that is half out of view may be the very picture.
    const read = blocks.find(({ box }) => box.top >= view.top) ?? blocks[0];
    this.block = read?.element ?? row;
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
