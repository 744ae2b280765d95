/*
 * Draws the edge of a side panel as a button that resizes it or, while the panel is collapsed, as
 * one that brings it back. A press starts a drag that is followed on the window; its travel
 * becomes growth, and growth a requested width, which is either stored within the limits or
 * collapses the panel. The arrow keys go through the same request. One ref holds the way to end
 * the running drag, so no second one can start beside it.
 */
import { ChevronRight } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react';
import { handFocusTo } from '../../design/focus_handover';
import { mergeClasses } from '../../design/merge_classes';
import { useShellTexts } from '../shell_texts';
import { followPress } from './follow_press';
import { panelSizes } from './panel_sizes';

const KEYBOARD_STEP = 16;

export interface PanelResizerProps {
  panelId: string;
  /** The edge of the panel on which the handle sits; the panel has to be positioned. */
  side: 'left' | 'right';
  defaultWidth: number;
  minWidth?: number;
  maxWidth?: number;
  /** A width below it collapses the panel instead. */
  collapseThreshold?: number;
  /** Shows the button that brings the panel back. */
  collapsed?: boolean;
  /**
   * Takes the place of the default, which records the collapse in the shared panel sizes; that
   * record is then up to the caller. The same holds for `onExpand`.
   */
  onCollapse?: () => void;
  onExpand?: () => void;
  onDraggingChange?: (isDragging: boolean) => void;
}

/**
 * Sets the cursor for the whole page and prevents text selection. The answer restores the inline
 * styles found at the call, so a second hold must not begin before the first is released.
 */
function holdCursor(): () => void {
  const { style } = document.body;
  const { cursor, userSelect } = style;
  style.cursor = 'col-resize';
  style.userSelect = 'none';
  return () => {
    style.cursor = cursor;
    style.userSelect = userSelect;
  };
}

export function PanelResizer({
  panelId,
  side,
  defaultWidth,
  minWidth = 180,
  maxWidth = 720,
  collapseThreshold = 130,
  collapsed = false,
  onCollapse = () => panelSizes.setPanelCollapsed(panelId, true),
  onExpand = () => panelSizes.expandPanel(panelId),
  onDraggingChange,
}: PanelResizerProps) {
  const expandId = `panel-expand-${panelId}`;
  const resizerId = `panel-resizer-${panelId}`;
  // Once `collapsed` is true the handle is replaced by the expand button, and a removed element
  // can't keep the focus, so it is handed on. Expanding does the same the other way round.
  const collapse = () => {
    onCollapse();
    handFocusTo(expandId, 'sidebar-panel-toggle');
  };
  const expand = () => {
    onExpand();
    handFocusTo(resizerId);
  };
  const texts = useShellTexts();
  const [isDragging, setDragging] = useState(false);
  // Set while a drag runs, null otherwise. As a ref it shows listeners from an earlier render the
  // present value.
  const endDrag = useRef<() => void>(null);
  // A panel that goes away during a drag would otherwise leave the window's listeners and the held
  // cursor behind.
  useEffect(() => () => endDrag.current?.(), []);

  // Turns travel into growth: on a left edge, 40 pixels to the left are a travel of -40 and a
  // growth of 40.
  const outwards = side === 'right' ? 1 : -1;
  // Read at the moment of use and not while rendering, so quick key presses add up.
  const currentWidth = () => panelSizes.getPanelWidth(panelId, defaultWidth);

  function requestWidth(width: number): void {
    // With the default limits, 150 is stored as 180, while 129 collapses the panel and leaves the
    // stored width as it was.
    if (width >= collapseThreshold) {
      panelSizes.setPanelWidth(panelId, width, minWidth, maxWidth);
    } else {
      // Ends the drag first, so that later moves of the same press can't resize a collapsed panel.
      endDrag.current?.();
      collapse();
    }
  }

  /** Both the pointer's and the mouse's press arrive here; the first one counts. */
  function startDrag(event: MouseEvent, onMove: (growth: number) => void, onEnd?: () => void): boolean {
    if (event.button !== 0) return false;
    // Comes before the check for a running drag, so that a refused second press is also kept from
    // its default, such as selecting text.
    event.preventDefault();
    if (endDrag.current) return false;
    endDrag.current = followPress(
      window,
      event,
      (travel) => onMove(travel * outwards),
      () => {
        endDrag.current = null;
        onEnd?.();
      },
    );
    return true;
  }

  function startResize(event: MouseEvent): void {
    // Taken once, because travel is counted from the press: from 260, moves to 30 and then 50 give
    // 290 and 310, not 340.
    const startWidth = currentWidth();
    // Does nothing until the press is accepted. Holding the cursor earlier would let a refused
    // press overwrite it.
    let releaseCursor = () => {};
    const hasStarted = startDrag(
      event,
      (growth) => requestWidth(startWidth + growth),
      () => {
        releaseCursor();
        setDragging(false);
        onDraggingChange?.(false);
      },
    );
    if (!hasStarted) return;
    releaseCursor = holdCursor();
    setDragging(true);
    onDraggingChange?.(true);
  }

  // A press that moves too little ends without effect here; expanding is then left to the click.
  function startExpand(event: MouseEvent): void {
    startDrag(event, (growth) => {
      if (growth <= minWidth / 2) return;
      // Ends the drag before expanding, so that further moves can't call `onExpand` again.
      endDrag.current?.();
      expand();
    });
  }

  function pressKey(event: KeyboardEvent): void {
    // The arrows move the edge, not the width: with the handle on the left edge, the left arrow
    // widens the panel.
    const steps: Record<string, number> = { ArrowRight: outwards, ArrowLeft: -outwards };
    const step = steps[event.key];
    // Other keys keep their usual effect, Tab among them.
    if (event.key !== 'Enter' && step === undefined) return;
    event.preventDefault();
    if (step === undefined) collapse();
    else requestWidth(currentWidth() + step * KEYBOARD_STEP);
  }

  if (collapsed) {
    return (
      <button
        type="button"
        aria-label={texts.showPanel}
        data-testid={expandId}
        data-desktop-no-drag
        onClick={(event) => {
          event.preventDefault();
          expand();
        }}
        onPointerDown={startExpand}
        onMouseDown={startExpand}
        className={mergeClasses(
          `absolute top-1/2 z-10 flex size-icon-md -translate-y-1/2 cursor-pointer touch-none items-center
           justify-center rounded-full border border-border/shade bg-card text-muted-foreground shadow-sm outline-none
           transition-colors hover:border-accent-border hover:text-foreground focus-visible:ring-2
           focus-visible:ring-ring`,
          side === 'right' ? 'right-0 translate-x-1/2' : 'left-0 -translate-x-1/2',
        )}
      >
        <ChevronRight aria-hidden className="size-icon-2xs" />
      </button>
    );
  }
  return (
    <button
      type="button"
      aria-label={texts.resizePanel}
      data-testid={resizerId}
      data-desktop-no-drag
      onPointerDown={startResize}
      onMouseDown={startResize}
      onKeyDown={pressKey}
      onDoubleClick={() => panelSizes.setPanelWidth(panelId, defaultWidth, minWidth, maxWidth)}
      className={mergeClasses(
        `group absolute inset-y-0 z-10 flex w-resize-handle cursor-col-resize touch-none justify-center outline-none`,
        side === 'right' ? 'right-0 translate-x-1/2' : 'left-0 -translate-x-1/2',
        { 'is-dragging': isDragging },
      )}
    >
      <span
        aria-hidden
        className="w-resize-line-active bg-transparent transition-colors group-hover:bg-border group-focus-visible:bg-ring group-[.is-dragging]:bg-ring"
      />
    </button>
  );
}
