/*
 * Checks how web tabs share the one browser of a window, against a fake. `createBrowser` writes
 * its calls into `done` and lets its state follow by a timer, as `push` does for changes from
 * outside; the tests let those timers run with `settle` and then compare the calls or the web
 * tabs' state. The keeper of the browser belongs to the whole module, so a tab left shown by one
 * test stays keeper until the next shows its own.
 */
import { atom } from 'nanostores';
import { expect, it } from 'vitest';
import type { BrowserOpenTabInput } from '../../../shared/api/browser_records';
import { createWebTab, type WebTab } from './web_tab';

/**
 * Timers of equal delay run in order, so changes pushed before this have arrived when it resolves,
 * with the promise steps that they set off.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

interface Tab {
  id: string;
  /** Else the address is the id. */
  url?: string;
  canGoBack?: boolean;
  openerId?: string;
  isAgents?: boolean;
}

const complete = (tabs: readonly Tab[]) => tabs.map((tab) => ({ url: tab.id, canGoBack: false, ...tab }));

function createBrowser() {
  const done: unknown[] = [];
  const state = atom<{ tabs: ReturnType<typeof complete>; activeTabId: string | null }>({
    tabs: [],
    activeTabId: null,
  });
  const record =
    <Answer>(name: string, answer: Answer) =>
    async (value: unknown) => {
      done.push([name, value]);
      return answer;
    };
  /** As the host tells it: a little later. */
  const push = (activeTabId: string, tabs: readonly Tab[] = state.get().tabs) =>
    void setTimeout(() => state.set({ tabs: complete(tabs), activeTabId }));
  return {
    done,
    state,
    push,
    navigate: record('navigate', null),
    close: record('close', undefined),
    setVisible: record('visible', undefined),
    async activate(tabId: string) {
      done.push(['activate', tabId]);
      push(tabId);
    },
    async open(input: BrowserOpenTabInput | string) {
      const url = typeof input === 'string' ? input : (input.url ?? '');
      done.push(['open', url]);
      // An empty id makes the web tab settle on `refused` before it touches visibility.
      if (url === 'denied') return { tabId: '', error: 'no' };
      push(url, [...state.get().tabs, { id: url }]);
      return { tabId: url };
    },
  };
}

/**
 * The address serves as the wish too, so showing the same one again activates the tab and does not
 * navigate.
 */
function show(tab: WebTab, address: string, target: object): () => void {
  const hide = tab.show();
  void tab.bringUp(address, target, address);
  return hide;
}

it('shares the browser of the window: each page has its tab, and only the last one shown hides it', async () => {
  const browser = createBrowser();
  const target = {};
  const [first, second, third] = [createWebTab(browser), createWebTab(browser), createWebTab(browser)];
  const hideFirst = show(first, 'a', target);
  await settle();
  const hideSecond = show(second, 'b', target);
  // The second tab is the keeper by now, so this adds no `['visible', false]`.
  hideFirst();
  await settle();
  hideSecond();
  const hideAgain = show(first, 'a', target);
  await settle();
  hideAgain();
  show(first, 'a2', target);
  await settle();
  show(third, 'denied', target);
  await settle();
  expect(browser.done).toEqual([
    ['open', 'a'],
    ['visible', true],
    ['open', 'b'],
    ['visible', true],
    ['visible', false],
    ['activate', 'a'],
    ['visible', true],
    ['visible', false],
    ['activate', 'a'],
    ['visible', true],
    ['navigate', 'a2'],
    ['open', 'denied'],
  ]);
  expect(third.state.get()).toEqual({ status: 'refused', reason: 'no' });
});

it('goes along to the tabs that its links open, and comes back to no others', async () => {
  const browser = createBrowser();
  const target = {};
  const [first, second] = [createWebTab(browser), createWebTab(browser)];
  const seen: unknown[] = [];
  const see = async () => {
    // Twice, because the answer to a change, such as an activation, arrives by a timer of its own.
    await settle();
    await settle();
    seen.push(
      [first, second]
        .map((tab) => tab.state.get())
        .map((state) => 'own' in state && [...state.own, ...state.guests].join()),
    );
  };
  let hide = show(first, 'a', target);
  await see();
  browser.push('link', [...browser.state.get().tabs, { id: 'link', openerId: 'a' }]);
  await see();
  browser.push('agent', [...browser.state.get().tabs, { id: 'agent' }]);
  await see();
  hide();
  hide = show(second, 'b', target);
  await see();
  hide();
  // Hiding dropped the guest `agent` but kept `link` among the own tabs, so the same target comes
  // back to `link`.
  hide = show(first, 'a', target);
  await see();
  // As "Back" does, and a window that closes itself.
  await browser.activate('a');
  await see();
  browser.push('link');
  await see();
  hide();
  // A copy of the target is another identity: the page itself is wanted, so `link` drops out and
  // `a` comes up.
  show(first, 'a', { ...target });
  await see();
  expect(seen).toEqual([
    ['a', false],
    ['a,link', false],
    ['a,link,agent', false],
    ['a,link', 'b'],
    ['a,link', 'b'],
    ['a', 'b'],
    ['a,link', 'b'],
    ['a', 'b'],
  ]);
});

it('leaves an agent’s page where it is, and is there again when the agent closes it', async () => {
  const browser = createBrowser();
  const target = {};
  const tab = createWebTab(browser);
  show(tab, 'a', target);
  await settle();
  await settle();
  const agents = { id: 'agent', isAgents: true };
  browser.push('agent', [{ id: 'a' }, agents, { id: 'other' }]);
  await settle();
  // The browser falls to `other` once `agent` is gone. As the tab shown no longer exists, the web
  // tab activates `a` and does not take `other` for a guest; that activation needs the second
  // round of timers.
  browser.push('other', [{ id: 'a' }, { id: 'other' }]);
  await settle();
  await settle();
  expect([browser.done.at(-1), tab.state.get()]).toEqual([
    ['activate', 'a'],
    { status: 'open', own: ['a'], guests: [] },
  ]);
  // An agent may also have gone on in the very tab, as when a link has led to its page.
  browser.push('a', [{ id: 'a', isAgents: true }]);
  await settle();
  // `a` is in an agent's hands, so the new wish may not navigate it: `b` opens and `a` stays
  // beneath.
  await tab.bringUp('b', target, 'typed');
  expect([browser.done.slice(-2), tab.state.get()]).toEqual([
    [
      ['open', 'b'],
      ['visible', true],
    ],
    { status: 'open', own: ['a', 'b'], guests: [] },
  ]);
});

it('leads to its page whenever that is opened anew, and goes with what it has opened', async () => {
  const browser = createBrowser();
  const tab = createWebTab(browser);
  show(tab, 'a', {});
  await settle();
  await settle();
  // A tab that cannot go back counts as still at its page, whatever its url; one that can has to
  // match `a` to be spared the navigation.
  const places: Tab[] = [
    { id: 'a', url: 'sent on' },
    { id: 'a', url: 'elsewhere', canGoBack: true },
    { id: 'a', canGoBack: true },
  ];
  const led: boolean[] = [];
  for (const place of places) {
    browser.push('a', [place]);
    await settle();
    browser.done.length = 0;
    await tab.bringUp('a', {}, 'a');
    led.push(browser.done.some((each) => Array.isArray(each) && each[0] === 'navigate'));
  }
  expect(led).toEqual([false, true, false]);
  browser.push('link', [{ id: 'a' }, { id: 'link', openerId: 'a' }, { id: 'agent', isAgents: true }]);
  await settle();
  browser.done.length = 0;
  // `agent` was not among the own tabs, so it stays open; hiding comes before the closing.
  tab.close();
  expect(browser.done).toEqual([
    ['visible', false],
    ['close', 'a'],
    ['close', 'link'],
  ]);
});
