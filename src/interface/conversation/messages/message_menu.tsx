/*
 * Lets a reader copy a message from a small menu at the pointer or from a button beside the words.
 * The wrapped element gets two capture handlers: the press notes the selection, and the later
 * contextmenu event compares with it to choose between this menu and the browser's. The menu is
 * drawn into the body through a portal, and closes on a choice, on Escape or Tab, or when
 * something happens outside it.
 */
import { Check, Copy } from 'lucide-react';
import {
  type DOMAttributes,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { copyTexts } from '../../rich_content/copying/copied_message';
import { useCopy } from '../../stores/use_copy';
import { useMessages } from '../../texts/message_formatter';
import './message_menu.css';

/**
 * Pixels kept free between the menu and the edges of the window.
 */
const MARGIN = 8;
/** Elements with a menu or a purpose of their own. */
const EXCLUDED =
  'a, img, button, input, textarea, select, [role="button"], [data-item="activity"], [data-testid="inline-ask-card"]';

/**
 * Measured from the window's corner, as clientX and clientY are.
 */
interface Place {
  x: number;
  y: number;
}

/** The browser's own menu copies the words that are selected. */
function isOnSelection({ target }: MouseEvent): boolean {
  // The second argument of containsNode also accepts a node that is only partly selected.
  const selection = getSelection();
  return Boolean(
    selection && !selection.isCollapsed && target instanceof Node && selection.containsNode(target, true),
  );
}

interface MessageMenuProps {
  /** Answers what is copied, which may be long; without it there is no menu. */
  readText: (() => string) | null;
  /** Gets the handlers for the element with the words. */
  children(handlers: DOMAttributes<HTMLElement>): ReactNode;
}

/** Copies a message by a secondary click on its words, or by a button that shows to those who come to it by keyboard. */
export function MessageContextMenu({ readText, children }: MessageMenuProps) {
  const translate = useMessages();
  const [place, setPlace] = useState<Place | null>(null);
  const { copied, copy } = useCopy();
  const button = useRef<HTMLButtonElement>(null);
  // The copy button is the fixed point from which the message's element is found: its parent. It
  // must therefore stay a direct child of that element. The text is read only now, at the click.
  const copyMessage = () => {
    const message = button.current?.parentElement;
    if (message && readText) copy('message', readText(), copyTexts(message));
  };
  // On macOS the press itself selects the word below it.
  const selectedBefore = useRef('');
  // Runs in the capture phase of the press, before the browser changes the selection.
  const noteSelection = () => {
    selectedBefore.current = String(getSelection());
  };
  const openMenu = (event: MouseEvent) => {
    if (event.target instanceof Element && event.target.closest(EXCLUDED)) return;
    // Words selected earlier are the same as at the press, so the browser's menu comes. If the
    // press itself turned an empty selection into a word, the two differ and this menu opens.
    if (isOnSelection(event) && String(getSelection()) === selectedBefore.current) return;
    event.preventDefault();
    setPlace({ x: event.clientX, y: event.clientY });
  };
  const close = () => setPlace(null);
  const copyLabel = translate(copied ? 'chat.copied' : 'chat.copyMessage');
  return (
    <>
      {children(readText ? { onPointerDownCapture: noteSelection, onContextMenuCapture: openMenu } : {})}
      {readText && (
        <button
          ref={button}
          type="button"
          className="message-copy"
          data-testid="copy-message"
          onClick={copyMessage}
        >
          {copyLabel}
        </button>
      )}
      {place &&
        readText &&
        createPortal(
          <FloatingMenu place={place} onClose={close}>
            <button
              type="button"
              role="menuitem"
              data-testid="assistant-copy-message"
              onClick={() => {
                copyMessage();
                close();
              }}
            >
              {copied ? <Check aria-hidden /> : <Copy aria-hidden />}
              {copyLabel}
            </button>
          </FloatingMenu>,
          document.body,
        )}
    </>
  );
}

interface FloatingMenuProps {
  place: Place;
  onClose(): void;
  children: ReactNode;
}

function FloatingMenu({ place, onClose, children }: FloatingMenuProps) {
  const menu = useRef<HTMLDivElement>(null);
  // The listeners below are added once, on mounting; through this ref they still call the newest
  // onClose.
  const close = useRef(onClose);
  close.current = onClose;

  // Measures and places the menu before the browser paints, so it isn't seen at a wrong spot
  // first.
  useLayoutEffect(() => {
    const element = menu.current;
    if (!element) return;
    const { width, height } = element.getBoundingClientRect();
    // In a window 1000 wide, a menu of 160 has a room of 840: a click at 950 gives 832, so its
    // right edge is at 992. If the window is too small, the outer maximum wins and the menu starts
    // at 8.
    const clamp = (value: number, room: number) => Math.max(MARGIN, Math.min(value, room - MARGIN));
    element.style.left = `${clamp(place.x, window.innerWidth - width)}px`;
    element.style.top = `${clamp(place.y, window.innerHeight - height)}px`;
  }, [place]);

  useEffect(() => {
    // Must be read before the focus moves into the menu, since the cleanup gives the focus back to
    // this element.
    const opener = document.activeElement;
    menu.current?.querySelector('button')?.focus({ preventScroll: true });
    const listening = new AbortController();
    // With passive false the keydown listener may call preventDefault; the signal lets one abort
    // remove all the listeners.
    const options = { capture: true, passive: false, signal: listening.signal };
    // A resize has the window as its target, which is no Node, so it closes the menu too.
    const leave = ({ target }: Event) => {
      if (!(target instanceof Node && menu.current?.contains(target))) close.current();
    };
    // Not at every scrolling: the list also follows an answer that is being written.
    for (const type of ['pointerdown', 'wheel', 'touchmove', 'resize'])
      window.addEventListener(type, leave, options);
    window.addEventListener(
      'keydown',
      (event) => {
        if (event.key !== 'Escape' && event.key !== 'Tab') return;
        event.preventDefault();
        // Keeps the key from listeners further on, so that one Escape closes the menu and nothing
        // else.
        event.stopImmediatePropagation();
        close.current();
      },
      options,
    );
    return () => {
      listening.abort();
      if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, []);

  return (
    <div ref={menu} role="menu" className="message-menu" data-testid="assistant-message-context-menu">
      {children}
    </div>
  );
}
