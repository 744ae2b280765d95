/*
 * Lays out the in-app browser's top row: the scrolling tabs, the buttons for a new tab, and at the
 * far right the extensions and minimize buttons. Tabs and extensions come from the shared
 * inappBrowser state, while the screen holds whether the extensions panel is open and carries out
 * the actions. Clicking a tab asks the owner, through onPageWanted, to give the page the keyboard.
 */
import { useStore } from '@nanostores/react';
import { Minimize2, Plus, Puzzle } from 'lucide-react';
import { Button } from '../../design/button';
import { ChevronDownIcon } from '../../design/dropdown_menu';
import { useTabRow } from '../../design/tab_row';
import { useMessages } from '../../texts/message_formatter';
import type { BrowserScreen } from '../browser_screen';
import { useBrowserTexts } from '../browser_texts';
import { inappBrowser } from '../in_app_browser';
import { BrowserTab } from './browser_tab';
import { NewTabMenu } from './new_tab_menu';

/**
 * The plus button calls openTab inside an arrow function, so the click event isn't passed on as an
 * argument. That matters because NewTabMenu hands the same openTab the proxy choice as its
 * argument.
 */
function NewTabButtons({ screen }: { screen: BrowserScreen }) {
  const t = useMessages();
  const texts = useBrowserTexts();
  return (
    <div className="flex shrink-0 items-center text-muted-foreground">
      <Button
        testid="inapp-browser-new-tab"
        variant="ghost"
        size="icon-xs"
        aria-label={texts.newTab}
        title={texts.newTab}
        onClick={() => screen.openTab()}
      >
        <Plus aria-hidden className="size-icon-xs" />
      </Button>
      <NewTabMenu
        screen={screen}
        testid="inapp-browser-new-tab-dropdown"
        idPrefix="inapp-browser-new-tab"
        trigger={({ props }) => (
          <Button
            {...props}
            testid="inapp-browser-new-tab-menu"
            variant="ghost"
            size="icon-xs"
            className="w-icon-sm"
            aria-label={t('browserTabs.newTabMenu')}
            title={t('browserTabs.newTabMenu')}
          >
            <ChevronDownIcon aria-hidden />
          </Button>
        )}
      />
    </div>
  );
}

interface TabBarProps {
  screen: BrowserScreen;
  /** Gives the keyboard to the page. */
  onPageWanted(): void;
}

export function InAppBrowserTabBar({ screen, onPageWanted }: TabBarProps) {
  const t = useMessages();
  const texts = useBrowserTexts();
  const { tabs, activeTabId, isVisible, extensions } = useStore(inappBrowser.state);
  const { isExtensionsOpen } = useStore(screen.state);
  // While the browser isn't visible the row gets null in place of the active id, and the isActive
  // test below agrees: with activeTabId 'b' and isVisible false, tab 'b' isn't marked either.
  // Change both together, or the row and the marking would disagree.
  const tabRow = useTabRow(isVisible ? activeTabId : null);
  // The new-tab buttons stand outside the scrolling list, so they stay in reach however many tabs
  // there are. The screen's toggleExtensions and returnToWorkspace are passed as bare functions,
  // so they must work without being called on the screen object.
  return (
    <div className="flex min-w-none flex-1 items-center gap-stack">
      <ul
        ref={tabRow}
        aria-label={texts.tabs}
        className="flex min-w-none items-center gap-micro scroll-px-card-pad-sm overflow-x-auto px-card-pad-sm py-micro [mask-image:linear-gradient(to_right,transparent,black_var(--spacing-card-pad-sm),black_calc(100%-var(--spacing-card-pad-sm)),transparent)] [scrollbar-width:none]"
      >
        {tabs.map((tab) => (
          <BrowserTab
            key={tab.id}
            tab={tab}
            isActive={isVisible && tab.id === activeTabId}
            onPageWanted={onPageWanted}
          />
        ))}
      </ul>
      <NewTabButtons screen={screen} />
      <div className="ml-auto flex shrink-0 items-center gap-stack">
        <Button
          testid="inapp-browser-extensions-btn"
          variant="ghost"
          size="xs"
          title={texts.extensions}
          aria-pressed={isExtensionsOpen}
          className="text-muted-foreground aria-pressed:bg-accent aria-pressed:text-accent-foreground"
          onClick={screen.toggleExtensions}
        >
          <Puzzle aria-hidden />
          <span className="hidden @content:inline">{texts.extensionsShort}</span>
          <span data-testid="inapp-browser-extensions-count" className="tabular-nums">
            {extensions.length}
          </span>
        </Button>
        <Button
          testid="inapp-browser-toggle-visibility"
          variant="ghost"
          size="xs"
          title={t('browserTabs.minimize')}
          className="text-muted-foreground"
          onClick={screen.returnToWorkspace}
        >
          <Minimize2 aria-hidden />
          <span className="hidden @content:inline">{t('browserTabs.minimize')}</span>
        </Button>
      </div>
    </div>
  );
}
