/*
 * Shows the live pictures of a browser session on a canvas, with its id and drawing statistics
 * below. The exported component trims the id and uses it as the key of the inner one, which
 * creates one viewport and hands it the canvas once mounted. From then on pixels go straight to
 * the canvas, while the viewport's state brings the session and the figures to React.
 */
import { useStore } from '@nanostores/react';
import { MonitorOff } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { mergeClasses } from '../../design/merge_classes';
import { appLocale } from '../../texts/active_locale';
import { useInLocale } from '../../texts/bilingual_text';
import { browserFrameCache } from './browser_frame_cache';
import { createFrameViewport, type DrawnFrame } from './frame_viewport';
import './browser_frames.css';

export interface BrowserViewportProps {
  sessionId?: string;
  toolName: string;
  /** Whether it shows nothing until a frame has come. */
  hideWhenEmpty: boolean;
  className?: string;
}

/**
 * `drawn` is refreshed about twice a second at most, so the rate and time can lag a little behind
 * the canvas.
 */
function Statistics({ drawn, locale }: { drawn: DrawnFrame | null; locale: string }) {
  const inLocale = useInLocale();
  if (!drawn) return inLocale({ zh: '等待首帧', en: 'Waiting for the first picture' });
  const { width, height, framesPerSecond, drawnAtUnixMs } = drawn;
  return (
    <>
      <span data-testid="browser-viewport-size">
        {width}×{height}
      </span>
      {' · '}
      <span data-testid="browser-viewport-fps">{framesPerSecond.toFixed(1)} fps</span>
      {' · '}
      <span data-testid="browser-viewport-last-frame">
        {new Date(drawnAtUnixMs).toLocaleTimeString(locale, { hourCycle: 'h23' })}
      </span>
    </>
  );
}

function SessionViewport({
  sessionId = '',
  toolName,
  hideWhenEmpty,
  className,
}: Partial<BrowserViewportProps>) {
  const inLocale = useInLocale();
  const locale = useStore(appLocale);
  // Created once for the life of the component; a later `sessionId` would not reach it, hence the
  // key in `BrowserFrameCanvas`.
  const [viewport] = useState(() => createFrameViewport({ sessionId, cache: browserFrameCache }));
  const { sessionId: shownId, drawn } = useStore(viewport.state);
  const canvas = useRef<HTMLCanvasElement>(null);
  // The function that `start` returns is the effect's cleanup, so unmounting gives up the
  // subscription and the session's view in the cache.
  useEffect(() => (canvas.current ? viewport.start(canvas.current) : undefined), [viewport]);
  const session = shownId || inLocale({ zh: '无会话', en: 'No conversation' });
  // The canvas is mounted even while the figure is hidden or empty, because drawing needs it
  // before `drawn` can be set. Its zero sizes stay the same as props, so React leaves alone the
  // size that the viewport gives it.
  return (
    <figure
      className={mergeClasses('browser-viewport', className)}
      data-testid="browser-viewport"
      data-browser-tool={toolName}
      data-has-frame={drawn !== null}
      hidden={hideWhenEmpty && !drawn}
    >
      <div className="browser-viewport-screen">
        <canvas
          ref={canvas}
          data-testid="browser-viewport-canvas"
          role="img"
          aria-label={inLocale({ zh: '智能体的浏览器画面', en: 'What the agent sees in its browser' })}
          width={0}
          height={0}
        />
        {!drawn && (
          <div className="browser-viewport-empty" data-testid="browser-viewport-empty">
            <MonitorOff aria-hidden />
            {inLocale({ zh: '浏览器未启动', en: 'The browser is not running' })}
            <small data-testid="browser-viewport-session">{session}</small>
          </div>
        )}
      </div>
      <figcaption>
        <span data-testid="browser-viewport-session-id" title={session}>
          {session}
        </span>
        <span data-testid="browser-viewport-stats">
          <Statistics drawn={drawn} locale={locale} />
        </span>
      </figcaption>
    </figure>
  );
}

/** The live pictures of the browser that an agent drives. */
export default function BrowserFrameCanvas({ sessionId = '', ...props }: Partial<BrowserViewportProps>) {
  const id = sessionId.trim();
  // Another id mounts a new viewport, so no picture, rate or frame number of the former session
  // carries over.
  return <SessionViewport key={id} sessionId={id} {...props} />;
}
