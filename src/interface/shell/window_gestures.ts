/** Parts of a drag area that have a double-click of their own. */
const CLICKABLE = 'button, a, input, textarea, select, [role="button"], [data-desktop-no-drag]';
/** Composers take files themselves. */
const COMPOSER =
  '[data-testid="chat-composer"], [data-testid="floating-composer-container"], [data-testid="assistant-textarea"], [data-testid="composer-textarea"], [data-slot="prompt-input"]';

const isInside = (target: EventTarget | null, selector: string) =>
  target instanceof Element && target.closest(selector) !== null;

function carriesFiles({ dataTransfer }: DragEvent): boolean {
  if (!dataTransfer) return false;
  const isFileType = (type: string) => type.toLowerCase() === 'files' || type === 'public.file-url';
  return dataTransfer.files.length > 0 || dataTransfer.types.some(isFileType);
}

/** The text field of a conversation takes what is dropped anywhere on it. Answers whether there is one. */
function passToComposer({ type, target, dataTransfer }: DragEvent): boolean {
  const conversation = target instanceof Element ? target.closest('.conversation-stage') : null;
  const composer = conversation?.querySelector('[data-testid="chat-composer"]');
  if (!composer) return false;
  composer.dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer }));
  return true;
}

interface WindowGestures {
  /** The title bar was double-clicked. */
  toggleMaximized(): void;
  /** Files were dropped where nothing takes them. */
  refuseFiles(): void;
}

/** A double click on the header enlarges the window, and stray files don't take the place of the page. */
export function installWindowGestures({ toggleMaximized, refuseFiles }: WindowGestures): () => void {
  const listeners = new AbortController();
  const { signal } = listeners;

  window.addEventListener(
    'dblclick',
    (event) => {
      if (!isInside(event.target, '[data-desktop-drag]') || isInside(event.target, CLICKABLE)) return;
      event.preventDefault();
      toggleMaximized();
    },
    { signal },
  );

  // A stray file would otherwise replace the page. What takes files itself has said so by now.
  const isStray = (event: DragEvent) =>
    !event.defaultPrevented && carriesFiles(event) && !isInside(event.target, COMPOSER);
  // A picture of the page is a file, too, while it is dragged. It may have been meant to be clicked.
  let isFromPage = false;
  window.addEventListener(
    'dragstart',
    ({ target }) => {
      isFromPage = true;
      const end = () => {
        isFromPage = false;
      };
      // The window doesn't hear of it when the element has left the page meanwhile.
      target?.addEventListener('dragend', end, { once: true });
    },
    { signal },
  );
  const expectStray = (event: DragEvent) => {
    if (!isStray(event)) return;
    event.preventDefault();
    if (!isFromPage && passToComposer(event)) return;
    // Under any other the page never hears of the drop, and the user not why nothing comes of it.
    if (event.dataTransfer) event.dataTransfer.dropEffect = isFromPage ? 'none' : 'copy';
  };
  window.addEventListener('dragenter', expectStray, { signal });
  window.addEventListener('dragover', expectStray, { signal });
  const leaveStray = (event: DragEvent) => isStray(event) && !isFromPage && passToComposer(event);
  window.addEventListener('dragleave', leaveStray, { signal });
  window.addEventListener(
    'drop',
    (event) => {
      if (!isStray(event)) return;
      event.preventDefault();
      if (!isFromPage && !passToComposer(event)) refuseFiles();
    },
    { signal },
  );

  const markVisibility = () => {
    document.documentElement.dataset.appHidden = String(document.hidden);
  };
  markVisibility();
  document.addEventListener('visibilitychange', markVisibility, { signal });

  return () => listeners.abort();
}
