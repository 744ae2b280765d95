import { packedRequest, request } from './table_entry';

export const browserBridge = {
  openInAppBrowserTab: request<unknown, unknown>('desktop:browser-open-url'),
  closeInAppBrowserTab: request<unknown, unknown>('desktop:browser-close-tab'),
  newInAppBrowserTab: packedRequest<[input?: unknown], unknown, unknown>(
    'desktop:browser-new-tab',
    (input) => (input === undefined ? null : input),
  ),
  navigateInAppBrowserTab: request<unknown, unknown>('desktop:browser-navigate'),
  reopenInAppBrowserTabWithProxy: request<unknown, unknown>('desktop:browser-reopen-tab-proxy'),
  listBrowserProxies: request<void, unknown>('desktop:browser-proxies-list'),
  saveBrowserProxyPreset: request<unknown, unknown>('desktop:browser-proxies-save'),
  deleteBrowserProxyPreset: request<unknown, unknown>('desktop:browser-proxies-delete'),
  setDefaultBrowserProxy: request<unknown, unknown>('desktop:browser-proxies-set-default'),
  inAppBrowserGoBack: request<void, unknown>('desktop:browser-tab-back'),
  inAppBrowserGoForward: request<void, unknown>('desktop:browser-tab-forward'),
  inAppBrowserReload: request<void, unknown>('desktop:browser-tab-reload'),
  listInAppBrowserExtensions: request<void, unknown>('desktop:browser-extensions-list'),
  installInAppBrowserExtensionLocal: packedRequest<[input?: unknown], unknown, unknown>(
    'desktop:browser-extensions-install-local',
    (input) => (input === undefined ? null : input),
  ),
  installInAppBrowserExtensionWebStore: request<unknown, unknown>(
    'desktop:browser-extensions-install-webstore',
  ),
  removeInAppBrowserExtension: request<unknown, unknown>('desktop:browser-extensions-remove'),
  activateInAppBrowserTab: request<unknown, unknown>('desktop:browser-activate-tab'),
  setInAppBrowserTabsVisible: request<unknown, unknown>('desktop:browser-set-tabs-visible'),
  setInAppBrowserTabsBounds: request<unknown, unknown>('desktop:browser-set-tabs-bounds'),
};
