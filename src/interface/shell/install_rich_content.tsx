/*
 * Connects the rich content modules with the concrete parts they draw with, by handing these to
 * module-wide setters. The single install call also registers the sink for plugin messages and
 * starts the browser frame cache. Previews asked for later arrive at the opener installed here,
 * which picks a window, a side panel tab or a plain preview.
 */
import type { RendererTarget } from '../../shared/api/window_records';
import { browserFrameCache } from '../rich_content/browser_frames/browser_frame_cache';
import { setMarkdownResourceRenderer } from '../rich_content/elements/resource_renderer';
import { sendToAssistantSink } from '../rich_content/entities/assistant_message_sinks';
import {
  type PreviewHostOptions,
  setPreviewOpener,
  setPreviewSlot,
} from '../rich_content/entities/preview_host';
import { fromRendererTarget } from '../rich_content/entities/preview_target';
import { fetchedPart } from '../rich_content/fetched_part';
import { registerPluginMessageSink } from '../rich_content/renderers/plugin_message_sinks';
import { pluginTabs } from '../rich_content/renderers/plugin_tabs';
import { ResourceBlock } from '../rich_content/resources/resource_block';
import { sidePanels } from '../rich_content/side_panels';
import { resolveRenderer } from '../stores/renderer_catalog';
import { setToolResourceRenderer } from '../tool_cards/card/browser_viewport';

/**
 * The imports are passed as functions, so fetchedPart decides when they run.
 */
const BrowserFrameCanvas = fetchedPart(() => import('../rich_content/browser_frames/browser_frame_canvas'));
const PluginRendererHost = fetchedPart(() => import('../rich_content/renderers/plugin_renderer_host'));

/**
 * Answers whether the target was opened. Without a placement it counts as 'drawer-tab', and any
 * placement but 'window' goes to the side panels.
 */
function openPreview(target: RendererTarget, { placement = 'drawer-tab' }: PreviewHostOptions = {}): boolean {
  if (placement === 'window') {
    // A window tab is opened only when a renderer is found for the target; there is no fall back
    // to the side panels.
    if (!resolveRenderer(target, placement)) return false;
    pluginTabs.openTab(target, { placement });
    return true;
  }
  // The side panels get the target first, and the plain preview is the fallback. There an empty
  // path or one that begins with "https:" gives false, while "notes.md" opens.
  if (sidePanels.openTab(target)) return true;
  const preview = fromRendererTarget(target);
  // Neither a goal nor a page of the web is a file or a text.
  if (!preview.path || /^(?:goal|https?):/i.test(preview.path)) return false;
  sidePanels.openPreview({ ...preview });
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
