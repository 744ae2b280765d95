import { cancelScrollAnchorHold, isScrollAnchorActive } from '../../design/collapsible/scroll_anchor';
import { ReadingPlace } from './reading_place';
import { findRows, type RowRange, rowsWithin, stackRows, type VirtualItem } from './row_layout';

/** As near to its end as this the list counts as being there. */
const BOTTOM_DISTANCE = 48;
const NEAR_TOP = 80;
const ASSUMED_VIEWPORT = 600;
/** Drawn beyond the view on either side: a few long answers, or many short ones. */
const OVERSCAN = 600;
/** Smaller changes of a height would only make the view tremble. */
const LEAST_CHANGE = 0.5;
const LEAST_ROW = 20;
/** Of longer selections only the messages at the ends stay in the page. */
const MOST_SELECTED = 100;
const SMOOTH_SCROLL_MS = 600;

export interface VirtualRowOptions<Item> {
  /** The height of a row that hasn't been measured yet. */
  estimateSize(item: Item): number;
  /** The user has scrolled up to the beginning; asked again with every further step. */
  onLoadEarlier?(): void;
  /** The messages don't fill the view, so nobody can scroll up to earlier ones, or all of them were selected. */
  onUnfilled?(): void;
  /** Earlier items are still to be read. */
  hasMore?: boolean;
}

interface ScrollTarget {
  align?: 'start' | 'center' | 'end';
  /** How much further to scroll. */
  offset?: number;
}

/** The ends of the selection, to compare them with those of a later one. */
export function readSelected() {
  const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection() ?? {};
  return [anchorNode, anchorOffset, focusNode, focusOffset];
}

/** A message that has its place in the view, whatever is laid out anew around it. */
interface HeldRow {
  key: string;
  /** Its distance from the top of the view. */
  topFor(height: number): number;
}

/**
 * Lays out the messages of a long conversation and keeps the scroll position right. Only the rows in view and those
 * that are selected exist in the page; the latest message, the tail, stands below them and always does.
 *
 * The list either follows its end, until the user scrolls up, or the first thing in view stays where it is,
 * whatever comes, goes or grows above it. Both are done before the page is painted: a change of the layout has
 * the list drawn anew, and after each drawing `settle` corrects the position.
 */
export class ChatVirtualizer<Item extends { id: string }> {
  isAtBottom = true;
  /** Room below the last message, so that one near the end can stand at the top. */
  bottomSpacerHeight = 0;

  private items: readonly Item[] = [];
  private indexes: ReadonlyMap<string, number> = new Map();
  /** Made anew when it is needed after a change. */
  private offsets: Float64Array | undefined;
  private drawnItems: readonly VirtualItem[] = [];
  /** By message, also of those that are out of view. */
  private readonly sizes = new Map<string, number>();

  private container: HTMLElement | null = null;
  private scrollTop = 0;
  private viewportHeight = ASSUMED_VIEWPORT;
  private zoom = window.devicePixelRatio;
  private isDragging = false;
  /** The list doesn't run away under a pressed pointer, nor with what the user has selected. */
  private isPressed = false;
  private selectedAtPress = readSelected();
  private hasSelected = false;
  /** In this list; without any, the place of the last click, from which a click with Shift selects. */
  private selected: Range | null = null;
  private smoothScroll: ReturnType<typeof setTimeout> | undefined;
  /** The user has scrolled up, with the event still to come. */
  private isLeavingEnd = false;
  private held: HeldRow | null = null;
  private readonly reading = new ReadingPlace();
  /** The items that didn't fill the view when earlier ones were asked for: where none come, nothing is asked again. */
  private unfilledItems: readonly Item[] | undefined;
  /** Waits for all that is still to be read. */
  private whenRead: (() => void) | undefined;

  /** The messages that exist in the page, the tail included. */
  private readonly elements = new Map<string, Element>();
  private readonly unmeasured = new Set<string>();
  private readonly observer = new ResizeObserver((entries) => this.takeSizes(entries));
  private readonly listeners = new Set<() => void>();
  private version = 0;

  constructor(public options: VirtualRowOptions<Item>) {}

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  /** Grows with everything that the list has to draw. */
  readonly getVersion = (): number => this.version;

  /** The rows to draw; the very same list as long as nothing about them changes. */
  get virtualItems(): readonly VirtualItem[] {
    const offsets = this.currentOffsets();
    const items = this.findDrawn().flatMap((index): VirtualItem[] => {
      const [start = 0, end = 0] = offsets.subarray(index, index + 2);
      const key = this.items[index]?.id;
      return key === undefined ? [] : [{ index, key, start, size: end - start, end }];
    });
    const isSame = (item: VirtualItem, place: number) => {
      const drawn = this.drawnItems[place];
      return drawn?.key === item.key && drawn.start === item.start && drawn.end === item.end;
    };
    if (items.length !== this.drawnItems.length || !items.every(isSame)) this.drawnItems = items;
    return this.drawnItems;
  }

  /** From the first to the last message of which something is selected; an index behind the last row means the tail. */
  get selectedRows(): RowRange | undefined {
    const { selected, container } = this;
    if (!selected || !container) return undefined;
    const indexOf = (node: Node, otherwise: number) => {
      const element = node instanceof Element ? node : node.parentElement;
      const key = element?.closest('[data-message-id]')?.getAttribute('data-message-id') ?? '';
      return this.elements.get(key)?.contains(node)
        ? (this.indexes.get(key) ?? this.items.length)
        : otherwise;
    };
    const first = indexOf(selected.startContainer, 0);
    return { first, last: selected.collapsed ? first : indexOf(selected.endContainer, this.items.length) };
  }

  /** The height of all rows together. */
  get totalSize(): number {
    return this.currentOffsets().at(-1) ?? 0;
  }

  /** The messages above the tail. Call it while drawing, before reading the rows. */
  setItems(items: readonly Item[]): void {
    this.isLeavingEnd =
      this.isAtBottom && (this.container?.scrollTop ?? 0) < this.scrollTop && this.distanceToEnd() >= 1;
    const isSame =
      items.length === this.items.length && items.every((item, index) => item === this.items[index]);
    if (isSame) return;
    this.layOutAnew(() => {
      this.items = items;
      this.indexes = new Map(items.map(({ id }, index) => [id, index]));
    });
  }

  /** For the `ref` of each row and of the tail, which carry their message's id as `data-message-id`. */
  readonly measureElement = (element: HTMLElement | null): (() => void) | undefined => {
    const key = element?.dataset.messageId;
    if (!element || key === undefined) return undefined;
    this.elements.set(key, element);
    this.unmeasured.add(key);
    this.observer.observe(element);
    return () => {
      this.observer.unobserve(element);
      if (this.elements.get(key) === element) this.elements.delete(key);
    };
  };

  /** Takes over the scroll position of an element until the returned function is called. */
  connect(container: HTMLElement): () => void {
    this.container = container;
    const { overflowAnchor } = container.style;
    container.style.overflowAnchor = 'none';
    this.observer.observe(container);
    const listening = new AbortController();
    const options = { passive: true, signal: listening.signal };
    const release = () => {
      this.setDraggingScrollbar(false);
      this.setPressed(false);
    };
    container.addEventListener('scroll', () => this.handleScroll(), options);
    container.addEventListener('scrollend', () => this.finishSmoothScroll(), options);
    container.addEventListener('wheel', ({ deltaY }) => this.handleWheel(deltaY), options);
    container.addEventListener(
      'pointerdown',
      ({ target, offsetX, button }) => {
        if (target === container && offsetX >= container.clientWidth) this.setDraggingScrollbar(true);
        else if (button === 0) this.setPressed(true);
      },
      options,
    );
    window.addEventListener('pointerup', release, options);
    window.addEventListener('pointercancel', release, options);
    document.addEventListener('selectionchange', () => this.followSelection(), options);
    // After everybody who keeps the focus, and with it the selection, where it is or gives it to another place.
    window.addEventListener('mousedown', (event) => this.selectFromLastClick(event), options);
    window.addEventListener('click', (event) => this.noteClick(event), options);
    return () => {
      listening.abort();
      this.observer.unobserve(container);
      this.endSmoothScroll();
      this.isPressed = false;
      container.style.overflowAnchor = overflowAnchor;
      this.container = null;
    };
  }

  /** Call it after every drawing of the list, before the page is painted. */
  settle(): void {
    if (!this.container) return;
    let hasChanged = false;
    for (const key of this.unmeasured) {
      const height = this.elements.get(key)?.getBoundingClientRect().height ?? 0;
      if (this.storeSize(key, height)) hasChanged = true;
    }
    this.unmeasured.clear();
    // Drawing can make the list shorter for a moment, by a low estimate or because a part with the focus goes before
    // another one comes. The browser then moves the view up. The user didn't.
    if (this.isAtBottom && !this.isLeavingEnd) this.scrollTop = this.container.scrollTop;
    if (hasChanged) {
      this.layOutAnew();
      this.redraw();
    } else this.placeView();
  }

  /** A conversation has been opened: shows its end. */
  resetForSession(): void {
    this.isDragging = false;
    this.whenRead = undefined;
    this.selected = null;
    this.scrollToBottom();
  }

  selectAll(): void {
    if (this.container) getSelection()?.selectAllChildren(this.container);
    // The browser tells of it later, maybe only after the keys that copy.
    this.followSelection();
    this.readAll(() => {});
  }

  /** Asks for earlier messages until none are left; after a failure nothing waits for them any more. */
  readAll(whenRead: () => void): void {
    this.whenRead = whenRead;
    this.unfilledItems = undefined;
    this.fillView();
  }

  scrollToBottom(isSmooth = false): void {
    cancelScrollAnchorHold(); // A card that has just been opened has no say in this.
    this.endSmoothScroll();
    this.held = null;
    this.hasSelected = false;
    this.isAtBottom = true;
    this.bottomSpacerHeight = 0;
    if (isSmooth && this.container) {
      // Earlier scrolling, with the event still to come, is no step away from the end.
      this.scrollTop = this.container.scrollTop;
      this.awaitSmoothScroll(this.container);
      this.container.scrollTo({ top: this.container.scrollHeight, behavior: 'smooth' });
    }
    this.redraw();
  }

  /** The user goes up while the list is still on its way to the end. */
  leaveWayToEnd(): void {
    if (this.smoothScroll === undefined) return;
    this.endSmoothScroll();
    this.setAtBottom(false);
  }

  /** Scrolls a message into its place; an index behind the last row means the tail. */
  scrollToIndex(index: number, target?: ScrollTarget): void {
    const tailKey = [...this.elements.keys()].find((key) => !this.indexes.has(key));
    const key = index < 0 ? undefined : (this.items[index]?.id ?? tailKey);
    if (key !== undefined) this.scrollToKey(key, target);
  }

  scrollToKey(key: string, { align = 'start', offset = 0 }: ScrollTarget = {}): void {
    const index = this.indexes.get(key);
    if (this.isDragging || (index === undefined && !this.elements.has(key))) return;
    const roomBeside = (height: number) => this.viewportHeight - Math.max(LEAST_ROW, height);
    const share = { start: 0, center: 0.5, end: 1 }[align];
    const topFor = (height: number) => share * roomBeside(height) - offset;
    const [start = this.totalSize, end = start] =
      index === undefined ? [] : this.currentOffsets().subarray(index, index + 2);
    const height = this.sizes.get(key) ?? end - start;
    cancelScrollAnchorHold();
    this.endSmoothScroll();
    this.isAtBottom = false;
    this.bottomSpacerHeight = align === 'start' ? Math.max(0, roomBeside(height)) : 0;
    this.held = { key, topFor };
    this.reading.forget();
    this.scrollTop = Math.max(0, start - topFor(height));
    this.redraw();
  }

  private setDraggingScrollbar(isDragging: boolean): void {
    if (isDragging === this.isDragging || !this.container) return;
    this.isDragging = isDragging;
    this.held = null;
    this.endSmoothScroll();
    this.setAtBottom(!isDragging && this.distanceToEnd() <= BOTTOM_DISTANCE);
    if (!isDragging && this.container.scrollTop < NEAR_TOP) this.options.onLoadEarlier?.();
  }

  private setPressed(isPressed: boolean): void {
    if (isPressed === this.isPressed || !this.container) return;
    this.isPressed = isPressed;
    const selected = readSelected();
    // An earlier selection holds nothing up when a button is pressed.
    const isNew = selected.some((end, index) => end !== this.selectedAtPress[index]);
    this.selectedAtPress = selected;
    this.hasSelected = !isPressed && isNew && this.isAtBottom && this.isSelected();
    if (isPressed) this.readPosition();
    else this.placeView();
  }

  private followSelection(): void {
    const selection = getSelection();
    const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
    if (range && this.container && range.intersectsNode(this.container)) this.selected = range;
    else if (this.selected && !this.selected.collapsed) this.selected = null;
    else return;
    this.drawMissing();
  }

  private noteClick({ target, clientX, clientY }: MouseEvent): void {
    if (!(target instanceof Node) || !this.container?.contains(target) || this.isSelected()) return;
    this.selected = document.caretRangeFromPoint(clientX, clientY);
  }

  private selectFromLastClick({ target, shiftKey, defaultPrevented }: MouseEvent): void {
    if (!shiftKey || defaultPrevented || !this.selected?.collapsed) return;
    if (!(target instanceof Node) || !this.container?.contains(target)) return;
    getSelection()?.collapse(this.selected.startContainer, this.selected.startOffset);
  }

  private isSelected(): boolean {
    const selection = getSelection();
    const { container } = this;
    return Boolean(selection && !selection.isCollapsed && container?.contains(selection.anchorNode));
  }

  private handleScroll(): void {
    if (!this.container) return;
    this.keepReading();
    const moved = this.container.scrollTop - this.scrollTop;
    const distance = this.distanceToEnd();
    this.readPosition();
    // The browser moves the view along with the zoom.
    const isZoomed = this.zoom !== window.devicePixelRatio;
    this.zoom = window.devicePixelRatio;
    const isUserScrolling = this.smoothScroll === undefined && !isZoomed;
    if (isUserScrolling && moved < 0 && distance >= 1) {
      // Even a small step upwards is a wish to stay there.
      this.setAtBottom(false);
    } else if (isUserScrolling && moved > 0 && distance <= BOTTOM_DISTANCE && !this.isDragging) {
      this.bottomSpacerHeight = 0;
      this.setAtBottom(true);
    }
    if (moved < 0 && this.scrollTop < NEAR_TOP && !this.isDragging) this.options.onLoadEarlier?.();
  }

  private handleWheel(deltaY: number): void {
    if (deltaY >= 0 || !this.container) return;
    this.leaveWayToEnd();
    // At its beginning, or too short to scroll, the list tells of no scrolling.
    if (this.container.scrollTop === 0) this.options.onLoadEarlier?.();
  }

  private takeSizes(entries: readonly ResizeObserverEntry[]): void {
    let hasChanged = false;
    for (const { target, borderBoxSize } of entries) {
      const key = target === this.container ? null : target.getAttribute('data-message-id');
      if (key !== null && this.storeSize(key, borderBoxSize[0]?.blockSize ?? 0)) hasChanged = true;
    }
    if (hasChanged) {
      this.layOutAnew();
      this.redraw();
    } else this.placeView();
  }

  /** Answers whether the rows have to move. The tail's height is kept for the time when it is a row. */
  private storeSize(key: string, height: number): boolean {
    if (height <= 0 || Math.abs(height - (this.sizes.get(key) ?? 0)) < LEAST_CHANGE) return false;
    this.sizes.set(key, height);
    return this.indexes.has(key);
  }

  private layOutAnew(change?: () => void): void {
    this.holdView();
    const start = this.startOfHeld();
    change?.();
    this.offsets = undefined;
    // The held message has to be among the rows that are drawn next.
    if (start !== undefined) this.scrollTop += (this.startOfHeld() ?? start) - start;
  }

  private redraw(): void {
    this.version += 1;
    for (const listener of this.listeners) listener();
  }

  private isFollowing(): boolean {
    return this.isAtBottom && !this.isPressed && !this.hasSelected;
  }

  /** Whether nothing else decides about the position. */
  private isReading(): boolean {
    const isMoving = this.isFollowing() || this.isDragging || this.smoothScroll !== undefined;
    return !isMoving && !isScrollAnchorActive();
  }

  private findFirstInView(viewTop: number): { key: string; element: Element; top: number } | undefined {
    let first: { key: string; element: Element; top: number } | undefined;
    for (const [key, element] of this.elements) {
      const { top, bottom } = element.getBoundingClientRect();
      if (bottom > viewTop + 1 && top < (first?.top ?? Number.POSITIVE_INFINITY))
        first = { key, element, top };
    }
    return first;
  }

  /** Remembers where the first message in view stands: what is read may be drawn anew, as another element. */
  private holdView(): void {
    if (!this.container || this.held || !this.isReading()) return;
    const viewTop = this.container.getBoundingClientRect().top;
    const first = this.findFirstInView(viewTop);
    if (first) this.held = { key: first.key, topFor: () => first.top - viewTop };
  }

  /** Scrolls by as much as what is read was moved. Answers whether it is still there. */
  private keepReading(): boolean {
    const shift = this.container && this.isReading() ? this.reading.getShift(this.container) : undefined;
    if (this.container && shift && Math.abs(shift) >= LEAST_CHANGE) {
      this.container.scrollTop += shift;
      this.scrollTop += shift; // No step of the user's.
    }
    return shift !== undefined;
  }

  /** Puts the view where it belongs in the new layout. */
  private placeView(): void {
    const { container, held } = this;
    if (!container) return;
    // Somebody may have scrolled already, with the event still to come.
    if (this.isAtBottom) this.handleScroll();
    this.hasSelected &&= this.isSelected();
    if (this.hasSelected && this.distanceToEnd() >= 1) this.setAtBottom(false);
    this.held = null;
    if (isScrollAnchorActive()) {
      // A card that opens or closes keeps its own place, and may have left the end by that.
      this.setAtBottom(this.distanceToEnd() <= BOTTOM_DISTANCE);
    } else if (!this.isDragging && this.smoothScroll === undefined) {
      const place = held && this.elements.get(held.key)?.getBoundingClientRect();
      if (this.isFollowing()) container.scrollTop = container.scrollHeight;
      else if (!this.keepReading() && held && place) {
        const offset = place.top - container.getBoundingClientRect().top - held.topFor(place.height);
        if (Math.abs(offset) >= LEAST_CHANGE) container.scrollTop += offset;
      }
      if (held && this.bottomSpacerHeight === 0 && this.distanceToEnd() < 1) this.setAtBottom(true);
    }
    this.readPosition();
    this.fillView();
  }

  private fillView(): void {
    const { container, items, options, whenRead } = this;
    if (!options.hasMore) {
      this.whenRead = undefined;
      whenRead?.();
    }
    if (!container || !options.onUnfilled) return;
    if (items === this.unfilledItems) {
      this.whenRead = undefined;
      return;
    }
    // Hidden, it has no height.
    const isFilled = container.clientHeight === 0 || container.scrollHeight > container.clientHeight;
    if (isFilled && !whenRead) return;
    this.unfilledItems = items;
    options.onUnfilled();
  }

  private readPosition(): void {
    if (!this.container) return;
    this.scrollTop = this.container.scrollTop;
    this.viewportHeight = this.container.clientHeight || ASSUMED_VIEWPORT;
    const { top } = this.container.getBoundingClientRect();
    const read = this.isReading() ? this.findFirstInView(top) : undefined;
    if (read) this.reading.remember(read.element, this.container);
    else this.reading.forget();
    this.drawMissing();
  }

  private drawMissing(): void {
    const drawn = this.drawnItems;
    if (this.virtualItems !== drawn) this.redraw();
  }

  private distanceToEnd(): number {
    if (!this.container) return 0;
    const { scrollHeight, scrollTop, clientHeight } = this.container;
    return scrollHeight - scrollTop - clientHeight;
  }

  private setAtBottom(isAtBottom: boolean): void {
    if (isAtBottom === this.isAtBottom) return;
    this.isAtBottom = isAtBottom;
    this.hasSelected = false;
    this.redraw();
  }

  /** The browser tells when it is there, unless it has no way to go. */
  private awaitSmoothScroll(container: HTMLElement): void {
    const { scrollTop } = container;
    this.smoothScroll = setTimeout(() => {
      // A slow computer is still on its way. Put at the end now, it would come back, as if the user had scrolled up.
      if (container.scrollTop !== scrollTop) this.awaitSmoothScroll(container);
      else this.finishSmoothScroll();
    }, SMOOTH_SCROLL_MS);
  }

  /** The end may have moved on meanwhile. */
  private finishSmoothScroll(): void {
    if (this.smoothScroll === undefined) return;
    this.endSmoothScroll();
    this.placeView();
  }

  private endSmoothScroll(): void {
    clearTimeout(this.smoothScroll);
    this.smoothScroll = undefined;
  }

  private startOfHeld(): number | undefined {
    if (!this.held) return undefined;
    const index = this.indexes.get(this.held.key);
    return index === undefined ? this.totalSize : this.currentOffsets()[index];
  }

  private currentOffsets(): Float64Array {
    this.offsets ??= stackRows(
      this.items.map((item) => this.sizes.get(item.id) ?? this.options.estimateSize(item)),
    );
    return this.offsets;
  }

  private findDrawn(): number[] {
    const selected = this.selectedRows;
    if (!selected) return rowsWithin(this.findRange());
    const { first, last } = selected;
    // Messages that come while all is read would be drawn only to go again.
    const isLong = last - first >= MOST_SELECTED || this.whenRead;
    const ends = isLong ? [first, last] : rowsWithin(selected);
    return [...new Set([...rowsWithin(this.findRange()), ...ends])].toSorted((one, other) => one - other);
  }

  private findRange(): RowRange {
    // While the list follows its end, the position is still to come.
    const isFollowing = this.isFollowing() && this.smoothScroll === undefined;
    const top = isFollowing ? this.totalSize - this.viewportHeight : this.scrollTop;
    return findRows(this.currentOffsets(), top - OVERSCAN, top + this.viewportHeight + OVERSCAN);
  }
}
