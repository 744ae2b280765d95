/*
 * Keeps what the interface knows of the window's browser and passes its commands to the host. Tabs
 * arrive as pushes, while proxies and extensions are taken from the answers to requests. Commands
 * that change proxies or extensions run through a wrapper that sets a busy flag, clears the old
 * error and drops the flag at the end. The ways of opening a tab share another wrapper, which
 * turns a rejection into an answer. Components read the one store made at the end, and tests make
 * their own.
 */
import { atom, readonlyType } from 'nanostores';
import type {
  BrowserExtensionInstallInput,
  BrowserNewTabInput,
  BrowserOpenTabInput,
  BrowserProxyPresetDto,
  BrowserProxyPresetInput,
  BrowserProxySettings,
  BrowserReopenTabInput,
  BrowserTabOpResult,
  InAppBrowserExtension,
  InAppBrowserExtensionsResult,
} from '../../shared/api/browser_records';
import type { BrowserTabDto, BrowserTabsState } from '../../shared/api/browser_tabs';
import { withoutCode } from '../../shared/api/failure';
import {
  activateInAppBrowserTab,
  closeInAppBrowserTab,
  deleteBrowserProxyPreset,
  inAppBrowserGoBack,
  inAppBrowserGoForward,
  inAppBrowserReload,
  installInAppBrowserExtensionLocal,
  installInAppBrowserExtensionWebStore,
  listBrowserProxies,
  listInAppBrowserExtensions,
  navigateInAppBrowserTab,
  newInAppBrowserTab,
  onInAppBrowserTabsUpdated,
  openInAppBrowserTab,
  removeInAppBrowserExtension,
  reopenInAppBrowserTabWithProxy,
  saveBrowserProxyPreset,
  setDefaultBrowserProxy,
  setInAppBrowserTabsBounds,
  setInAppBrowserTabsVisible,
} from '../data/browser_operations';
import { formatErrorMessage } from '../design/notify';
import { changerOf } from '../stores/change_state';
import { createLazyStore } from '../stores/lazy_store';

/**
 * Proxies and extensions each have their own busy flag and error, so work on one doesn't block or
 * overwrite the other.
 */
export interface InAppBrowserState extends Readonly<BrowserTabsState> {
  readonly extensions: readonly InAppBrowserExtension[];
  readonly extensionsBusy: boolean;
  readonly extensionsError: string | null;
  readonly proxyPresets: readonly BrowserProxyPresetDto[];
  /** Without one, new tabs connect directly. */
  readonly defaultProxyPresetId: string | null;
  readonly proxyBusy: boolean;
  readonly proxyError: string | null;
  /** Why the last tab couldn't be opened. */
  readonly lastTabOperationError: string | null;
}

/**
 * Undefined when no tab is active, and also when the active id isn't among the tabs.
 */
export const findActiveTab = ({ tabs, activeTabId }: InAppBrowserState): BrowserTabDto | undefined =>
  tabs.find(({ id }) => id === activeTabId);

/**
 * Takes the code out of a load error before it is shown. The tab is copied for this, so the pushed
 * record stays unchanged.
 */
const describeTab = (tab: BrowserTabDto): BrowserTabDto =>
  tab.lastLoadError ? { ...tab, lastLoadError: withoutCode(tab.lastLoadError) } : tab;

/**
 * The browser of the window, as the host keeps it. Tabs are only ever pushed: no operation changes them here, and
 * until the first push there seem to be none.
 */
export function createInAppBrowser() {
  const state = createLazyStore(
    atom<InAppBrowserState>({
      tabs: [],
      activeTabId: null,
      isVisible: false,
      extensions: [],
      extensionsBusy: false,
      extensionsError: null,
      proxyPresets: [],
      defaultProxyPresetId: null,
      proxyBusy: false,
      proxyError: null,
      lastTabOperationError: null,
    }),
    () =>
      onInAppBrowserTabsUpdated(({ tabs, activeTabId, isVisible }) =>
        change({ tabs: tabs.map(describeTab), activeTabId, isVisible }),
      ),
  );
  // Made after the store because it needs it. The push handler above refers to it already, but
  // reads it only when a push arrives.
  const change = changerOf(state);

  /** Never rejects: a failure is in the answer, and stays on show until a tab opens. */
  async function openingTab(operation: Promise<BrowserTabOpResult | null>) {
    // A rejected call takes the shape of a reported failure, with an empty tabId, so one path
    // below handles both.
    const result = await operation.catch(
      (failure: unknown): BrowserTabOpResult => ({ tabId: '', error: formatErrorMessage(failure) }),
    );
    if (result?.error) {
      const error = formatErrorMessage(result.error);
      change({ lastTabOperationError: error });
      // The caller gets the same wording as the state, not the host's raw text.
      return { ...result, error };
    }
    // An answer of null, as for an address that goes to the system, opened no tab and reported no
    // error. It leaves an earlier message in place.
    if (result?.tabId) change({ lastTabOperationError: null });
    return result;
  }

  const takeProxies = ({ presets, defaultPresetId }: BrowserProxySettings) =>
    change({ proxyPresets: presets, defaultProxyPresetId: defaultPresetId });

  // The operation has already begun when its promise is passed in. The busy flag is still set
  // before the caller gets control back, as nothing is awaited first.
  async function changingProxies(operation: Promise<BrowserProxySettings>) {
    change({ proxyBusy: true, proxyError: null });
    try {
      const settings = await operation;
      takeProxies(settings);
      return settings;
    } catch (failure) {
      change({ proxyError: formatErrorMessage(failure) });
      // Thrown on so that the caller learns of it too. The presets and the default keep their last
      // values.
      throw failure;
    } finally {
      change({ proxyBusy: false });
    }
  }

  function takeExtensions({ ok, canceled, extensions, error }: InAppBrowserExtensionsResult): void {
    // The list is taken even from a failed answer. With ok false, the error 'no package' is shown,
    // but the same answer marked canceled shows nothing, since the user closed the chooser.
    change({ extensions, extensionsError: ok || canceled || !error ? null : formatErrorMessage(error) });
  }

  // Unlike changingProxies, this doesn't record a rejection: the flag is dropped, extensionsError
  // stays null, and the caller has to show the failure.
  async function changingExtensions(operation: Promise<InAppBrowserExtensionsResult>) {
    change({ extensionsBusy: true, extensionsError: null });
    try {
      const result = await operation;
      takeExtensions(result);
      return result;
    } finally {
      change({ extensionsBusy: false });
    }
  }

  return {
    state: readonlyType(state),

    /** Also leads to the browser's screen, unless the input says to stay. */
    open: (input: string | BrowserOpenTabInput) => openingTab(openInAppBrowserTab(input)),
    newTab: (input?: string | BrowserNewTabInput) => openingTab(newInAppBrowserTab(input)),
    reopenWithProxy: (input: BrowserReopenTabInput) => openingTab(reopenInAppBrowserTabWithProxy(input)),
    clearTabError: () => change({ lastTabOperationError: null }),

    // From here to activate, the commands go straight to the host. Their failures reach the caller
    // and don't touch lastTabOperationError.
    navigate: (text: string) => navigateInAppBrowserTab(text),
    goBack: () => inAppBrowserGoBack(),
    goForward: () => inAppBrowserGoForward(),
    reload: () => inAppBrowserReload(),
    close: (tabId: string) => closeInAppBrowserTab(tabId),
    activate: (tabId: string) => activateInAppBrowserTab(tabId),
    setVisible: setInAppBrowserTabsVisible,
    setBounds: setInAppBrowserTabsBounds,

    /** Keeps what it had when the host doesn't answer. */
    async refreshProxies(): Promise<void> {
      // A failed read doesn't set proxyError either, and the promise still resolves, so a menu can
      // call this as it opens and ignore the result.
      await listBrowserProxies().then(takeProxies, () => {});
    },
    clearProxyError: () => change({ proxyError: null }),
    saveProxyPreset: (input: BrowserProxyPresetInput) => changingProxies(saveBrowserProxyPreset(input)),
    deleteProxyPreset: (presetId: string) => changingProxies(deleteBrowserProxyPreset(presetId)),
    // Null takes the default away.
    setDefaultProxy: (presetId: string | null) => changingProxies(setDefaultBrowserProxy(presetId)),

    // Sets no busy flag, and a rejected read reaches the caller.
    async refreshExtensions(): Promise<void> {
      takeExtensions(await listInAppBrowserExtensions());
    },
    /** Without a path the host shows a chooser. */
    installExtensionLocal: (kind: BrowserExtensionInstallInput['kind'], sourcePath?: string) =>
      changingExtensions(installInAppBrowserExtensionLocal({ kind, sourcePath })),
    installExtensionWebStore: (text: string) =>
      changingExtensions(installInAppBrowserExtensionWebStore(text)),
    removeExtension: (extensionId: string) => changingExtensions(removeInAppBrowserExtension(extensionId)),
  };
}

export type InAppBrowser = ReturnType<typeof createInAppBrowser>;

/**
 * The instance that the components share. A second one would have its own flags and errors, and
 * they wouldn't see them.
 */
export const inappBrowser = createInAppBrowser();
