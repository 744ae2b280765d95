import { type ComponentProps, type Ref, useId, useMemo, useRef } from 'react';

/** Lies beside the window's own page. */
const SHELL_PAGE = 'scripted_frame.html';

interface ScriptedFrameProps extends Omit<ComponentProps<'iframe'>, 'src' | 'srcDoc' | 'sandbox' | 'onLoad'> {
  title: string;
  html: string;
  ref?: Ref<HTMLIFrameElement>;
  /** The page in the frame has loaded. */
  onLoad?(frame: HTMLIFrameElement): void;
}

/**
 * A page from outside that may run its scripts, without an origin and without a way to the application. Written into
 * the frame or given as a blob, it would have the window's policy, which lets no script run but the window's own. So a
 * page with an address of its own takes it in.
 */
export function ScriptedFrame({ html, onLoad, title, ...rest }: ScriptedFrameProps) {
  const id = useId();
  // Another page comes in another frame.
  const count = useRef(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the number stands for the page
  const frameKey = useMemo(() => {
    count.current += 1;
    return `${id}${count.current}`;
  }, [html]);
  const filledFrame = useRef<string>(undefined);
  return (
    <iframe
      {...rest}
      key={frameKey}
      title={title}
      src={new URL(`${import.meta.env?.BASE_URL ?? './'}${SHELL_PAGE}`, document.baseURI).href}
      sandbox="allow-scripts"
      referrerPolicy="no-referrer"
      onLoad={({ currentTarget }) => {
        if (filledFrame.current === frameKey) {
          onLoad?.(currentTarget);
          return;
        }
        filledFrame.current = frameKey;
        currentTarget.contentWindow?.postMessage({ html }, '*');
      }}
    />
  );
}
