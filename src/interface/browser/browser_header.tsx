/*
 * Draws the head of the browser screen, whose shape depends on whether there are tabs. With tabs,
 * one row holds the tab strip and a second one the history buttons, the address and the proxy of
 * the active tab. Without tabs, a single row shows the heading and a way back to the workspace,
 * and the history buttons move through the window's own screens. Both states come from stores, so
 * the header changes by itself when the first tab opens or the last one closes.
 */
import { useStore } from '@nanostores/react';
import { ChevronLeft, ChevronRight, type LucideIcon, Minimize2, RotateCw } from 'lucide-react';
import type { MouseEvent } from 'react';
import { Button } from '../design/button';
import { IconButton, type IconButtonProps } from '../design/icon_button';
import { mergeClasses } from '../design/merge_classes';
import { keepToastsBelow } from '../design/toasts_place';
import { goBack, goForward, navigationHistory } from '../navigation/navigation_history';
import { MenuButton } from '../navigation/window_controls';
import { BrowserAddressArea } from './address/address_field';
import type { BrowserScreen } from './browser_screen';
import { useBrowserTexts } from './browser_texts';
import { findActiveTab, inappBrowser } from './in_app_browser';
import { ProxyBadge } from './proxies/proxy_badge';
import { InAppBrowserTabBar } from './tabs/tab_bar';

interface BrowserHeaderProps {
  screen: BrowserScreen;
  /** Gives the keyboard to the page. */
  onPageWanted(): void;
}

interface HistoryButtonProps extends Pick<IconButtonProps, 'testid' | 'disabled' | 'onClick'> {
  label: string;
  icon: LucideIcon;
}

/**
 * The label appears as the button's tip; test id, disabled state and click handler are passed
 * through untouched.
 */
function HistoryButton({ label, icon: Icon, ...rest }: HistoryButtonProps) {
  return (
    <IconButton variant="ghost" size="icon-sm" tip={label} {...rest}>
      <Icon aria-hidden />
    </IconButton>
  );
}

/** Through the active tab's pages, or through the screens of the window while there is no tab. */
function HistoryButtons({ onPageWanted }: Pick<BrowserHeaderProps, 'onPageWanted'>) {
  const texts = useBrowserTexts();
  const browser = useStore(inappBrowser.state);
  // Read even while tabs are open, because hooks must run in the same order on each render.
  const screens = useStore(navigationHistory);
  const hasTabs = browser.tabs.length > 0;
  // With tabs but no active one found, the empty object makes both flags false, so back and
  // forward are disabled.
  const { canGoBack = false, canGoForward = false } = hasTabs ? (findActiveTab(browser) ?? {}) : screens;
  /** A click leaves the keyboard to the page; who came by keyboard stays. */
  const run =
    (action: () => unknown) =>
    ({ detail }: MouseEvent) => {
      action();
      // detail is the number of clicks: 1 or more for a mouse, 0 when the button is pressed with
      // Enter or Space. Moving the focus in the second case would take the keyboard user away from
      // the buttons.
      if (detail > 0) onPageWanted();
    };
  return (
    <>
      <HistoryButton
        testid="browser-history-back"
        label={texts.back}
        icon={ChevronLeft}
        disabled={!canGoBack}
        onClick={run(hasTabs ? inappBrowser.goBack : goBack)}
      />
      <HistoryButton
        testid="browser-history-forward"
        label={texts.forward}
        icon={ChevronRight}
        disabled={!canGoForward}
        onClick={run(hasTabs ? inappBrowser.goForward : goForward)}
      />
      {hasTabs && (
        <HistoryButton
          testid="inapp-browser-reload"
          label={texts.reload}
          icon={RotateCw}
          onClick={run(inappBrowser.reload)}
        />
      )}
    </>
  );
}

/**
 * Shared by both rows. The header height and the wider left padding on macOS are added to
 * whichever row is on top.
 */
const row = 'flex shrink-0 items-center gap-item-gap pr-card-compact pl-card-pad-sm';

/** The tabs, and below them what belongs to the active one. Without tabs a single row. */
export function BrowserHeader({ screen, onPageWanted }: BrowserHeaderProps) {
  const texts = useBrowserTexts();
  const browser = useStore(inappBrowser.state);
  // May be missing even though tabs exist; the proxy badge is then left out, while the address
  // field stays.
  const tab = findActiveTab(browser);
  // Also decides where the menu button sits, which is in the top row either way, and whether the
  // heading is visible or only there for screen readers.
  const hasTabs = browser.tabs.length > 0;
  return (
    <header
      ref={keepToastsBelow}
      data-testid="browser-page-header"
      data-desktop-drag
      className="@container shrink-0 select-none border-border-subtle border-b"
    >
      {hasTabs && (
        <div className={mergeClasses(row, 'h-header-h group-data-[os=macos]/window:pl-panel')}>
          <span className="flex text-muted-foreground">
            <MenuButton />
          </span>
          <h1 className="sr-only">{texts.heading}</h1>
          <InAppBrowserTabBar screen={screen} onPageWanted={onPageWanted} />
        </div>
      )}
      <div
        className={mergeClasses(
          row,
          hasTabs ? 'pb-control-tight' : 'h-header-h group-data-[os=macos]/window:pl-panel',
        )}
      >
        <div className="flex items-center text-muted-foreground">
          {!hasTabs && <MenuButton />}
          <HistoryButtons onPageWanted={onPageWanted} />
        </div>
        {hasTabs ? (
          <div data-desktop-no-drag className="flex min-w-none flex-1 items-center gap-stack">
            <BrowserAddressArea screen={screen} onLeave={onPageWanted} />
            {tab && <ProxyBadge screen={screen} proxy={tab.proxy} />}
          </div>
        ) : (
          <>
            <span className="h-icon-xs w-hairline shrink-0 bg-border" />
            <h1 className="font-semibold text-sm">{texts.heading}</h1>
            <Button
              testid="browser-back-to-workspace"
              variant="ghost"
              size="xs"
              className="ml-auto text-muted-foreground"
              onClick={screen.returnToWorkspace}
            >
              <Minimize2 aria-hidden />
              {texts.backToWorkspace}
            </Button>
          </>
        )}
      </div>
    </header>
  );
}
