/*
 * Drives the address bar against a scripted browser whose state is an atom. Pushes of the host are
 * imitated by replacing the tab, and each navigation is recorded and stays pending until the test
 * ends it. The tests can thus put typing, pushes and results in an exact order and check the text
 * after each step.
 */
import { atom } from 'nanostores';
import { expect, it } from 'vitest';
import type { BrowserTabOpResult } from '../../../shared/api/browser_records';
import { createInAppBrowser, type InAppBrowserState } from '../in_app_browser';
import { createAddressBar } from './address_bar';

/**
 * Only fills the tab's proxy field; the address bar reads nothing but the id and the url.
 */
const direct = {
  mode: 'direct',
  proxyKey: 'direct',
  label: '',
  presetId: null,
  presetName: null,
  partition: '',
} as const;

function setUp(url: string) {
  const state = atom<InAppBrowserState>(createInAppBrowser().state.get());
  /** A push of the host. */
  const show = (id: string, address: string) => {
    // A new object on each push, because the bar returns early when the tab is the same object. A
    // push with an unchanged address would otherwise go unnoticed.
    const tab = {
      id,
      url: address,
      title: '',
      isLoading: false,
      canGoBack: false,
      canGoForward: false,
      proxy: direct,
      lastLoadError: null,
    };
    state.set({ ...state.get(), tabs: [tab], activeTabId: id });
  };
  show('one', url);
  const loads: { text: string; end(result: BrowserTabOpResult | null | Error): Promise<void> }[] = [];
  const refused: string[] = [];
  const browser: Parameters<typeof createAddressBar>[0] = {
    state,
    newTab: async () => null,
    navigate: (text) =>
      new Promise((resolve, reject) => {
        loads.push({
          text,
          async end(result) {
            if (result instanceof Error) reject(result);
            else resolve(result);
            // Lets the rest of submit() run after navigate has settled, before the test looks at
            // the text.
            await new Promise(setImmediate);
          },
        });
      }),
  };
  const bar = createAddressBar(browser, (address) => refused.push(address));
  bar.start();
  return { bar, show, loads, refused, text: () => bar.state.get().text };
}

it('follows the active tab, but not while the user writes', () => {
  const { bar, show, text } = setUp('http://a');
  expect(text()).toBe('http://a');
  bar.setEditing(true);
  bar.type('half');
  show('one', 'http://a/next');
  expect(text()).toBe('half');
  bar.reset();
  expect(text()).toBe('http://a/next');

  // The written text belonged to the other tab.
  bar.type('half');
  // Withdraws the selection that reset() asked for, so that the true below can only come from the
  // change of tab.
  bar.giveFocus(null);
  show('two', 'http://b');
  expect(bar.state.get()).toEqual({ text: 'http://b', isSelectionDue: true });
});

it.each<[what: string, result: BrowserTabOpResult | null | Error, reached: string, shown: string]>([
  ['loaded', { tabId: 'one' }, 'https://b.c/', 'https://b.c/'],
  ['handed to the system', null, 'http://a', 'http://a'],
  ['not found', new Error('ERR_NAME_NOT_RESOLVED'), 'http://a', 'b.c'],
])('keeps what was entered until the page is %s', async (_, result, reached, shown) => {
  const { bar, show, loads, text } = setUp('http://a');
  bar.type(' b.c ');
  void bar.submit();
  show('one', 'http://a'); // The load has begun.
  expect([loads[0]?.text, text().trim()]).toEqual(['b.c', 'b.c']);
  show('one', reached);
  await loads[0]?.end(result);
  show('one', reached);
  expect(text().trim()).toBe(shown);
});

it('says of an address of another kind that it opens no page, and leaves it to be corrected', () => {
  const { bar, loads, refused, text } = setUp('http://a');
  for (const address of ['file:///etc/hosts', 'http://', 'https://b.c']) {
    bar.type(address);
    void bar.submit();
  }
  expect({ refused, loads: loads.map((load) => load.text), text: text() }).toEqual({
    refused: ['file:///etc/hosts', 'http://'],
    loads: ['https://b.c'],
    text: 'https://b.c',
  });
});

it('keeps what is typed while a new tab opens for that tab', async () => {
  const { bar, show, text, loads } = setUp('http://a');
  // The field is emptied at once, before the tab exists; "exa" is then typed ahead and survives
  // the push of tab "two".
  const opening = bar.expectTab(async () => true);
  expect(text()).toBe('');
  bar.type('exa');
  show('two', '');
  expect(bar.state.get()).toEqual({ text: 'exa', isSelectionDue: true });
  await opening;
  void bar.submit();
  await new Promise(setImmediate);
  expect([text(), loads.map((load) => load.text)]).toEqual(['exa', ['exa']]);
  // No tab came, so the field returns to the address of the active tab "two", which is empty.
  await bar.expectTab(async () => false);
  expect(text()).toBe('');
});
