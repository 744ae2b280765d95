import { beforeEach, expect, it, vi } from 'vitest';
import { FakeView } from '../../../platform/testing/fake_views';
import type { BrowserTabsState } from '../../../shared/api/browser_tabs';
import { createTestBrowser } from './testing/test_browser';

const PROXY = 'http://ann:secret@proxy.example:80';

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

const nextTurn = () => new Promise((resolve) => setImmediate(resolve));

function create() {
  const test = createTestBrowser();
  const { browser, views, window } = test;
  return {
    ...test,
    listViews: (): FakeView[] => [...views.sessions.values()].flatMap((session) => session.views),
    urls: () => browser.getState().tabs.map(({ url }) => url),
    /** The states that the window has been told since the last time. */
    async takePushes(): Promise<BrowserTabsState[]> {
      await nextTurn();
      return window.page.sent.splice(0).map(([, state]) => state as BrowserTabsState);
    },
  };
}

it('shows only the active tab, where the interface says and while it wants to see it', async () => {
  const { browser, listViews, window, takePushes } = create();
  await browser.openTab({ url: 'https://a.org/' });
  browser.setBounds({ x: 10, y: 12, width: 500, height: 400 });
  browser.setBounds({ x: 1, y: 1, width: '5', height: 4 });
  await browser.openTab({ url: 'https://b.org/' });
  const [first, second] = listViews();
  const show = () => [first?.shownIn === window, second?.shownIn === window];
  expect([show(), second?.bounds]).toEqual([[false, true], { x: 10, y: 40, width: 500, height: 400 }]);
  browser.setVisible(false);
  expect(show()).toEqual([false, false]);

  await takePushes();
  browser.setVisible(true);
  const { tabs } = browser.getState();
  browser.activateTab(tabs[0]?.id ?? '');
  first?.titleChanged.emit('A');
  expect(await takePushes()).toEqual([browser.getState()]);
  expect([show(), browser.getState().tabs[0]?.title]).toEqual([[true, false], 'A']);
});

it('opens an address once for each way to the network, unless asked for another tab', async () => {
  const { browser, urls, views } = create();
  for (const proxy of [undefined, undefined, PROXY, PROXY])
    await browser.openTab({ url: 'https://a.org/', proxy });
  await browser.newTab('a.org');
  expect(urls()).toEqual(['https://a.org/', 'https://a.org/', 'https://a.org/']);
  const [, throughProxy] = views.sessions.values();
  expect(throughProxy?.proxy).toEqual({ server: 'http://proxy.example:80', bypass: '<-loopback>' });
  // The interface would ask for the icon without the proxy, and never learns the password.
  throughProxy?.views[0]?.iconChanged.emit('https://a.org/icon.png');
  expect(browser.getState().tabs[1]).toMatchObject({ proxy: { label: 'http://ann:***@proxy.example:80' } });
  expect(browser.getState().tabs[1]).not.toHaveProperty('favicon');
  expect(await browser.openTab({ url: 'https://a.org/', proxy: 'nowhere' })).toMatchObject({ tabId: '' });
});

it('closes to the newest tab, and with the window all of them', async () => {
  const { browser, listViews, urls, takePushes } = create();
  for (const name of ['a', 'b', 'c']) await browser.openTab({ url: `https://${name}.org/` });
  const [first, second] = browser.getState().tabs;
  browser.activateTab(first?.id ?? '');
  await takePushes();
  browser.closeTab(first?.id ?? '');
  const [state, ...more] = await takePushes();
  expect([state?.activeTabId, more]).toEqual([browser.getState().tabs[1]?.id, []]);
  listViews()[2]?.close(); // The page itself did it.
  expect(urls()).toEqual(['https://b.org/']);
  expect(browser.getState().activeTabId).toBe(second?.id);
  browser.destroyAll();
  expect([listViews().every(({ isDestroyed }) => isDestroyed), urls()]).toEqual([true, []]);
  expect(await browser.openTab({ url: 'https://d.org/' })).toMatchObject({ tabId: '' });
});

it('asks before the user closes a tab in whose page something is unsaved', async () => {
  const { browser, listViews, urls } = create();
  for (const name of ['a', 'b']) await browser.openTab({ url: `https://${name}.org/` });
  const [first] = browser.getState().tabs;
  const [view] = listViews();
  if (!first || !view) throw new Error('There is no page.');
  view.isUnsaved = true;
  view.mayBeLeft = false;
  await browser.leaveTab(first.id);
  expect([urls().length, browser.getState().activeTabId]).toEqual([2, first.id]);
  view.mayBeLeft = true;
  await browser.leaveTab(first.id);
  expect(urls()).toEqual(['https://b.org/']);
});

it('sends what no tab may show to the system, and keeps sign-in pages for agents', async () => {
  const { browser, external, listViews, urls } = create();
  const signIn = 'https://login.a.org/';
  expect(await browser.openTab({ url: 'mailto:a@b.c' })).toBeNull();
  await browser.openTab({ url: 'https://a.org/' });
  const [view] = listViews();
  if (!view) throw new Error('There is no page.');
  // Without a hand of the user's a page opens nothing outside, and with one only one thing.
  view.requestNavigation(signIn);
  view.unspentInputs = 1;
  const wishes = [signIn, signIn, 'https://b.org/', 'ftp://a.org/'].map((url) => view.requestNavigation(url));
  view.unspentInputs = 1;
  view.newWindowRequested.emit(signIn);
  view.newWindowRequested.emit('https://new.org/');
  await nextTurn();
  expect([wishes, external]).toEqual([
    [false, false, true, false],
    ['mailto:a@b.c', signIn, signIn],
  ]);
  expect(urls()).toEqual(['https://a.org/', 'https://new.org/']);

  browser.agentTabs.remember('session', browser.getState().tabs[0]?.id ?? '', 'direct');
  expect(view.requestNavigation(signIn)).toBe(true);
  view.newWindowRequested.emit(signIn);
  await nextTurn();
  expect(urls().at(-1)).toBe(signIn);
});

it('lets users sign in where they have begun to', async () => {
  const { browser, external, listViews } = create();
  const signIn = 'https://a.org/login';
  await browser.openTab({ url: 'https://a.org/' });
  // A form is sent into a window of its own.
  listViews()[0]?.newWindowRequested.emit(signIn, () => new FakeView(''), true, true);
  await nextTurn();
  expect(browser.getState().tabs.length).toBe(2);
  // A server has led the tab here.
  const view = Object.assign(listViews()[0] ?? new FakeView(''), { url: signIn, unspentInputs: 1 });
  expect(view.requestNavigation(`${signIn}/code`)).toBe(true);
  view.newWindowRequested.emit(`${signIn}?window`);
  await nextTurn();
  expect([external, browser.getState().tabs.length]).toEqual([[`${signIn}?window`], 2]);
});

it('shows the very window that a page has opened, and returns to the page when it ends', async () => {
  const { browser, listViews } = create();
  for (const name of ['a', 'pay', 'c']) await browser.openTab({ url: `https://${name}.org/` });
  const [first, second] = browser.getState().tabs;
  const opened = new FakeView('');
  const takeOver = vi.fn(() => opened);
  // Only at once, also where another tab shows the address.
  listViews()[0]?.newWindowRequested.emit('https://login.a.org/', takeOver);
  expect(takeOver).not.toHaveBeenCalled();
  // Nothing but its address is wanted of this one.
  listViews()[0]?.newWindowRequested.emit('https://pay.org/', takeOver, false);
  expect([takeOver.mock.calls.length, browser.getState().activeTabId]).toEqual([0, second?.id]);
  listViews()[0]?.newWindowRequested.emit('https://pay.org/', takeOver, true);
  expect(takeOver).toHaveBeenCalledOnce();
  await nextTurn();
  expect([browser.getState().tabs.length, opened.calls]).toEqual([4, []]);

  // A second link to the same window shows it to whoever has pressed it.
  const { activeTabId } = browser.getState();
  browser.activateTab(first?.id ?? '');
  opened.raised.emit();
  expect(browser.getState().activeTabId).toBe(first?.id);
  Object.assign(listViews()[0] ?? {}, { isInUse: true });
  opened.raised.emit();
  expect(browser.getState().activeTabId).toBe(activeTabId);
  // Whoever is in quite another page stays there.
  browser.activateTab(second?.id ?? '');
  Object.assign(listViews()[1] ?? {}, { isInUse: true, holdsUser: true });
  opened.raised.emit();
  opened.newWindowRequested.emit('https://new.a.org/');
  await nextTurn();
  expect([browser.getState().tabs.length, browser.getState().activeTabId]).toEqual([5, second?.id]);
  // A tab that the user keeps after all still leads back.
  Object.assign(opened, { isUnsaved: true, mayBeLeft: false });
  await browser.leaveTab(activeTabId ?? '');
  browser.activateTab(activeTabId ?? '');
  opened.close();
  expect([browser.getState().tabs.length, browser.getState().activeTabId]).toEqual([4, first?.id]);
});

it('shows no site’s address over what the opener of a window may have written into it', async () => {
  const { browser, listViews, urls } = create();
  await browser.openTab({ url: 'https://a.org/' });
  listViews()[0]?.newWindowRequested.emit('https://bank.org/', () => new FakeView(''), true);
  await nextTurn();
  const [, before] = browser.getState().tabs;
  browser.reload();
  await nextTurn();
  expect([before?.url, before?.title, urls()[1]]).toEqual([
    'about:blank',
    'about:blank',
    'https://bank.org/',
  ]);
});

it('keeps sign-in pages in tabs with a proxy, since the system’s browser would go past it', async () => {
  const { browser, external, listViews, urls } = create();
  const signIn = 'https://a.org/login';
  await browser.openTab({ url: signIn, proxy: PROXY });
  await browser.newTab({ url: `${signIn}?new`, proxy: PROXY });
  await browser.newTab({ url: `${signIn}?lost`, proxy: 'nowhere' });
  const [view] = listViews();
  await browser.navigateActiveTab(`${signIn}?typed`);
  expect(view?.requestNavigation(signIn)).toBe(true);
  view?.newWindowRequested.emit(`${signIn}?window`);
  await nextTurn();
  expect([external, urls()]).toEqual([[], [signIn, `${signIn}?typed`, `${signIn}?window`]]);
});

it('takes what is typed as an address or a search, and tells why a page didn’t load', async () => {
  const { browser, urls } = create();
  await browser.navigateActiveTab('localhost:80/x');
  await browser.navigateActiveTab('two words');
  expect(urls()).toEqual(['https://www.bing.com/search?q=two%20words']);
  await expect(browser.navigateActiveTab('https://fail.org')).rejects.toThrow('ERR_FAILED (code=-2)');
  expect(browser.getState().tabs[0]?.lastLoadError).toBe('[BROWSER_LOAD_FAILED] ERR_FAILED (code=-2)');
  // The user had gone on before the new tab's own page was there.
  await browser.openTab({ url: 'https://abort.org/' });
  await nextTurn();
  expect(browser.getState().tabs[1]?.lastLoadError).toBeNull();
});

it('opens a tab’s page again through another proxy', async () => {
  const { browser } = create();
  await browser.openTab({ url: 'https://a.org/' });
  const tabId = browser.getState().activeTabId ?? '';
  const result = await browser.reopenTabWithProxy({ tabId, proxy: PROXY, closeOriginal: true });
  const { tabs, activeTabId } = browser.getState();
  expect(tabs.map(({ id, url, proxy }) => [id, url, proxy.mode])).toEqual([
    [result?.tabId, 'https://a.org/', 'custom'],
  ]);
  expect(activeTabId).toBe(result?.tabId);
  expect(await browser.reopenTabWithProxy({ tabId })).toEqual({
    tabId: '',
    error: `[BROWSER_TAB_NOT_FOUND] ${tabId}`,
  });
});

it('names each page without a title after its own address, without the login in it', async () => {
  const { browser, listViews } = create();
  await browser.openTab({ url: 'https://a.org/' });
  const [view] = listViews();
  const visit = (url: string, title: string) => {
    view?.navigated.emit(url, false);
    view?.titleChanged.emit(title);
    const [tab] = browser.getState().tabs;
    return [tab?.url, tab?.title];
  };
  const titles = [
    visit('https://a.org/1', ''),
    visit('https://joe:pw@a.org/2', ''),
    visit('https://a.org/3', 'Three'),
  ];
  expect(titles).toEqual([
    ['https://a.org/1', 'https://a.org/1'],
    ['https://a.org/2', 'https://a.org/2'],
    ['https://a.org/3', 'Three'],
  ]);
});

it('opens lost pages again in their tabs, but not one that ends its browser each time', async () => {
  const { browser, listViews, urls, window } = create();
  for (const name of ['a', 'b']) await browser.openTab({ url: `https://${name}.org/` });
  const { tabs, activeTabId } = browser.getState();
  for (const view of listViews()) view.close(true);
  await nextTurn();
  const [, , first, second] = listViews();
  expect(browser.getState()).toMatchObject({ tabs: tabs.map(({ id, url }) => ({ id, url })), activeTabId });
  expect([first?.url, second?.url, second?.shownIn === window]).toEqual([...urls(), true]);

  second?.close(true);
  await nextTurn();
  const third = listViews().at(-1);
  expect([third?.url, browser.getState().tabs[1]?.lastLoadError]).toEqual([
    '',
    '内置浏览器进程意外退出。重新加载即可再次打开此页面。',
  ]);
  browser.reload();
  await nextTurn();
  expect([third?.url, browser.getState().tabs[1]?.lastLoadError]).toEqual(['https://b.org/', null]);
});
