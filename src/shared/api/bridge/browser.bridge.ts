/*
 * Declares the calls that drive the browser inside the application: its tabs, their place and
 * visibility, its proxies, its extensions, and the picture and input of the active tab. Most
 * entries send their single argument as it is; two have an argument that may be left out and pack
 * it first. Calls that change proxies or extensions answer with the same type as the call that
 * lists them, so a window can show the new state from the answer without asking again.
 */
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

/**
 * Where the argument may be left out, the packing function turns `undefined` into null:
 * `newInAppBrowserTab()` sends null, `newInAppBrowserTab('about:blank')` sends that string
 * unchanged. The receiver therefore has to accept null for these two channels. Calls that open or
 * navigate a tab may answer null instead of a result, so callers have to allow for it. Going back,
 * going forward, reloading and navigating name no tab, so the receiver has to know which one is
 * meant; closing and activating take a string. `setDefaultBrowserProxy` wants an explicit null
 * where no string is given.
 */
export const browserBridge = {
  openInAppBrowserTab: request<string | BrowserOpenTabInput, BrowserTabOpResult | null>(
    'desktop:browser-open-url',
    'own',
  ),
  closeInAppBrowserTab: request<string, void>('desktop:browser-close-tab', 'own'),
  newInAppBrowserTab: packedRequest<
    [input?: string | BrowserNewTabInput],
    string | BrowserNewTabInput | null,
    BrowserTabOpResult | null
  >('desktop:browser-new-tab', 'own', (input) => (input === undefined ? null : input)),
  navigateInAppBrowserTab: request<string, BrowserTabOpResult | null>('desktop:browser-navigate', 'own'),
  reopenInAppBrowserTabWithProxy: request<BrowserReopenTabInput, BrowserTabOpResult | null>(
    'desktop:browser-reopen-tab-proxy',
    'own',
  ),
  listBrowserProxies: request<void, BrowserProxySettings>('desktop:browser-proxies-list', 'reads'),
  saveBrowserProxyPreset: request<BrowserProxyPresetInput, BrowserProxySettings>(
    'desktop:browser-proxies-save',
    'unannounced',
  ),
  deleteBrowserProxyPreset: request<string, BrowserProxySettings>(
    'desktop:browser-proxies-delete',
    'unannounced',
  ),
  setDefaultBrowserProxy: request<string | null, BrowserProxySettings>(
    'desktop:browser-proxies-set-default',
    'unannounced',
  ),
  inAppBrowserGoBack: request<void, void>('desktop:browser-tab-back', 'own'),
  inAppBrowserGoForward: request<void, void>('desktop:browser-tab-forward', 'own'),
  inAppBrowserReload: request<void, void>('desktop:browser-tab-reload', 'own'),
  listInAppBrowserExtensions: request<void, InAppBrowserExtensionsResult>(
    'desktop:browser-extensions-list',
    'reads',
  ),
  installInAppBrowserExtensionLocal: packedRequest<
    [input?: BrowserExtensionInstallInput],
    BrowserExtensionInstallInput | null,
    InAppBrowserExtensionsResult
  >('desktop:browser-extensions-install-local', 'unannounced', (input) =>
    input === undefined ? null : input,
  ),
  installInAppBrowserExtensionWebStore: request<string, InAppBrowserExtensionsResult>(
    'desktop:browser-extensions-install-webstore',
    'unannounced',
  ),
  removeInAppBrowserExtension: request<string, InAppBrowserExtensionsResult>(
    'desktop:browser-extensions-remove',
    'unannounced',
  ),
  activateInAppBrowserTab: request<string, void>('desktop:browser-activate-tab', 'own'),
  setInAppBrowserTabsVisible: request<boolean, void>('desktop:browser-set-tabs-visible', 'own'),
  setInAppBrowserTabsBounds: request<BrowserTabsBounds, void>('desktop:browser-set-tabs-bounds', 'own'),
  /** Answers the address of the active tab's picture; `browser_view.ts` tells what comes from there. */
  openInAppBrowserView: request<BrowserViewDisplay, string | null>('desktop:browser-view-open', 'own'),
  sendInAppBrowserInput: request<BrowserViewInput, void>('desktop:browser-view-input', 'own'),
};
