/*
 * Answers a window's requests about in-app browser tabs, browser proxies and browser extensions.
 * The gate hands a handler the calling window's binding with the raw input, and most handlers read
 * that input into a checked shape before passing it on. A binding without inAppBrowser is an
 * ordinary case: tab requests then answer null or do nothing, and extension requests answer a
 * not-ready result. The proxy handlers ignore the binding, because their service is shared between
 * windows.
 */
import type { ViewsPort } from '../../../platform/view_port';
import { browserBridge } from '../../../shared/api/bridge/browser.bridge';
import type { RequestEntry } from '../../../shared/api/bridge/table_entry';
import type { InAppBrowserExtensionsResult } from '../../../shared/api/browser_records';
import { messageOf } from '../../../shared/api/failure';
import { isRecord, recordOf } from '../../../shared/api/json_record';
import { textOrEmpty, trimmed } from '../../../shared/api/json_value';
import type { BrowserProxyService } from '../../bizservice/browser/browser_proxy_service';
import type { InAppBrowserOrchestrator } from '../../bizservice/browser/in_app_browser_orchestrator';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { redactProxyCredentials } from '../../common/proxy_credentials';
import { browserExtensionTexts } from '../../common/texts/browser_extension_texts';
import { isOAuthOrExternalAuthUrl } from '../../domainservice/browser/navigation_policy';
import { readProxyPresetInput, readTabRequest } from '../dto/browser_request.dto';
import { readBrowserViewDisplay, readBrowserViewInput } from '../dto/browser_view_input.dto';
import { trimmedText } from '../dto/request_checks';
import type { IpcGate } from './gate';
import type { IpcHostCapabilities } from './handler_ports';

interface BrowserIpcOptions {
  gate: IpcGate;
  host: IpcHostCapabilities;
  proxyService: BrowserProxyService;
  /**
   * The handlers here can reach just these two methods of the port; using another one means
   * widening the Pick.
   */
  views: Pick<ViewsPort, 'openPicture' | 'sendInput'>;
}

/** Every window drives its own tabs; a preview window has none. The proxies are the same for all. */
export function registerBrowserIpc({ gate, host, proxyService, views }: BrowserIpcOptions): void {
  /** Without tabs a window can still hand sign-in pages to the system's browser, where they belong. */
  function openWithoutTabs(url: string): null {
    // The opening isn't awaited: the caller gets null at once, and a failure ends as a console
    // warning instead of an unhandled rejection. An address that the policy doesn't recognise is
    // dropped without a message.
    if (isOAuthOrExternalAuthUrl(url))
      host.openExternal(url).catch((error) => console.warn('[browser.ipc] Sign-in page not opened:', error));
    return null;
  }

  gate.handle(browserBridge.openInAppBrowserTab, async ({ inAppBrowser }, input) => {
    const { url = '', proxy, newTab, isBeside } = readTabRequest(input);
    // This check comes before the one for tabs, so an empty address reaches neither a tab nor the
    // system's browser.
    if (!url) return null;
    if (!inAppBrowser) return openWithoutTabs(url);
    const result = await inAppBrowser.openTab({ url, proxy, allowDuplicate: newTab });
    // The id is known only once openTab has answered, so leaving the tab to the user has to come
    // after it. A result without an id skips this step and is still returned as it is.
    if (isBeside && result?.tabId) inAppBrowser.agentTabs.leaveToUser(result.tabId);
    return result;
  });
  gate.handle(browserBridge.newInAppBrowserTab, async ({ inAppBrowser }, input) => {
    const { url, proxy } = readTabRequest(input);
    // A missing address doesn't stop this request: newTab receives undefined, while
    // openWithoutTabs needs a string and gets an empty one.
    return inAppBrowser ? inAppBrowser.newTab({ url, proxy }) : openWithoutTabs(url ?? '');
  });
  gate.handle(browserBridge.reopenInAppBrowserTabWithProxy, async ({ inAppBrowser }, input) => {
    const tabId = trimmedText(input, 'tabId');
    if (!tabId || !inAppBrowser) return null;
    // Only a real true counts. With 'true' or 1 the flag is false, so a loosely typed value can't
    // ask for the original tab to be closed.
    const closeOriginal = recordOf(input).closeOriginal === true;
    return inAppBrowser.reopenTabWithProxy({ tabId, proxy: trimmedText(input, 'proxy'), closeOriginal });
  });
  gate.handle(browserBridge.navigateInAppBrowserTab, async ({ inAppBrowser }, input) => {
    const address = trimmed(input);
    // An empty address, a window without tabs and a falsy result of the navigation all end as
    // null, so the caller has one value to check for.
    return (address && (await inAppBrowser?.navigateActiveTab(address))) || null;
  });

  // Registers a command that has no answer. The braces around the handler's body drop whatever act
  // returns, so a command that needs its result awaited or reported should use gate.handle
  // directly.
  const control = <Arguments extends unknown[], Payload>(
    entry: RequestEntry<Arguments, Payload, void>,
    act: (browser: InAppBrowserOrchestrator, input: unknown) => void,
  ) =>
    gate.handle(entry, ({ inAppBrowser }, input) => {
      if (inAppBrowser) act(inAppBrowser, input);
    });
  control(browserBridge.inAppBrowserGoBack, (browser) => browser.goBack());
  control(browserBridge.inAppBrowserGoForward, (browser) => browser.goForward());
  control(browserBridge.inAppBrowserReload, (browser) => browser.reload());
  control(browserBridge.closeInAppBrowserTab, (browser, tabId) => browser.leaveTab(textOrEmpty(tabId)));
  control(browserBridge.activateInAppBrowserTab, (browser, tabId) => browser.activateTab(textOrEmpty(tabId)));
  // Truthiness decides: undefined and 0 become false, but a non-empty text becomes true, even
  // 'false'.
  control(browserBridge.setInAppBrowserTabsVisible, (browser, value) => browser.setVisible(Boolean(value)));
  // The bounds go on exactly as they came, so checking their shape is left to setBounds.
  control(browserBridge.setInAppBrowserTabsBounds, (browser, bounds) => browser.setBounds(bounds));

  gate.handle(browserBridge.openInAppBrowserView, async ({ window, inAppBrowser }, input) => {
    const display = readBrowserViewDisplay(input);
    // Without tabs, or with a display that can't be read, no picture opens and the answer is null.
    return inAppBrowser && display ? views.openPicture(window, display) : null;
  });
  gate.handle(browserBridge.sendInAppBrowserInput, ({ window }, payload) => {
    const input = readBrowserViewInput(payload);
    // Input that the reader rejects is dropped silently; the sender gets no error for it.
    if (input) views.sendInput(window, input);
  });

  registerProxies(gate, proxyService);
  registerExtensions(gate, host);
}

function registerProxies(gate: IpcGate, proxies: BrowserProxyService): void {
  gate.handle(browserBridge.listBrowserProxies, () => proxies.listSettings());
  gate.handle(browserBridge.saveBrowserProxyPreset, (_binding, input) => {
    // Reading the input sits inside the try together with saving, since a message thrown by either
    // may quote the proxy's address with its user and password. Only the redacted message goes
    // into the new error; the caught one isn't attached as a cause.
    try {
      return proxies.upsertPreset(readProxyPresetInput(input));
    } catch (error) {
      throw new Error(redactProxyCredentials(messageOf(error)));
    }
  });
  gate.handle(browserBridge.deleteBrowserProxyPreset, (_binding, id) =>
    proxies.deletePreset(textOrEmpty(id)),
  );
  // An id that isn't a string becomes null, so null is the way to name no preset at all.
  gate.handle(browserBridge.setDefaultBrowserProxy, (_binding, id) =>
    proxies.setDefaultPreset(typeof id === 'string' ? id : null),
  );
}

function registerExtensions(gate: IpcGate, host: IpcHostCapabilities): void {
  // Being a function, it looks the text up anew for each refusal instead of keeping the one from
  // registration.
  const withoutBrowser = (): InAppBrowserExtensionsResult => ({
    ok: false,
    extensions: [],
    error: browserExtensionTexts().notReady,
  });

  async function chooseSource({ window }: WindowBinding, input: unknown): Promise<string | undefined> {
    const texts = browserExtensionTexts();
    // Only the exact kind 'archive' asks for a file; a missing or different kind asks for a
    // folder.
    const isArchive = isRecord(input) && input.kind === 'archive';
    const { canceled, filePaths } = await host.showOpenDialog(
      window,
      isArchive
        ? {
            title: texts.chooseArchive,
            properties: ['openFile'],
            filters: [{ name: texts.archives, extensions: ['crx', 'zip'] }],
          }
        : { title: texts.chooseFolder, properties: ['openDirectory'] },
    );
    // An empty selection also gives undefined, because filePaths[0] doesn't exist then. The caller
    // treats both as a cancelled choice.
    return canceled ? undefined : filePaths[0];
  }

  gate.handle(browserBridge.listInAppBrowserExtensions, async ({ inAppBrowser }) =>
    inAppBrowser ? { ok: true, extensions: await inAppBrowser.listExtensions() } : withoutBrowser(),
  );
  gate.handle(browserBridge.installInAppBrowserExtensionLocal, async (binding, input) => {
    const { inAppBrowser } = binding;
    if (!inAppBrowser) return withoutBrowser();
    // A path in the request wins, and the dialog appears only when there is none.
    const path = trimmedText(input, 'sourcePath') || (await chooseSource(binding, input));
    // Giving up isn't reported as an error: canceled marks it, and the current extensions come
    // along so that the caller's list stays usable.
    if (!path) return { ok: false, canceled: true, extensions: await inAppBrowser.listExtensions() };
    return inAppBrowser.changeExtensions((extensions) => extensions.installFromLocal(path));
  });
  gate.handle(browserBridge.installInAppBrowserExtensionWebStore, async ({ inAppBrowser }, input) =>
    inAppBrowser
      ? inAppBrowser.changeExtensions((extensions) => extensions.installFromWebStore(textOrEmpty(input)))
      : withoutBrowser(),
  );
  gate.handle(browserBridge.removeInAppBrowserExtension, async ({ inAppBrowser }, id) =>
    inAppBrowser
      ? inAppBrowser.changeExtensions((extensions) => extensions.remove(textOrEmpty(id)))
      : withoutBrowser(),
  );
}
