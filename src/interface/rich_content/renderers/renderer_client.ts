import { readResourceBlob } from '../../data/resource_operations';
import { invokePluginRendererTool, openPluginRendererWindow } from '../../data/window_operations';
import { acquireAttachment, acquireTaskArtifact, releaseResource } from '../../resources/resource_blob_cache';
import { resolveRenderer } from '../../stores/renderer_catalog';
import { openInPreviewHost } from '../entities/preview_host';
import { pluginTabs } from './plugin_tabs';
import type { RendererClient } from './renderer_requests';
import { createRendererResources } from './renderer_resource';
import { announceToolUpdate } from './renderer_updates';

export const readRendererResource = createRendererResources({
  acquireAttachment,
  acquireTaskArtifact,
  releaseResource,
  readResourceBlob,
});

export const rendererClient: RendererClient = {
  invokeTool: invokePluginRendererTool,
  announceToolUpdate,
  readResource: readRendererResource,
  openWindow: openPluginRendererWindow,
  // Targets that no extension shows, the application shows itself.
  openTab: (target, options) => pluginTabs.openTab(target, options) ?? openInPreviewHost(target),
  isWebPage(target, placement) {
    // Without a renderer where the extension wants it, a target opens in the drawer or in the application's preview.
    const renderer = resolveRenderer(target, placement) ?? resolveRenderer(target, 'drawer-tab');
    const isOnWeb = [target.uri, target.path].some((place = '') => /^\s*https?:/i.test(place));
    return isOnWeb || renderer?.surface === 'native-webview';
  },
};
