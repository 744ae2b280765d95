/*
 * Draws the row of controls under an enlarged image. Paging and changes of the view are handed to
 * the owner through callbacks, while copying, downloading and fullscreen are started here and
 * report their failures through onProblem. The toolbar itself remembers only whether a copy has
 * just succeeded; whether the page is fullscreen is read from the document.
 */
import {
  Check,
  ChevronLeft,
  ChevronRight,
  Copy,
  Download,
  type LucideIcon,
  Maximize,
  Minimize,
  RotateCcw,
  RotateCw,
  ZoomIn,
  ZoomOut,
} from 'lucide-react';
import { useEffect, useState, useSyncExternalStore } from 'react';
import { IconButton } from '../../design/icon_button';
import { useMessages } from '../../texts/message_formatter';
import type { MessageKey } from '../../texts/message_keys';
import type { ImagePreviewEntry } from '../view_contexts';
import { copyImage, downloadImage } from './image_bytes';
import { type ImageView, MAX_ZOOM, turn, WHOLE_IMAGE, ZOOM_STEP, zoomTo } from './image_view';

/**
 * How long the copy button shows its check mark.
 */
const COPIED_MS = 1600;

const followFullscreen = (listener: () => void) => {
  document.addEventListener('fullscreenchange', listener);
  return () => document.removeEventListener('fullscreenchange', listener);
};

/**
 * The whole document is enlarged, not the picture alone, so the controls stay in view. Both
 * branches give a promise, whose refusal the caller has to handle.
 */
const toggleFullscreen = () =>
  document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen();

interface ControlProps {
  name: string;
  text: MessageKey;
  Icon: LucideIcon;
  disabled?: boolean;
  onClick(): void;
}

/**
 * The name becomes part of the test id, 'zoom-in' giving image-preview-zoom-in, and the key is
 * translated for the tip.
 */
function Control({ name, text, Icon, ...rest }: ControlProps) {
  const label = useMessages()(text);
  return (
    <IconButton variant="ghost" size="icon-sm" testid={`image-preview-${name}`} tip={label} {...rest}>
      <Icon aria-hidden />
    </IconButton>
  );
}

interface ImageToolbarProps {
  entry: ImagePreviewEntry;
  /**
   * Without others, the arrows and the divider behind them are left out.
   */
  hasOthers: boolean;
  view: ImageView;
  onStep(distance: number): void;
  /**
   * Takes a function from the current view to the next, so that a step need not rest on the view
   * drawn last.
   */
  onView(change: (view: ImageView) => ImageView): void;
  /** Null when there is none any more. */
  onProblem(error: unknown): void;
}

export function ImageToolbar({ entry, hasOthers, view, onStep, onView, onProblem }: ImageToolbarProps) {
  const translate = useMessages();
  // Fullscreen can also end without this button, for instance by Escape, so the state follows the
  // document's event and not the clicks.
  const isFullscreen = useSyncExternalStore(followFullscreen, () => document.fullscreenElement !== null);
  // Whoever closes the picture is back in the window as it was.
  useEffect(
    () => () => {
      // With no dependencies this cleanup runs when the toolbar goes away. A refusal is dropped,
      // since nothing is left to show it.
      if (document.fullscreenElement) document.exitFullscreen().catch(() => {});
    },
    [],
  );
  const [isCopied, setCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    // The cleanup stops the timer if the toolbar goes away before the time is up.
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);

  // zoomTo keeps the result between 1 and 4: a step of 0.5 up from 3.75 gives 4, not 4.25.
  const zoomBy = (step: number) => onView((current) => zoomTo(current, current.zoom + step));
  // Clears the problem of an earlier action before this one can report its own; a failure is
  // passed on as it was thrown.
  const attempt = (action: Promise<void>) => {
    onProblem(null);
    return action.catch(onProblem);
  };
  // Unlike attempt, this reports one translated message whatever the cause, and it marks a
  // success, which changes the button's icon and text.
  const copy = () => {
    onProblem(null);
    copyImage(entry).then(
      () => setCopied(true),
      () => onProblem(translate('chat.resourceImageCopyFailed')),
    );
  };
  return (
    <footer className="image-preview-toolbar" data-testid="image-preview-toolbar">
      {hasOthers && (
        <>
          <Control name="prev" text="chat.resourcePrevious" Icon={ChevronLeft} onClick={() => onStep(-1)} />
          <Control name="next" text="chat.resourceNext" Icon={ChevronRight} onClick={() => onStep(1)} />
          <i />
        </>
      )}
      <Control
        name="zoom-out"
        text="chat.resourceZoomOut"
        Icon={ZoomOut}
        disabled={view.zoom <= 1}
        onClick={() => zoomBy(-ZOOM_STEP)}
      />
      <button
        type="button"
        data-testid="image-preview-zoom-percent"
        title={translate('chat.resourceResetZoom')}
        onClick={() => onView((current) => zoomTo(current, 1))}
      >
        {Math.round(view.zoom * 100)}%
      </button>
      <Control
        name="zoom-in"
        text="chat.resourceZoomIn"
        Icon={ZoomIn}
        disabled={view.zoom >= MAX_ZOOM}
        onClick={() => zoomBy(ZOOM_STEP)}
      />
      <Control
        name="reset"
        text="chat.resourceReset"
        Icon={RotateCcw}
        onClick={() => onView(() => WHOLE_IMAGE)}
      />
      <Control name="rotate" text="chat.resourceRotate" Icon={RotateCw} onClick={() => onView(turn)} />
      <i />
      <Control
        name="download"
        text="chat.resourceDownload"
        Icon={Download}
        onClick={() => attempt(downloadImage(entry))}
      />
      <Control
        name="copy"
        text={isCopied ? 'chat.resourceCopied' : 'chat.resourceCopy'}
        Icon={isCopied ? Check : Copy}
        onClick={copy}
      />
      <Control
        name="fullscreen"
        text={isFullscreen ? 'chat.resourceExitFullscreen' : 'chat.resourceFullscreen'}
        Icon={isFullscreen ? Minimize : Maximize}
        onClick={() => attempt(toggleFullscreen())}
      />
    </footer>
  );
}
