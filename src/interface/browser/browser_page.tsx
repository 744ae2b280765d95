/*
 * Lays out the browser's header, error banner and proxy dialog around one changing middle: the
 * extensions, the active page or the empty state. Tabs come from the shared `inappBrowser` store,
 * while what belongs to this page alone lives in a screen object made once per mount. User actions
 * go to the screen or the browser, and their results come back through the stores, which redraw
 * the page. The screen has to be started after mounting and stopped on unmounting.
 */
import { useStore } from '@nanostores/react';
import { useEffect, useRef, useState } from 'react';
import { Button } from '../design/button';
import { activeRoute } from '../navigation/active_route';
import { useMessages } from '../texts/message_formatter';
import { BrowserHeader } from './browser_header';
import { createBrowserScreen } from './browser_screen';
import { installBrowserShortcuts } from './browser_shortcuts';
import { BrowserView, type BrowserViewHandle } from './browser_view';
import { BrowserEmptyState } from './empty_browser';
import { BrowserExtensionsPanel } from './extensions/extensions_panel';
import { findActiveTab, inappBrowser } from './in_app_browser';
import { CustomProxyDialog } from './proxies/custom_proxy_dialog';
import { describeBrowserDriver } from './relay/browser_driver';
import { RelayStatusBar } from './relay/relay_status_bar';

/** Why the last tab didn't open or the active one didn't load. */
function ErrorBanner() {
  const t = useMessages();
  const browser = useStore(inappBrowser.state);
  const { lastTabOperationError } = browser;
  // A failed operation hides a failed load. With 'no' from the operation and 'timeout' from the
  // active tab, the banner says 'no' and can be dismissed; with 'timeout' alone it adds the prefix
  // and has no button.
  const error = lastTabOperationError ?? findActiveTab(browser)?.lastLoadError;
  if (!error) return null;
  return (
    <div
      role="alert"
      data-testid="inapp-browser-proxy-error"
      className="flex min-h-control-md shrink-0 items-center gap-item-gap border-destructive/veil border-b bg-destructive/wash px-panel text-destructive-text text-xs"
    >
      <span title={error} className="min-w-none flex-1 select-text truncate">
        {lastTabOperationError ?? t('browserTabs.proxyLoadFailedPrefix', { message: error })}
      </span>
      {/* What a tab tells goes with its next load. */}
      {lastTabOperationError && (
        <Button
          testid="inapp-browser-proxy-error-dismiss"
          variant="outline"
          size="xs"
          onClick={inappBrowser.clearTabError}
        >
          {t('browserTabs.proxyErrorDismiss')}
        </Button>
      )}
    </div>
  );
}

/** The tabs of the window's browser. */
export function BrowserPage() {
  // The initializer runs once per mount, so redraws keep the same screen and its dialog.
  // `lastWorkspaceHash` is handed over as a function, to be asked when the user goes back and not
  // now.
  const [screen] = useState(() =>
    createBrowserScreen({
      browser: inappBrowser,
      address: window.location,
      lastWorkspaceHash: activeRoute.lastWorkspaceHash,
    }),
  );
  // `start` returns its own cleanup, which React runs on unmount; its last step tells the host
  // that the page is no longer shown.
  useEffect(screen.start, []);
  useEffect(() => installBrowserShortcuts(screen.runShortcut), [screen.runShortcut]);
  const view = useRef<BrowserViewHandle>(null);
  // In the next frame, because it may only come back with what the user has just done.
  const focusPage = () => void requestAnimationFrame(() => view.current?.focus());
  const browser = useStore(inappBrowser.state);
  const { tabs } = browser;
  const { isExtensionsOpen } = useStore(screen.state);
  // Has to agree with `updatePage` in the screen, which tells the host by the same condition
  // whether to show the page. Two tabs with the extensions open give false, and so do no tabs at
  // all.
  const isPageShown = tabs.length > 0 && !isExtensionsOpen;
  // Runs after the view has mounted, so its handle is there. A field that still has the focus,
  // such as the address bar, keeps it.
  useEffect(() => {
    // The button that led to the page has gone, and the focus with it.
    if (isPageShown && document.activeElement === document.body) view.current?.focus();
  }, [isPageShown]);
  const relayStatus = useStore(screen.relayTabs.status);
  const driver = describeBrowserDriver(useStore(screen.agentBrowser.state), relayStatus);

  return (
    <div className="flex h-full flex-col">
      <BrowserHeader screen={screen} onPageWanted={focusPage} />
      <div
        data-browser-driver={driver.kind}
        data-browser-driver-name={driver.name ?? ''}
        data-passkey-supported={driver.isPasskeySupported}
        className="flex min-h-none flex-1 flex-col"
      >
        {driver.kind === 'relay' && (
          <RelayStatusBar relay={screen.relayTabs} onOpenSettings={screen.openProxySettings} />
        )}
        {!isExtensionsOpen && <ErrorBanner />}
        {isExtensionsOpen && <BrowserExtensionsPanel onClose={screen.toggleExtensions} />}
        {isPageShown && (
          <div data-testid="inapp-browser-viewport" className="relative flex min-h-none flex-1">
            <BrowserView ref={view} className="flex-1" />
            {findActiveTab(browser)?.isLoading && <span aria-hidden className="on-its-way appear-late" />}
          </div>
        )}
        {!isExtensionsOpen && tabs.length === 0 && <BrowserEmptyState screen={screen} />}
      </div>
      <CustomProxyDialog screen={screen} />
    </div>
  );
}

export default BrowserPage;
