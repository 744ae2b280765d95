/*
 * Gives the interface its operations on the in-app browser, its proxies and extensions, and one
 * check on the relay extension. Nearly all are built from the name of a bridge member and a
 * fallback: the member is looked up anew at each call, and the fallback speaks where the page
 * lacks it. Reads and tab commands then settle for an empty answer, proxy changes reject, and
 * extension calls report a failure in their result. Opening a tab is written out by hand, because
 * it also moves the page to the browser's screen.
 */
import type {
  BrowserOpenTabInput,
  BrowserProxySettings,
  BrowserTabOpResult,
  InAppBrowserExtensionsResult,
} from '../../shared/api/browser_records';
import type { RelayConnectedBrowser } from '../../shared/api/browser_relay_records';
import { inLocale } from '../texts/bilingual_text';
import { findRequest, listenerOperation, refusal, requestOperation } from './bridge_operation';
import { getPage } from './page';

/**
 * The fallback covers a missing member only; when the member is there and fails, its rejection
 * still reaches the caller.
 */
export const getBrowserSessionStatus = requestOperation('getBrowserSessionStatus', () => null);
export const listBrowserTargets = requestOperation('listBrowserTargets', () => []);
export const onBrowserSessionChanged = listenerOperation('onBrowserSessionChanged');

/** Opens an address in the in-app browser and shows that, unless the input says to stay. */
export async function openInAppBrowserTab(
  input: string | BrowserOpenTabInput,
): Promise<BrowserTabOpResult | null> {
  const page = getPage();
  const open = findRequest('openInAppBrowserTab');
  if (!open) {
    // Without the member the address goes to an ordinary new window. An input with no address, or
    // no page to open from, does nothing, and null comes back in each of these cases.
    const address = typeof input === 'string' ? input : input.url;
    if (address) page?.open(address, '_blank', 'noopener,noreferrer');
    return null;
  }
  const result = await open(input);
  const stays = typeof input !== 'string' && input.stayOnCurrentRoute === true;
  // The route changes only after a tab id has come back, so a failed opening leaves the user where
  // they were. A plain string has no way to ask to stay; a record does so with stayOnCurrentRoute
  // set to exactly true.
  if (page && result?.tabId && !stays && page.location.hash !== '#browser') page.location.hash = '#browser';
  return result;
}

export const newInAppBrowserTab = requestOperation('newInAppBrowserTab', () => null);
export const navigateInAppBrowserTab = requestOperation('navigateInAppBrowserTab', () => null);
export const reopenInAppBrowserTabWithProxy = requestOperation('reopenInAppBrowserTabWithProxy', () => null);
export const closeInAppBrowserTab = requestOperation('closeInAppBrowserTab', () => {});
export const activateInAppBrowserTab = requestOperation('activateInAppBrowserTab', () => {});
export const setInAppBrowserTabsVisible = requestOperation('setInAppBrowserTabsVisible', () => {});
export const setInAppBrowserTabsBounds = requestOperation('setInAppBrowserTabsBounds', () => {});
export const openInAppBrowserView = requestOperation('openInAppBrowserView', () => null);
export const sendInAppBrowserInput = requestOperation('sendInAppBrowserInput', () => {});
export const inAppBrowserGoBack = requestOperation('inAppBrowserGoBack', () => {});
export const inAppBrowserGoForward = requestOperation('inAppBrowserGoForward', () => {});
export const inAppBrowserReload = requestOperation('inAppBrowserReload', () => {});
/**
 * The one operation here whose exported name differs from that of its member, so a search for the
 * bridge's name has to use the quoted one.
 */
export const setInAppBrowserTabTooltip = requestOperation('inAppBrowserSetTabTooltip', () => {});
export const onInAppBrowserTabsUpdated = listenerOperation('onInAppBrowserTabsUpdated');

export const listBrowserProxies = requestOperation(
  'listBrowserProxies',
  (): BrowserProxySettings => ({ presets: [], defaultPresetId: null }),
);
/**
 * There is no harmless answer for a change that was not made, so this and the next two reject. The
 * wording is picked when the call fails, not when the module loads.
 */
export const saveBrowserProxyPreset = requestOperation(
  'saveBrowserProxyPreset',
  refusal({
    zh: '桌面桥接不可用，无法保存代理预设',
    en: 'Proxies can only be saved in the desktop application.',
  }),
);
export const deleteBrowserProxyPreset = requestOperation(
  'deleteBrowserProxyPreset',
  refusal({
    zh: '桌面桥接不可用，无法删除代理预设',
    en: 'Proxies can only be deleted in the desktop application.',
  }),
);
export const setDefaultBrowserProxy = requestOperation(
  'setDefaultBrowserProxy',
  refusal({
    zh: '桌面桥接不可用，无法更新默认代理',
    en: 'The proxy for new tabs can only be chosen in the desktop application.',
  }),
);

/**
 * Built anew for each call, so the text is chosen at that moment and no two callers share the
 * list.
 */
const noExtensions = (): InAppBrowserExtensionsResult => ({
  ok: false,
  extensions: [],
  error: inLocale({
    zh: '桌面桥接不可用，无法管理浏览器插件',
    en: 'Browser extensions can only be managed in the desktop application.',
  }),
});
export const listInAppBrowserExtensions = requestOperation('listInAppBrowserExtensions', noExtensions);
export const installInAppBrowserExtensionLocal = requestOperation(
  'installInAppBrowserExtensionLocal',
  noExtensions,
);
export const installInAppBrowserExtensionWebStore = requestOperation(
  'installInAppBrowserExtensionWebStore',
  noExtensions,
);
export const removeInAppBrowserExtension = requestOperation('removeInAppBrowserExtension', noExtensions);

/** In Chinese; the screens have the English beside it. */
export const RELAY_EXTENSION_UPDATE_HINT =
  '扩展需更新：请在 edge://extensions 重新加载扩展以启用上传等新能力';

/** Whether the relay extension in a browser of the user is from before uploads. */
export function relayBrowserNeedsExtensionUpdate(
  browser: Pick<RelayConnectedBrowser, 'capabilities' | 'extensionVersion'>,
): boolean {
  const { capabilities = [], extensionVersion } = browser;
  // An empty capability list proves nothing, so it doesn't count as outdated by itself. Version
  // 0.2.0 with no capabilities gives false, with only 'page.click' true, and with 'page.upload'
  // among them false; version 0.1.0 gives true whatever it lists.
  return extensionVersion === '0.1.0' || (capabilities.length > 0 && !capabilities.includes('page.upload'));
}
