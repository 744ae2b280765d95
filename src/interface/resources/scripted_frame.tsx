import { type ComponentProps, type Ref, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { SCRIPTED_FRAME_ADDRESS, SCRIPTED_FRAME_FILE } from '../../shared/scripted_frame';

const findShell = () =>
  document.baseURI.startsWith('file:')
    ? SCRIPTED_FRAME_ADDRESS
    : new URL(`${import.meta.env?.BASE_URL ?? './'}${SCRIPTED_FRAME_FILE}`, document.baseURI).href;
/** What it says when it has loaded and waits for the page to show. */
const EMPTY_MESSAGE = 'tessarin-scripted-frame-empty';

interface ScriptedFrameProps
  extends Omit<ComponentProps<'iframe'>, 'src' | 'srcDoc' | 'sandbox' | 'onLoad' | 'ref'> {
  title: string;
  html: string;
  ref?: Ref<HTMLIFrameElement | null>;
  /** The page is about to come into the frame, for the first time or because it loads itself anew. */
  onOpening?(): void;
  /** The page in the frame has loaded. */
  onLoad?(frame: HTMLIFrameElement): void;
}

/**
 * A page from outside that may run its scripts, without an origin and without a way to the application. Written into
 * the frame or given as a blob, it would have the window's policy, which lets no script run but the window's own. So a
 * page with an address of its own takes it in, and does so again when the page loads itself anew.
 */
export function ScriptedFrame({ html, onOpening, onLoad, title, ref, ...rest }: ScriptedFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const filledFrame = useRef<HTMLIFrameElement>(null);
  const open = useRef(onOpening);
  useLayoutEffect(() => {
    open.current = onOpening;
  });
  useImperativeHandle<HTMLIFrameElement | null, HTMLIFrameElement | null>(ref, () => frame.current);
  useLayoutEffect(() => {
    const fill = ({ source, data }: MessageEvent<unknown>) => {
      const element = frame.current;
      if (data !== EMPTY_MESSAGE || !element?.contentWindow || source !== element.contentWindow) return;
      filledFrame.current = element;
      open.current?.();
      element.contentWindow.postMessage({ html }, '*');
    };
    window.addEventListener('message', fill);
    return () => window.removeEventListener('message', fill);
  }, [html]);
  return (
    <iframe
      {...rest}
      ref={frame}
      // Another page comes in another frame.
      key={html}
      title={title}
      src={findShell()}
      sandbox="allow-scripts"
      referrerPolicy="no-referrer"
      onLoad={({ currentTarget }) => {
        if (filledFrame.current === currentTarget) onLoad?.(currentTarget);
      }}
    />
  );
}
