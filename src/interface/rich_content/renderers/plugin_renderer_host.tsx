import { useStore } from '@nanostores/react';
import type { RendererPlacement } from '../../../shared/api/capability_records';
import type { RendererTarget } from '../../../shared/api/window_records';
import { rendererCatalog, rendererPluginId, resolveRenderer } from '../../stores/renderer_catalog';
import { appLocale } from '../../texts/active_locale';
import { useInLocale } from '../../texts/bilingual_text';
import { isMarkdownFile, MarkdownFile } from './markdown_file';
import { dispatchPluginMessage, type PluginMessageSink } from './plugin_message_sinks';
import { SandboxFrame } from './sandbox_frame';
import { nameOfRenderer } from './tab_title';
import { WebPageView } from './web_page_view';
import './renderers.css';

interface PluginRendererHostProps {
  target: RendererTarget;
  placement: RendererPlacement;
  /** Whether it can be seen: not all pages may run at once. */
  isShown?: boolean;
  /** The only one in which its page may speak; inside a conversation it is that one. */
  conversation?: string;
  /** Takes what the renderer says, in place of the window's own sinks. */
  onSendMessage?: PluginMessageSink;
  onTitleChange?(title: string): void;
}

/** Shows a target with the renderer that an extension brings for it. */
export default function PluginRendererHost({
  target,
  placement,
  isShown = true,
  conversation,
  onSendMessage = dispatchPluginMessage,
  onTitleChange,
}: PluginRendererHostProps) {
  const inLocale = useInLocale();
  useStore(rendererCatalog);
  const locale = useStore(appLocale);
  const renderer = resolveRenderer(target, placement);
  if (!renderer) {
    return (
      <p className="plugin-renderer-note" data-testid="plugin-renderer-unmatched">
        {inLocale({ zh: '未找到匹配的插件渲染器', en: 'No extension can show this' })}
      </p>
    );
  }
  const title = target.title?.trim() || nameOfRenderer(renderer, locale);
  const key = JSON.stringify([rendererPluginId(renderer), renderer.id, renderer.entry]);
  const view = { renderer, target, placement, title, conversation };
  if (isMarkdownFile(renderer, target)) return <MarkdownFile key={key} {...view} />;
  return renderer.surface === 'native-webview' ? (
    <WebPageView key={key} {...view} isShown={isShown} onTitleChange={onTitleChange} />
  ) : (
    <SandboxFrame
      key={key}
      {...view}
      isShown={isShown}
      onSendMessage={onSendMessage}
      onTitleChange={onTitleChange}
    />
  );
}
