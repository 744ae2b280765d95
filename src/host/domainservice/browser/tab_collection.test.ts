/*
 * Checks how a browser tab reports its page, how a window's tab collection chooses and finds tabs,
 * and how a reported rectangle becomes bounds. Tabs and viewports are real objects compared
 * through toDto and toBounds, so no browser view is needed.
 */
import { expect, test } from 'vitest';
import { BrowserTab, DIRECT_TAB_PROXY } from './browser_tab';
import { BrowserViewport } from './browser_viewport';
import { TabCollection } from './tab_collection';

test('a tab follows its page', () => {
  const tab = new BrowserTab('a', 'https://a.org/');
  tab.failLoading('no network', true, false);
  tab.applyNavigation('https://a.org/b', true, true);
  const failed = {
    id: 'a',
    url: 'https://a.org/b',
    title: 'https://a.org/',
    isLoading: false,
    canGoBack: true,
    canGoForward: true,
    proxy: DIRECT_TAB_PROXY,
    lastLoadError: 'no network',
  };
  expect(tab.toDto()).toEqual(failed);
  tab.startLoading();
  tab.applyTitle('');
  tab.applyFavicon('https://a.org/i.png');
  expect(tab.toDto()).toEqual({
    ...failed,
    title: 'https://a.org/b',
    isLoading: true,
    favicon: 'https://a.org/i.png',
    lastLoadError: null,
  });
});

test('closing the active tab names the newest one, closing the last hides the browser', () => {
  const tabs = new TabCollection();
  for (const id of ['a', 'b', 'c']) tabs.add(new BrowserTab(id, `https://${id}.org/`));
  tabs.activate('c');
  tabs.setVisible(true);
  expect(tabs.activate('x')).toBe(false);
  // The order matters: 'x' is unknown, 'c' is active and hands over to 'b', and 'a' goes without a
  // successor because it was not active.
  expect(['x', 'c', 'a'].map((id) => tabs.remove(id))).toEqual([
    { removed: false, nextActiveTabId: null },
    { removed: true, nextActiveTabId: 'b' },
    { removed: true, nextActiveTabId: null },
  ]);
  // Removing 'c' only named 'b' as the next tab. Without this call 'b' would not count as active,
  // and its removal would leave the browser visible.
  tabs.activate('b');
  expect(tabs.remove('b')).toEqual({ removed: true, nextActiveTabId: null });
  expect([tabs.size, tabs.activeTabId, tabs.isVisible]).toEqual([0, null, false]);
});

test('a tab is found by its exact address and proxy', () => {
  const tabs = new TabCollection();
  tabs.add(new BrowserTab('a', 'https://a.org/', { ...DIRECT_TAB_PROXY, proxyKey: 'office' }));
  tabs.add(new BrowserTab('b', 'https://a.org/'));
  const found = [
    tabs.findByUrl('https://a.org/'),
    tabs.findByUrl('https://a.org/', 'direct'),
    tabs.findByUrl('https://a.org'),
  ].map((tab) => tab?.id);
  // Without a proxy key the tab opened first wins, 'direct' passes over the 'office' tab, and a
  // missing final slash is already another address.
  expect(found).toEqual(['a', 'b', undefined]);
});

test('a reported rectangle is rounded, an incomplete one ignored', () => {
  const report = { x: -5.4, y: 10.5, width: -5, height: 7.4 };
  expect(BrowserViewport.fromRenderer(report)?.toBounds()).toEqual({ x: -5, y: 11, width: 0, height: 7 });
  expect(BrowserViewport.fromRenderer({ ...report, height: '7' })).toBeNull();
  const fallback = BrowserViewport.fallbackForContentSize(200, 50);
  expect(fallback.toBounds()).toEqual({ x: 224, y: 88, width: 0, height: 0 });
});
