/*
 * Shows one image in a panel that can be zoomed, turned, panned and swiped, with a header and a
 * toolbar. Wheel, keys, pointer and toolbar all change one `Look`, mostly through `setView`, and
 * the `img` is drawn from its pan, zoom and rotation. The geometry itself comes from `image_view`;
 * this component turns events into calls of it. Which image is shown belongs to the parent:
 * `onStep` and `onShow` ask for another, and a new `entry.id` resets the look. A pointer gesture
 * runs from press through move to release, then click, sharing two refs whose order of clearing
 * matters.
 */
import { X } from 'lucide-react';
import {
  type KeyboardEvent,
  type PointerEvent,
  useEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { shortcutKeyOf } from '../../../shared/shortcut_key';
import { Button } from '../../design/button';
import { IconButton } from '../../design/icon_button';
import { formatErrorMessage } from '../../design/notify';
import { useMessages } from '../../texts/message_formatter';
import type { ImagePreviewEntry } from '../view_contexts';
import { ImageToolbar } from './image_toolbar';
import {
  type Drag,
  dragTo,
  type ImageView,
  isMoved,
  type Size,
  swipeStep,
  turn,
  viewportSize,
  WHOLE_IMAGE,
  ZOOM_STEP,
  zoomByWheel,
  zoomTo,
} from './image_view';

/** As image_preview.css has it. */
const HEADER_HEIGHT = 40;

/**
 * Kept outside the components so that its identity stays the same; React would unsubscribe and
 * subscribe again whenever it got a new function.
 */
const followResize = (listener: () => void) => {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
};

/**
 * Width and height are read as two snapshots because React compares snapshots by identity. One
 * snapshot returning a fresh object would seem changed at each check and render without end.
 */
function useWindowSize(): Size {
  const width = useSyncExternalStore(followResize, () => window.innerWidth);
  const height = useSyncExternalStore(followResize, () => window.innerHeight);
  return { width, height };
}

/**
 * All that belongs to one image, kept together with its id so that a single `setLook` resets the
 * whole of it.
 */
interface Look {
  entryId: string;
  view: ImageView;
  naturalSize?: Size;
  isBroken: boolean;
  problem: string;
}

/**
 * Leaves out `naturalSize`, which is unknown until the image has loaded.
 */
const firstLook = (entryId: string): Look => ({ entryId, view: WHOLE_IMAGE, isBroken: false, problem: '' });

/**
 * `place.index` counts from zero. `onStep` takes a distance from the present image, `onShow` an
 * absolute index.
 */
interface ImageViewerProps {
  entry: ImagePreviewEntry;
  place: { index: number; count: number };
  onStep(distance: number): void;
  onShow(index: number): void;
  onClose(): void;
}

/** One image, to look at closely. */
export function ImageViewer({ entry, place, onStep, onShow, onClose }: ImageViewerProps) {
  const translate = useMessages();
  const page = useWindowSize();
  const [look, setLook] = useState(() => firstLook(entry.id));
  // Setting state while rendering makes React render again before it paints, so a new image never
  // appears with the zoom or error of the previous one. It ends after one round, as the new look
  // carries the new id.
  if (look.entryId !== entry.id) setLook(firstLook(entry.id));
  const { view, naturalSize, isBroken, problem } = look;
  const update = (change: Partial<Look>) => setLook((current) => ({ ...current, ...change }));
  // Takes a function of the current view, so that several changes before the next render build on
  // each other instead of overwriting.
  const setView = (change: (view: ImageView) => ImageView) =>
    setLook((current) => ({ ...current, view: change(current.view) }));
  const viewport = useRef<HTMLDivElement>(null);
  // A ref, since nothing on screen depends on the drag itself, only on the pan that it leads to.
  const drag = useRef<Drag | null>(null);
  /** The click that ends a drag is none. */
  const isDragged = useRef(false);
  const size = viewportSize(page, HEADER_HEIGHT, naturalSize);
  const zoomBy = (step: number) => setView((current) => zoomTo(current, current.zoom + step));

  // React's own wheel listeners are passive and could not prevent the default, hence a native one
  // with `passive: false`. It can be attached once because it reads the view from the updater and
  // not from a render.
  useEffect(() => {
    const element = viewport.current;
    const zoom = (event: WheelEvent) => {
      event.preventDefault(); // With a pinch, the page itself would grow.
      setLook((current) => ({ ...current, view: zoomByWheel(current.view, event.deltaY) }));
    };
    element?.addEventListener('wheel', zoom, { passive: false });
    return () => element?.removeEventListener('wheel', zoom);
  }, []);

  // `+` and `=` share a key on many keyboards, as do `-` and `_`, so zooming works with or without
  // Shift. With five images, End shows index 4.
  const keys: Record<string, () => void> = {
    ArrowLeft: () => onStep(-1),
    ArrowRight: () => onStep(1),
    Home: () => onShow(0),
    End: () => onShow(place.count - 1),
    '+': () => zoomBy(ZOOM_STEP),
    '=': () => zoomBy(ZOOM_STEP),
    '-': () => zoomBy(-ZOOM_STEP),
    _: () => zoomBy(-ZOOM_STEP),
    r: () => setView(turn),
  };
  const pressKey = (event: KeyboardEvent) => {
    // Combinations with Ctrl, Meta or Alt stay with the browser, and so do keys without an entry,
    // because the default is prevented only once an action is found.
    const act = event.ctrlKey || event.metaKey || event.altKey ? undefined : keys[shortcutKeyOf(event)];
    if (!act) return;
    event.preventDefault();
    act();
  };

  const startDrag = (event: PointerEvent) => {
    if (event.button !== 0) return;
    const isOnImage = event.target instanceof HTMLImageElement;
    isDragged.current = false;
    // Start point and pan are both kept from the press, so each move is measured from there and
    // rounding does not add up.
    drag.current = { start: { x: event.clientX, y: event.clientY }, from: view.pan, isOnImage };
  };
  const moveDrag = ({ clientX: x, clientY: y, pointerId }: PointerEvent) => {
    const current = drag.current;
    // Once the pointer has moved far enough the gesture remains a drag, even if it returns to its
    // start.
    if (!current || !(isDragged.current || isMoved(current, { x, y }))) return;
    isDragged.current = true;
    // Captured only now: capture sends later events to the viewport, and a plain click on the
    // image could then look like one on the empty area, which closes.
    viewport.current?.setPointerCapture(pointerId);
    setView((shown) => dragTo(shown, current, { x, y }));
  };
  const endDrag = ({ clientX: x, clientY: y }: PointerEvent) => {
    const ended = drag.current;
    // Cleared before anything else, so moves after the release do nothing. `isDragged` has to stay
    // set for the click that follows.
    drag.current = null;
    if (!ended) return;
    if (isDragged.current) {
      const step = swipeStep(view, ended, { x, y });
      // A drag may step to a neighbour; a press on the image without one toggles the zoom: 1
      // becomes 2, and 2.5 goes back to 1.
      if (step !== 0) onStep(step);
    } else if (ended.isOnImage) setView((shown) => zoomTo(shown, shown.zoom > 1 ? 1 : 2));
  };

  // A broken image is taken out of the tree, so retrying mounts a new `img`, which loads again.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are the dialog's.
    <div className="image-preview-panel" style={{ width: size.width + 2 }} onKeyDown={pressKey}>
      <header>
        <span>{entry.caption || entry.alt}</span>
        <span className="sr-only" data-testid="image-preview-counter">
          {translate('chat.resourceImageCounter', { current: place.index + 1, total: place.count })}
        </span>
        <IconButton
          variant="ghost"
          size="icon-xs"
          testid="image-preview-close"
          tip={translate('common.close')}
          onClick={onClose}
        >
          <X aria-hidden />
        </IconButton>
      </header>
      <section className="image-preview-stage">
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: Escape closes as well. */}
        {/* biome-ignore lint/a11y/useSemanticElements: it is no part of a form. */}
        <div
          ref={viewport}
          role="group"
          tabIndex={-1}
          aria-label={translate('chat.resourceImageViewport')}
          data-image-preview-viewport="true"
          data-zoomed={view.zoom > 1 || undefined}
          style={size}
          onPointerDown={startDrag}
          onPointerMove={moveDrag}
          onPointerUp={endDrag}
          onPointerCancel={() => {
            // A cancelled gesture neither steps nor zooms.
            drag.current = null;
          }}
          onClick={(event) => {
            // The target is the viewport itself only when the empty area around the image was
            // clicked.
            if (event.target === event.currentTarget && !isDragged.current) onClose();
            isDragged.current = false;
          }}
        >
          {isBroken ? (
            <div className="image-preview-failure" role="alert" data-testid="resource-preview-error">
              {translate('chat.resourcePreviewLoadFailed')}
              <Button size="sm" variant="outline" onClick={() => update({ isBroken: false })}>
                {translate('common.retry')}
              </Button>
            </div>
          ) : (
            <img
              key={entry.src}
              data-image-preview-image="true"
              src={entry.src}
              alt={entry.alt ?? ''}
              draggable={false}
              style={{
                transform: `translate(${view.pan.x}px, ${view.pan.y}px) scale(${view.zoom}) rotate(${view.rotation}deg)`,
              }}
              onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) =>
                update({ naturalSize: { width, height } })
              }
              onError={() => update({ isBroken: true })}
            />
          )}
        </div>
        <ImageToolbar
          entry={entry}
          hasOthers={place.count > 1}
          view={view}
          onStep={onStep}
          onView={setView}
          onProblem={(error) => update({ problem: error === null ? '' : formatErrorMessage(error) })}
        />
      </section>
      {problem && (
        <p className="image-preview-problem" role="alert">
          {problem}
        </p>
      )}
    </div>
  );
}
