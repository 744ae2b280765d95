import type {
  BrowserExtensionInstallInput,
  BrowserNewTabInput,
  BrowserOpenTabInput,
  BrowserProxyPresetInput,
  BrowserProxySettings,
  BrowserReopenTabInput,
  BrowserTabOpResult,
  BrowserTabsBounds,
  InAppBrowserExtensionsResult,
} from '../browser_records';
import type { BrowserViewDisplay, BrowserViewInput } from '../browser_view';
import { packedRequest, request } from './table_entry';

export const browserBridge = {
  openInAppBrowserTab: request<string | BrowserOpenTabInput, BrowserTabOpResult | null>(
    'desktop:browser-open-url',
  ),
  closeInAppBrowserTab: request<string, void>('desktop:browser-close-tab'),
  newInAppBrowserTab: packedRequest<
    [input?: string | BrowserNewTabInput],
    string | BrowserNewTabInput | null,
    BrowserTabOpResult | null
  >('desktop:browser-new-tab', (input) => (input === undefined ? null : input)),
  navigateInAppBrowserTab: request<string, BrowserTabOpResult | null>('desktop:browser-navigate'),
  reopenInAppBrowserTabWithProxy: request<BrowserReopenTabInput, BrowserTabOpResult | null>(
    'desktop:browser-reopen-tab-proxy',
  ),
  listBrowserProxies: request<void, BrowserProxySettings>('desktop:browser-proxies-list'),
  saveBrowserProxyPreset: request<BrowserProxyPresetInput, BrowserProxySettings>(
    'desktop:browser-proxies-save',
  ),
  deleteBrowserProxyPreset: request<string, BrowserProxySettings>('desktop:browser-proxies-delete'),
  setDefaultBrowserProxy: request<string | null, BrowserProxySettings>('desktop:browser-proxies-set-default'),
  inAppBrowserGoBack: request<void, void>('desktop:browser-tab-back'),
  inAppBrowserGoForward: request<void, void>('desktop:browser-tab-forward'),
  inAppBrowserReload: request<void, void>('desktop:browser-tab-reload'),
  listInAppBrowserExtensions: request<void, InAppBrowserExtensionsResult>('desktop:browser-extensions-list'),
  installInAppBrowserExtensionLocal: packedRequest<
    [input?: BrowserExtensionInstallInput],
    BrowserExtensionInstallInput | null,
    InAppBrowserExtensionsResult
  >('desktop:browser-extensions-install-local', (input) => (input === undefined ? null : input)),
  installInAppBrowserExtensionWebStore: request<string, InAppBrowserExtensionsResult>(
    'desktop:browser-extensions-install-webstore',
  ),
  removeInAppBrowserExtension: request<string, InAppBrowserExtensionsResult>(
    'desktop:browser-extensions-remove',
  ),
  activateInAppBrowserTab: request<string, void>('desktop:browser-activate-tab'),
  setInAppBrowserTabsVisible: request<boolean, void>('desktop:browser-set-tabs-visible'),
  setInAppBrowserTabsBounds: request<BrowserTabsBounds, void>('desktop:browser-set-tabs-bounds'),
  /** Answers the address of the active tab's picture; `browser_view.ts` tells what comes from there. */
  openInAppBrowserView: request<BrowserViewDisplay, string | null>('desktop:browser-view-open'),
  sendInAppBrowserInput: request<BrowserViewInput, void>('desktop:browser-view-input'),
};
