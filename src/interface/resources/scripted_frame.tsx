import { Keyboard } from 'lucide-react';
import {
  type ComponentProps,
  type Ref,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { flushSync } from 'react-dom';
import { FRAME_USE_EVENT, SCRIPTED_FRAME_FILE, scriptedFrameAddress } from '../../shared/scripted_frame';
import { Button } from '../design/button';
import { EmptyState } from '../design/empty_state';
import { useInLocale } from '../texts/bilingual_text';
import { FrameFocus } from './frame_focus';

const findShell = (name: string) =>
  document.baseURI.startsWith('file:')
    ? scriptedFrameAddress(name)
    : new URL(`${import.meta.env?.BASE_URL ?? './'}${SCRIPTED_FRAME_FILE}`, document.baseURI).href;
/** The frame's word that it has loaded and waits for the page to show. */
const EMPTY_MESSAGE = 'tessarin-scripted-frame-empty';
/** The frame's word that the page wants the focus that it has not. */
const FOCUS_MESSAGE = 'tessarin-scripted-frame-focus';

interface ScriptedFrameProps
  extends Omit<ComponentProps<'iframe'>, 'src' | 'srcDoc' | 'sandbox' | 'onLoad' | 'ref'> {
  title: string;
  html: string;
  /** Nobody knows the page's scripts: while they are busy, other pages go on. This takes the memory of a process. */
  isAlone?: boolean;
  ref?: Ref<HTMLIFrameElement | null>;
  /** The page is about to come into the frame, for the first time or because it loads itself anew. */
  onOpening?(): void;
  /** The user presses a button or a key in the page. */
  onUse?(): void;
  /** The page in the frame has loaded. */
  onLoad?(frame: HTMLIFrameElement): void;
}

/** Tells the pages in an element whether the user sees them. Unseen, they are silent. */
export function tellPagesOfSight(holder: Element, isSeen: boolean): void {
  for (const { contentWindow } of holder.querySelectorAll('iframe'))
    contentWindow?.postMessage({ isSeen }, '*');
}

/**
 * A page from outside that may run its scripts, without an origin and without a way to the application. Written into
 * the frame or given as a blob, it would have the window's policy, which lets no script run but the window's own. So a
 * page with an address of its own takes it in, and does so again when the page loads itself anew.
 */
export function ScriptedFrame({
  html,
  isAlone = false,
  onOpening,
  onUse,
  onLoad,
  title,
  ref,
  ...rest
}: ScriptedFrameProps) {
  // Another for each page: one that is busy for good may have been mended.
  const ownName = useMemo(() => html && crypto.randomUUID(), [html]);
  const frame = useRef<HTMLIFrameElement>(null);
  const filledFrame = useRef<HTMLIFrameElement>(null);
  const inLocale = useInLocale();
  /** The page that was thrown out. */
  const [thief, setThief] = useState<string | null>(null);
  const isOpen = thief !== html;
  const latest = useRef({ onOpening, onUse });
  useLayoutEffect(() => {
    latest.current = { onOpening, onUse };
  });
  useImperativeHandle<HTMLIFrameElement | null, HTMLIFrameElement | null>(ref, () => frame.current);
  useLayoutEffect(() => {
    const element = frame.current;
    if (!isOpen || !element) return;
    // At once: the next letter must not find it.
    const focus = new FrameFocus(element, () => flushSync(() => setThief(html)));
    const hear = ({ source, data }: MessageEvent<unknown>) => {
      if (!element.contentWindow || source !== element.contentWindow) return;
      if (data === FOCUS_MESSAGE) focus.ask();
      if (data !== EMPTY_MESSAGE) return;
      filledFrame.current = element;
      latest.current.onOpening?.();
      element.contentWindow.postMessage({ html }, '*');
    };
    const stopWatching = focus.watch();
    const noteUse = () => latest.current.onUse?.();
    window.addEventListener('message', hear);
    element.addEventListener(FRAME_USE_EVENT, noteUse);
    return () => {
      stopWatching();
      window.removeEventListener('message', hear);
      element.removeEventListener(FRAME_USE_EVENT, noteUse);
    };
  }, [html, isOpen]);
  if (!isOpen) {
    return (
      <EmptyState
        testid="scripted-frame-closed"
        icon={Keyboard}
        heading={title}
        hint={inLocale({
          zh: '你在别处输入时，此页面抢占了键盘，因此已被关闭。',
          en: 'This page took the keyboard while you were using something else, so it was closed.',
        })}
      >
        <Button size="sm" onClick={() => setThief(null)}>
          {inLocale({ zh: '重新打开', en: 'Open it again' })}
        </Button>
      </EmptyState>
    );
  }
  return (
    <iframe
      {...rest}
      ref={frame}
      // Another page comes in another frame.
      key={html}
      title={title}
      src={findShell(isAlone ? ownName : 'shared')}
      sandbox="allow-scripts"
      // The page may have the focus when the user gives it; see `FrameFocus`.
      allow="focus-without-user-activation 'none'"
      referrerPolicy="no-referrer"
      onLoad={({ currentTarget }) => {
        if (filledFrame.current === currentTarget) onLoad?.(currentTarget);
      }}
    />
  );
}
