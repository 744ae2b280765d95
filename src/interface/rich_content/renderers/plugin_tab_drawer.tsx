/*
 * Draws the side drawer of extension tabs from the store in pluginTabs. Presses and keys call the
 * store's actions, and the new state comes back through useStore, so apart from focus nothing is
 * changed here directly. Every tab keeps its panel mounted, because a frame that leaves the
 * document loses its page; tabs out of sight are made inert instead. Two effects of the drawer
 * look after these living pages: one tells them whether they can be seen, the other takes the
 * keyboard from them when they are inert.
 */
import { useStore } from '@nanostores/react';
import {
  AppWindow,
  Blocks,
  FileText,
  Film,
  Globe,
  type LucideIcon,
  Maximize2,
  Minimize2,
  Music,
  Target,
  X,
} from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { IconButton } from '../../design/icon_button';
import { toastError } from '../../design/notify';
import { useTabRow } from '../../design/tab_row';
import { SideDrawer } from '../../navigation/panels/side_drawer';
import { tellPagesOfSight } from '../../resources/scripted_frame';
import { isWebAddress, readPageAddress } from '../../stores/page_address';
import { useInLocale } from '../../texts/bilingual_text';
import PluginRendererHost from './plugin_renderer_host';
import { type PluginTab, type PluginTabsState, pluginTabs } from './plugin_tabs';

const WIDTHS = { usual: 480, least: 320, most: 960, collapse: 200 };

const icons: Readonly<Record<string, LucideIcon | undefined>> = {
  globe: Globe,
  'file-text': FileText,
  film: Film,
  music: Music,
  target: Target,
};

/**
 * Used both for the id of a panel and for aria-controls of its tab, which have to agree for
 * assistive technology to link them.
 */
const panelIdOf = ({ id }: PluginTab) => `${id}-panel`;

/**
 * Just the active tab can be reached with the Tab key; the arrow keys of the strip lead to the
 * others.
 */
function TabItem({ tab, isActive }: { tab: PluginTab; isActive: boolean }) {
  const inLocale = useInLocale();
  const { id, title, icon = '' } = tab;
  // A tab without an icon, or with a name not listed above, gets the general one.
  const Icon = icons[icon] ?? Blocks;
  const close = inLocale({ zh: '关闭标签页', en: 'Close the tab' });
  return (
    <div
      role="presentation"
      className="plugin-tab"
      data-testid="plugin-tab-item"
      data-tab-id={id}
      data-active={isActive}
    >
      <button
        type="button"
        role="tab"
        aria-selected={isActive}
        aria-controls={panelIdOf(tab)}
        aria-keyshortcuts="Delete"
        tabIndex={isActive ? 0 : -1}
        title={title}
        onClick={() => pluginTabs.activateTab(id)}
      >
        <Icon aria-hidden />
        <span>{title}</span>
      </button>
      {/* For the pointer: a list of tabs may hold nothing but tabs, and the key does the same. */}
      <IconButton
        variant="ghost"
        size="icon-xs"
        aria-hidden
        tabIndex={-1}
        testid="plugin-tab-close"
        label={`${close} ${title}`}
        tip={close}
        onClick={() => pluginTabs.closeTab(id)}
      >
        <X aria-hidden />
      </IconButton>
    </div>
  );
}

function TabStrip({ tabs, activeTabId }: PluginTabsState) {
  const inLocale = useInLocale();
  const tabRow = useTabRow(activeTabId);
  // One handler on the strip serves all tabs, as their key events bubble up to it. It works from
  // the active tab in the store, not from the one that has the focus.
  function pressKey(event: KeyboardEvent<HTMLElement>): void {
    const strip = event.currentTarget;
    const index = tabs.findIndex(({ id }) => id === activeTabId);
    const steps: Record<string, number | undefined> = { ArrowLeft: -1, ArrowRight: 1 };
    const step = steps[event.key];
    // Keys may also come from a close button inside the strip, and those are left alone. An index
    // of -1 means that no tab is active, so there is nothing to step from.
    if (!(event.target instanceof HTMLElement) || event.target.role !== 'tab' || index === -1) return;
    // Steps wrap at both ends. Of three tabs, right from index 2 gives 3 % 3 = 0, the first; left
    // from index 0 gives -1 % 3 = -1, which at() reads as the last.
    if (event.key === 'Delete') pluginTabs.closeTab(tabs[index]?.id ?? '');
    else if (step) pluginTabs.activateTab(tabs.at((index + step) % tabs.length)?.id ?? '');
    else return;
    // Reached only for keys that were handled; others keep what the browser does with them.
    event.preventDefault();
    // The store has changed but the new selection may not be drawn yet, so the focus waits for the
    // next frame. After the last tab is closed there is nothing to find, and nothing happens.
    requestAnimationFrame(() => strip.querySelector<HTMLElement>('[aria-selected="true"]')?.focus());
  }
  return (
    <div
      ref={tabRow}
      role="tablist"
      className="plugin-tab-strip"
      data-testid="plugin-tab-strip"
      aria-label={inLocale({ zh: '已打开的插件标签页', en: 'Open tabs' })}
      onKeyDown={pressKey}
    >
      {tabs.map((tab) => (
        <TabItem key={tab.id} tab={tab} isActive={tab.id === activeTabId} />
      ))}
    </div>
  );
}

/** Only the main window has a browser for pages of the web. */
const needsBrowser = ({ surface, target }: PluginTab) =>
  surface === 'native-webview' && isWebAddress(readPageAddress(target.uri ?? target.path ?? ''));

function DrawerButtons({ tabs, activeTabId, maximized }: PluginTabsState) {
  const inLocale = useInLocale();
  // May be undefined, for instance with no tabs open; then there is no button for a separate
  // window.
  const activeTab = tabs.find(({ id }) => id === activeTabId);
  const labels = {
    window: inLocale({ zh: '在独立窗口打开', en: 'Open in a window' }),
    size: maximized
      ? inLocale({ zh: '还原宽度', en: 'Restore the width' })
      : inLocale({ zh: '最大化', en: 'Maximize' }),
    close: inLocale({ zh: '关闭抽屉', en: 'Close the drawer' }),
  };
  const button = { variant: 'ghost', size: 'icon-sm' } as const;
  const SizeIcon = maximized ? Minimize2 : Maximize2;
  return (
    <>
      {activeTab && !needsBrowser(activeTab) && (
        <IconButton
          {...button}
          testid="plugin-drawer-popout"
          tip={labels.window}
          onClick={() => pluginTabs.popOutTab(activeTab.id).catch(toastError)}
        >
          <AppWindow aria-hidden />
        </IconButton>
      )}
      <IconButton
        {...button}
        testid="plugin-drawer-maximize"
        tip={labels.size}
        onClick={pluginTabs.toggleMaximize}
      >
        <SizeIcon aria-hidden />
      </IconButton>
      <IconButton
        {...button}
        testid="plugin-drawer-close"
        tip={labels.close}
        onClick={pluginTabs.closeDrawer}
      >
        <X aria-hidden />
      </IconButton>
    </>
  );
}

/** The drawer for what extensions show beside the page, one tab for each thing. */
export default function PluginTabDrawer({ isCovered }: { isCovered: boolean }) {
  const inLocale = useInLocale();
  const state = useStore(pluginTabs.state);
  const { tabs, activeTabId, open, maximized } = state;
  // Being covered hides the drawer without changing the open state in the store, so it comes back
  // as it was once the cover is gone.
  const isHidden = !open || isCovered;
  const panels = useRef<HTMLDivElement>(null);
  // Acts only while the drawer is hidden. The cleanup runs when it is shown again, or goes away,
  // and tells the pages that they are in sight. The holder is kept in a variable because the ref
  // may already be empty by then.
  useEffect(() => {
    const holder = panels.current;
    if (!isHidden || !holder) return undefined;
    tellPagesOfSight(holder, false);
    return () => tellPagesOfSight(holder, true);
  }, [isHidden]);
  // The browser leaves the keyboard to the page that the user was in, also when it is out of sight.
  useEffect(() => {
    // Without a list of dependencies this runs after every render, since any of them may have made
    // the panel with the focused frame inert.
    const focused = document.activeElement;
    if (focused instanceof HTMLIFrameElement && focused.closest('[inert]')) focused.blur();
  });
  // Panels are keyed by the id of their tab, so closing one leaves the frames of the others in
  // place. A page counts as shown only if its tab is active and the drawer itself is in sight.
  return (
    <SideDrawer
      panelId="project-group-drawer"
      widths={WIDTHS}
      label={inLocale({ zh: '插件工作区抽屉', en: 'Extensions' })}
      testid="plugin-tab-drawer"
      isMaximized={maximized}
      isHidden={isHidden}
      onClose={pluginTabs.closeDrawer}
      header={
        <>
          <TabStrip {...state} />
          <DrawerButtons {...state} />
        </>
      }
    >
      <div ref={panels} className="plugin-tab-panels">
        {tabs.map((tab) => (
          <div
            key={tab.id}
            id={panelIdOf(tab)}
            role="tabpanel"
            aria-label={tab.title}
            data-testid="plugin-tab-panel"
            data-tab-id={tab.id}
            inert={tab.id !== activeTabId}
          >
            <PluginRendererHost
              target={tab.target}
              placement="drawer-tab"
              conversation={tab.conversation}
              isShown={!isHidden && tab.id === activeTabId}
              onTitleChange={(title) => pluginTabs.updateTabTitle(tab.id, title)}
            />
          </div>
        ))}
      </div>
    </SideDrawer>
  );
}
