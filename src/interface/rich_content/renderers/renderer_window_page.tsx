/*
 * Fills a window with a heading, a close button and, below them, an extension's renderer, the
 * plain preview or a note. The page starts the given renderer window with the address hash and
 * then draws from its store. A title that the renderer reports goes back through `setTitle` into
 * that store, and from there to the heading and the document.
 */
import { useStore } from '@nanostores/react';
import { X } from 'lucide-react';
import { useEffect } from 'react';
import { isDesktopBridgeAvailable } from '../../data/bridge_access';
import { closeWindow } from '../../data/window_operations';
import { IconButton } from '../../design/icon_button';
import { rendererCatalog, resolveRenderer } from '../../stores/renderer_catalog';
import { useInLocale } from '../../texts/bilingual_text';
import { fromRendererTarget } from '../entities/preview_target';
import { PlainPreview } from '../resources/plain_preview';
import PluginRendererHost from './plugin_renderer_host';
import type { RendererWindow, RendererWindowState } from './renderer_window';
import './renderers.css';

function Note({ zh, en }: { zh: string; en: string }) {
  const inLocale = useInLocale();
  return (
    <p className="plugin-renderer-note" role="status">
      {inLocale({ zh, en })}
    </p>
  );
}

interface ShownTargetProps extends RendererWindowState {
  onTitleChange(title: string): void;
}

function ShownTarget({ target, isLoading, onTitleChange }: ShownTargetProps) {
  // The value isn't needed here: the subscription redraws this component when the catalog changes,
  // so that `resolveRenderer` is asked again.
  useStore(rendererCatalog);
  const preview = target && fromRendererTarget(target);
  const isMatched = target && resolveRenderer(target, 'window');
  // Only an unmatched target waits; one that already has a renderer is shown while the read still
  // runs.
  if (!isMatched && isLoading) return <Note zh="正在加载插件渲染器…" en="Loading the extensions…" />;
  if (!preview) return <Note zh="等待渲染目标…" en="Waiting for something to show…" />;
  // A target with neither path nor text goes to the host even unmatched, as the plain preview
  // would have nothing to draw.
  if (isMatched || !(preview.path || preview.text)) {
    return <PluginRendererHost target={target} placement="window" onTitleChange={onTitleChange} />;
  }
  return (
    <div className="plugin-window-preview" data-testid="plugin-window-preview">
      <PlainPreview preview={preview} />
    </div>
  );
}

interface RendererWindowPageProps {
  rendererWindow: RendererWindow;
  onBack(): void;
}

/** Fills a window with one target. What no extension shows appears as it does in messages. */
export function RendererWindowPage({ rendererWindow, onBack }: RendererWindowPageProps) {
  const inLocale = useInLocale();
  const state = useStore(rendererWindow.state);
  const { target, title } = state;
  // `start` returns its own cleanup, which React runs on unmount or before starting another
  // window.
  useEffect(() => rendererWindow.start(window.location.hash), [rendererWindow]);
  useEffect(() => {
    // An empty title leaves the document's last one in place.
    if (title) document.title = title;
  }, [title]);
  const heading =
    title || target?.path || target?.uri || target?.rendererId || inLocale({ zh: '插件窗口', en: 'Preview' });
  const close = inLocale({ zh: '关闭窗口', en: 'Close the window' });
  return (
    <div className="plugin-window" data-testid="plugin-renderer-page">
      <header data-desktop-drag>
        <h1>{heading}</h1>
        <IconButton
          variant="ghost"
          size="icon-sm"
          tip={close}
          onClick={isDesktopBridgeAvailable() ? closeWindow : onBack}
        >
          <X aria-hidden />
        </IconButton>
      </header>
      <main>
        <ShownTarget {...state} onTitleChange={rendererWindow.setTitle} />
      </main>
    </div>
  );
}
