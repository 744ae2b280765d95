import { useStore } from '@nanostores/react';
import { type Ref, useCallback, useEffect, useImperativeHandle, useRef, useState } from 'react';
import {
  openInAppBrowserView,
  sendInAppBrowserInput,
  setInAppBrowserTabsBounds,
} from '../data/browser_operations';
import { mergeClasses } from '../design/merge_classes';
import { createBrowserViewLink } from './view/browser_view_link';
import { PageDialog } from './view/page_dialog';
import { PickerField } from './view/picker_field';
import { SuggestionList } from './view/suggestion_list';
import { followKeys, followPointer } from './view/view_input';
import { createViewScreen } from './view/view_screen';
import { useViewTexts } from './view/view_texts';

export interface BrowserViewHandle {
  /** From now on the user writes into the page. */
  focus(): void;
}

interface BrowserViewProps {
  ref?: Ref<BrowserViewHandle>;
  /** Says how large the place is; the page takes its size. */
  className?: string;
}

/** Calls back now and whenever the window is on a display of another density. */
function followDensity(listener: () => void): () => void {
  let query: MediaQueryList;
  const follow = () => {
    query = matchMedia(`(resolution: ${devicePixelRatio}dppx)`);
    query.addEventListener('change', follow, { once: true });
    listener();
  };
  follow();
  return () => query.removeEventListener('change', follow);
}

/**
 * The active tab's page, to be seen and used like any other. Tells the host where it is and how large; whoever
 * places it decides with `setInAppBrowserTabsVisible` when the page shows.
 */
export function BrowserView({ ref, className }: BrowserViewProps) {
  const texts = useViewTexts();
  const surface = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  const video = useRef<HTMLVideoElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const [screen] = useState(() => createViewScreen({ canvas, video }));
  const [link] = useState(() =>
    createBrowserViewLink(
      { open: openInAppBrowserView, send: sendInAppBrowserInput, fetch: window.fetch.bind(window) },
      screen,
    ),
  );
  const { cursor, caret, tip, picker, suggestions, dialog } = useStore(link.state);
  useImperativeHandle(ref, () => ({ focus: () => field.current?.focus({ preventScroll: true }) }), []);

  useEffect(() => screen.end, [screen]);

  useEffect(() => {
    let stop = () => {};
    const stopFollowing = followDensity(() => {
      stop();
      const { width, height } = window.screen;
      stop = link.start({ width, height, pixelRatio: devicePixelRatio });
    });
    return () => {
      stopFollowing();
      stop();
    };
  }, [link]);

  useEffect(() => {
    const place = surface.current;
    const picture = canvas.current;
    const keys = field.current;
    if (!place || !picture || !keys) return undefined;
    const focus = () => {
      // The field holds a text only while an input method writes. A click ends that in the page, so it has to end here
      // too.
      if (keys.value !== '') keys.blur();
      keys.focus({ preventScroll: true });
    };
    const removals = [followPointer(place, picture, link.send, focus), followKeys(keys, link.send)];
    const observer = new ResizeObserver(() => {
      const { left, top, width, height } = place.getBoundingClientRect();
      if (width === 0 || height === 0) return;
      const bounds = [left, top, width, height].map(Math.round);
      const [x = 0, y = 0, roundWidth = 0, roundHeight = 0] = bounds;
      setInAppBrowserTabsBounds({ x, y, width: roundWidth, height: roundHeight }).catch(() => {});
    });
    observer.observe(place);
    return () => {
      observer.disconnect();
      for (const remove of removals) remove();
    };
  }, [link]);

  /** A key that another field has got instead of the page. */
  const takeKey = useCallback((event: KeyboardEvent) => {
    event.preventDefault();
    field.current?.focus({ preventScroll: true });
    field.current?.dispatchEvent(new KeyboardEvent('keydown', event));
  }, []);

  return (
    <div data-testid="inapp-browser-view" className={mergeClasses('relative overflow-hidden', className)}>
      <div
        ref={surface}
        title={tip || undefined}
        className="absolute inset-0 touch-pinch-zoom"
        style={{ cursor: /^[a-z-]+$/.test(cursor) ? cursor : 'default' }}
      >
        <canvas ref={canvas} className="block max-h-full max-w-full object-contain object-left-top" />
        <video
          ref={video}
          muted
          className="invisible absolute top-0 left-0 max-h-full max-w-full object-contain object-left-top"
        />
      </div>
      {/* Takes the keys. It lies where the user writes, because an input method opens its list there. */}
      <textarea
        ref={field}
        aria-label={texts.page}
        autoComplete="off"
        spellCheck={false}
        className="pointer-events-none absolute size-px resize-none opacity-0"
        style={{ left: caret?.x ?? 0, top: caret ? caret.y + caret.height : 0 }}
      />
      {picker && (
        <PickerField key={picker.id} picker={picker} pageField={field} onPick={link.pick} onKey={takeKey} />
      )}
      {suggestions && <SuggestionList suggestions={suggestions} onPick={link.takeSuggestion} />}
      {dialog && <PageDialog key={dialog.id} dialog={dialog} pageField={field} onAnswer={link.answer} />}
    </div>
  );
}
