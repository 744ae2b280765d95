/*
 * Checks on the shared `rendererClient` which targets count as web pages, after filling the
 * application's catalog with one webview and one sandboxed renderer.
 */
import { expect, it } from 'vitest';
import type { RendererPlacement } from '../../../shared/api/capability_records';
import type { RendererTarget } from '../../../shared/api/window_records';
import { setRendererCatalog } from '../../stores/renderer_catalog';
import { rendererClient } from './renderer_client';

// Two things make a web page: an http or https address, even with a renderer id that the catalog
// lacks, or a renderer with a native webview. For the sidebar no renderer is found, so the one for
// the drawer decides.
it.each<[RendererTarget, RendererPlacement, boolean]>([
  [{ path: 'a.md' }, 'drawer-tab', false],
  [{ path: 'a.html' }, 'drawer-tab', true],
  // The page opens in the drawer all the same.
  [{ path: 'a.html', content: '<script>' }, 'sidebar', true],
  [{ uri: 'https://a.test/?secret' }, 'message-block', true],
  [{ uri: 'https://a.test/?secret', rendererId: '@a.b:unknown' }, 'window', true],
])('knows whether %j, wanted in a %s, reaches the network', (target, placement, isWebPage) => {
  const placements: RendererPlacement[] = ['drawer-tab', 'window'];
  setRendererCatalog([
    {
      id: '@a.b:web',
      surface: 'native-webview',
      placements,
      match: { schemes: ['https'], extensions: ['.html'] },
    },
    { id: '@a.b:text', surface: 'sandbox-frame', placements, match: { extensions: ['.md'] } },
  ]);
  expect(rendererClient.isWebPage(target, placement)).toBe(isWebPage);
});
