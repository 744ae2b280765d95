/*
 * Shows one drawn diagram in a dialog that can be zoomed by buttons or keys and dragged by
 * pointer. A single view state, a scale with an offset, says where the picture stands: the
 * buttons, keys and drag write it, and the image's transform, the percentage and the disabled
 * marks are read from it. Rounding and limits of the scale are left to `zoomTo` and `zoomByKey`. A
 * drag runs from pointer down through the moves to release or cancel, and keeps its starting point
 * in a ref between those events.
 */
import { RotateCcw, X, ZoomIn, ZoomOut } from 'lucide-react';
import { type PointerEvent, type ReactNode, useRef, useState } from 'react';
import { Dialog, DialogContent, DialogTitle } from '../../design/dialog';
import { IconButton } from '../../design/icon_button';
import { type BilingualText, useInLocale } from '../../texts/bilingual_text';
import {
  CENTRED,
  type DiagramView,
  MAX_SCALE,
  MIN_SCALE,
  ZOOM_STEP,
  zoomByKey,
  zoomTo,
} from './diagram_zoom';
import type { SvgPicture } from './svg_picture';

interface ControlProps {
  testId: string;
  label: BilingualText;
  /** It keeps the focus, and with it the keys of the viewer. */
  'aria-disabled'?: boolean;
  onClick(): void;
  children: ReactNode;
}

/**
 * The label in the reader's language becomes the button's tip, and `rest` hands on the click
 * handler and `aria-disabled`. That attribute alone stops no click in the browser, so the limits
 * rest on the clamp in `zoomTo`: a step up from 5 asks for 5.25 and gets 5.
 */
function Control({ testId, label, children, ...rest }: ControlProps) {
  const name = useInLocale()(label);
  return (
    <IconButton variant="ghost" size="icon-sm" testid={testId} tip={name} {...rest}>
      {children}
    </IconButton>
  );
}

interface DiagramLightboxProps {
  picture: SvgPicture;
  title: string;
  /**
   * The parent has to unmount the lightbox here, as the dialog inside is rendered open for as long
   * as it exists.
   */
  onClose(): void;
}

/** A diagram over the whole window, to zoom into and drag about. */
export function DiagramLightbox({ picture, title, onClose }: DiagramLightboxProps) {
  const inLocale = useInLocale();
  const [view, setView] = useState<DiagramView>(CENTRED);
  const panel = useRef<HTMLDivElement>(null);
  // Where the pointer went down and the view at that moment, or null while nothing is dragged.
  // Changing it needs no new render, hence a ref and not state.
  const drag = useRef<{ pointer: { x: number; y: number }; from: DiagramView } | null>(null);
  const resetLabel = inLocale({ zh: '重置缩放 · Reset zoom', en: 'Reset zoom' });
  // Steps from the current state, not from the rendered one, so two quick clicks at 1 add up to
  // 1.5. Stepping from 1.25 down to 1 also drops the offset, since `zoomTo` then answers
  // `CENTRED`.
  const zoomBy = (step: number) => setView((current) => zoomTo(current, current.scale + step));

  const startDrag = (event: PointerEvent<HTMLElement>) => {
    // Only the main button drags; the others keep what the browser does with them.
    if (event.button !== 0) return;
    drag.current = { pointer: { x: event.clientX, y: event.clientY }, from: view };
    // With the pointer captured, moves and the release still arrive here when it leaves the
    // viewport. Without that, a release outside would leave the drag running.
    event.currentTarget.setPointerCapture(event.pointerId);
  };
  const moveDrag = ({ clientX, clientY }: PointerEvent) => {
    // Moves also arrive while the pointer merely hovers.
    if (!drag.current) return;
    // Read before the state update, because the updater may run after `endDrag` has emptied the
    // ref.
    const { pointer, from } = drag.current;
    // Measured from the start of the drag, so no error adds up over many moves: pressed at 100
    // with an offset of 10, a pointer at 130 gives 10 + 130 - 100 = 40. The scale comes from the
    // current view, so a zoom by key during the drag isn't undone. As the transform translates
    // outside the scaling, the picture follows the pointer pixel for pixel at every scale.
    setView((current) => ({ ...current, x: from.x + clientX - pointer.x, y: from.y + clientY - pointer.y }));
  };
  const endDrag = () => {
    drag.current = null;
  };

  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent
        className="diagram-lightbox"
        data-testid="diagram-lightbox-overlay"
        showCloseButton={false}
        aria-describedby={undefined}
        onOpenAutoFocus={(event) => {
          // On a button its tooltip would open, and take the first Escape.
          event.preventDefault();
          // The panel takes the focus instead, by its `tabIndex` of -1, so that key presses bubble
          // from it to the handler below.
          panel.current?.focus();
        }}
        onClick={(event) => event.target === event.currentTarget && onClose()}
        onKeyDown={(event) => {
          const next = zoomByKey(view, event.key);
          // Keys that mean nothing here, Escape among them, pass on untouched, as do combinations
          // with Ctrl or Cmd, such as the browser's own page zoom. Shift isn't ruled out, because
          // many keyboards need it for a plus sign.
          if (!next || event.metaKey || event.ctrlKey) return;
          event.preventDefault();
          setView(next);
        }}
      >
        <div
          ref={panel}
          tabIndex={-1}
          className="diagram-lightbox-panel"
          data-testid="diagram-lightbox-content"
        >
          <header>
            <DialogTitle>{title}</DialogTitle>
            <Control
              testId="diagram-lightbox-close"
              label={{ zh: '关闭 · Close', en: 'Close' }}
              onClick={onClose}
            >
              <X aria-hidden />
            </Control>
          </header>
          <section
            data-testid="diagram-lightbox-viewport"
            aria-label={inLocale({ zh: '图表视口 · Diagram Viewport', en: 'Diagram' })}
            data-zoomed={view.scale > 1 || undefined}
            onPointerDown={startDrag}
            onPointerMove={moveDrag}
            onPointerUp={endDrag}
            onPointerCancel={endDrag}
          >
            <img
              className="diagram-lightbox-image"
              data-testid="diagram-lightbox-svg"
              src={picture.src}
              width={picture.width}
              height={picture.height}
              alt={title}
              draggable={false}
              style={{ transform: `translate(${view.x}px, ${view.y}px) scale(${view.scale})` }}
            />
          </section>
          <footer data-testid="diagram-lightbox-toolbar">
            <Control
              testId="diagram-zoom-out"
              label={{ zh: '缩小 · Zoom out', en: 'Zoom out' }}
              aria-disabled={view.scale <= MIN_SCALE}
              onClick={() => zoomBy(-ZOOM_STEP)}
            >
              <ZoomOut aria-hidden />
            </Control>
            <button
              type="button"
              className="diagram-lightbox-percent"
              data-testid="diagram-zoom-percent"
              aria-label={resetLabel}
              title={resetLabel}
              onClick={() => setView(CENTRED)}
            >
              {Math.round(view.scale * 100)}%
            </button>
            <Control
              testId="diagram-zoom-in"
              label={{ zh: '放大 · Zoom in', en: 'Zoom in' }}
              aria-disabled={view.scale >= MAX_SCALE}
              onClick={() => zoomBy(ZOOM_STEP)}
            >
              <ZoomIn aria-hidden />
            </Control>
            <Control
              testId="diagram-zoom-reset"
              label={{ zh: '重置 · Reset', en: 'Reset' }}
              onClick={() => setView(CENTRED)}
            >
              <RotateCcw aria-hidden />
            </Control>
          </footer>
        </div>
      </DialogContent>
    </Dialog>
  );
}
