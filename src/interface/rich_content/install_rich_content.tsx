/*
 * Connects the drawing of rich content to the places that ask for it. `installRichContent` hands
 * over the renderers, the opener of previews and the sink for plugin messages, then starts the
 * cache of browser frames. An opened preview goes to a plugin tab first and, failing that, to the
 * execution task panel.
 */
import type { RendererTarget } from '../../shared/api/window_records';
import { resolveRenderer } from '../stores/renderer_catalog';
import { setToolResourceRenderer } from '../tool_cards/card/browser_viewport';
import { browserFrameCache } from './browser_frames/browser_frame_cache';
import { setMarkdownResourceRenderer } from './elements/resource_renderer';
import { sendToAssistantSink } from './entities/assistant_message_sinks';
import { type PreviewHostOptions, setPreviewOpener, setPreviewSlot } from './entities/preview_host';
import { fromRendererTarget } from './entities/preview_target';
import { executionTaskPanel } from './executions/execution_task_panel';
import { fetchedPart } from './fetched_part';
import { registerPluginMessageSink } from './renderers/plugin_message_sinks';
import { pluginTabs } from './renderers/plugin_tabs';
import { ResourceBlock } from './resources/resource_block';

const BrowserFrameCanvas = fetchedPart(() => import('./browser_frames/browser_frame_canvas'));
const PluginRendererHost = fetchedPart(() => import('./renderers/plugin_renderer_host'));

/**
 * The result tells whether the target was taken. Without a placement it is meant for a tab in the
 * drawer.
 */
function openPreview(target: RendererTarget, { placement = 'drawer-tab' }: PreviewHostOptions = {}): boolean {
  if (placement === 'window') {
    // A window has no other way to fall back on, so a renderer must be found before anything is
    // opened.
    if (!resolveRenderer(target, placement)) return false;
    pluginTabs.openTab(target, { placement });
    return true;
  }
  // When no tab takes the target, the panel can still show it, provided that it has a path.
  if (pluginTabs.openTab(target, { placement })) return true;
  const preview = fromRendererTarget(target);
  // Neither a goal nor a page of the web is a file or a text.
  if (!preview.path || /^(?:goal|https?):/i.test(preview.path)) return false;
  executionTaskPanel.openPreview(preview);
  return true;
}

/** Gives messages and tool cards what draws files, live browsers and the views of extensions. */
export function installRichContent(): void {
  setMarkdownResourceRenderer(ResourceBlock);
  setToolResourceRenderer(BrowserFrameCanvas);
  setPreviewSlot(PluginRendererHost);
  setPreviewOpener(openPreview);
  registerPluginMessageSink(sendToAssistantSink);
  browserFrameCache.start();
}
