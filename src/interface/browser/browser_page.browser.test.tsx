/*
 * Drives the browser page in a real browser against a scripted host that keeps its tabs in plain
 * variables. A click or key in the page reaches a bridge member, which changes `tabs` and
 * `activeTabId` and pushes them back. The page redraws from that push, and the tests read what it
 * shows and which calls it made. Variables, bridge and root are set anew before each test, so a
 * test can count calls from its start.
 */
import axe from 'axe-core';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import type { BrowserTabOpResult } from '../../shared/api/browser_records';
import type { BrowserTabDto } from '../../shared/api/browser_tabs';
import type { BrowserViewInput } from '../../shared/api/browser_view';
import { type ScriptedBridge, scriptBridge } from '../data/testing/scripted_bridge';
import '../design/design.css';
import { setAppLocale } from '../stores/locale_store';
import { BrowserPage } from './browser_page';

const proxy = {
  mode: 'direct',
  proxyKey: 'direct',
  label: '直连',
  presetId: null,
  presetName: null,
  partition: 'p',
} as const;
const preset = { id: 'us', name: 'US', scheme: 'socks5', host: 'h', port: 1080, hasPassword: true } as const;

let root: Root;
let bridge: ScriptedBridge;
let tabs: BrowserTabDto[];
let activeTabId: string | null;
/**
 * While this is set, `openTab` answers with it and adds no tab; null lets tabs open again.
 */
let openResult: BrowserTabOpResult | null;

const push = () =>
  bridge.push('onInAppBrowserTabsUpdated', { tabs, activeTabId, isVisible: tabs.length > 0 });
const element = (testId: string) => page.getByTestId(testId);
const calls = (member: string) => bridge.calls.filter(([name]) => name === member).map(([, value]) => value);

async function openTab(): Promise<BrowserTabOpResult | null> {
  if (openResult) return openResult;
  // The first tab is t0 and the second t1, and the test ids below rest on that.
  const id = `t${tabs.length}`;
  const tab = { id, url: `https://${id}.example/`, title: `标题 🦊 of the tab ${id}`, proxy };
  tabs = [...tabs, { ...tab, isLoading: false, canGoBack: false, canGoForward: false, lastLoadError: null }];
  activeTabId = id;
  push();
  return { tabId: id };
}

beforeEach(async () => {
  await page.viewport(960, 640);
  setAppLocale('en-US');
  tabs = [];
  activeTabId = null;
  openResult = null;
  bridge = scriptBridge({
    newInAppBrowserTab: openTab,
    activateInAppBrowserTab: async (id) => {
      activeTabId = id;
      push();
    },
    closeInAppBrowserTab: async (id) => {
      tabs = tabs.filter((tab) => tab.id !== id);
      // The last tab left takes over: of t0 and t1, closing t0 leaves t1 active, and closing t1 as
      // well leaves null.
      activeTabId = tabs.at(-1)?.id ?? null;
      push();
    },
    navigateInAppBrowserTab: async () => null,
    setInAppBrowserTabsVisible: async () => {},
    sendInAppBrowserInput: async () => {},
    listBrowserProxies: async () => ({ presets: [preset], defaultPresetId: null }),
    listInAppBrowserExtensions: async () => ({ ok: true, extensions: [] }),
  });
  const place = document.body.appendChild(document.createElement('div'));
  // The page fills its parent, which has no height of its own; the touches 200 pixels into the
  // view need that room.
  place.style.height = '640px';
  root = createRoot(place);
  root.render(<BrowserPage />);
});

afterEach(() => {
  // The page reads its tabs from a module's store, which outlives the root, so the store is
  // emptied before the next test.
  tabs = [];
  push();
  root.unmount();
  document.body.replaceChildren();
});

it('opens, changes and closes tabs by mouse and keyboard', async () => {
  await userEvent.type(element('browser-empty-address-input'), 'example.com{Enter}');
  const address = element('inapp-browser-address-bar');
  await expect.element(address).toHaveValue('https://t0.example/');
  expect(calls('newInAppBrowserTab')).toEqual([{ url: 'example.com' }]);
  // The pattern spans the whole text, so the ellipsis has to be in the text itself; shortening by
  // style alone would leave the full title here.
  await expect.element(element('inapp-browser-tab-t0')).toHaveTextContent(/^标题 🦊 of the …$/);

  // A new tab waits for an address.
  await userEvent.click(element('inapp-browser-new-tab'));
  await expect.element(address).toHaveFocus();
  await userEvent.keyboard('words{Enter}');
  expect(calls('navigateInAppBrowserTab')).toEqual(['words']);
  expect((await axe.run(document.body, { runOnly: ['wcag2a', 'wcag2aa'] })).violations).toEqual([]);

  const first = element('inapp-browser-tab-t0');
  first.element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(first).toHaveAttribute('data-active', 'true');
  await expect.element(first).toHaveFocus();
  await userEvent.tab();
  await userEvent.keyboard('{Enter}');
  await expect.element(first).not.toBeInTheDocument();
  await userEvent.click(element('inapp-browser-tab-close-t1'));
  await expect.element(element('browser-empty-state')).toBeVisible();
});

it('opens tabs with a proxy, and says in the dialog why one didn’t open', async () => {
  await userEvent.click(element('inapp-browser-new-tab-empty'));
  await userEvent.click(element('inapp-browser-new-tab-menu'));
  await userEvent.click(element('inapp-browser-new-tab-preset-us'));
  await userEvent.click(element('inapp-browser-new-tab-menu'));
  await userEvent.click(element('inapp-browser-new-tab-custom'));
  const proxyField = element('inapp-browser-custom-proxy-input');
  // With the field empty the screen answers by itself and doesn't ask the host, so this adds no
  // call to the list below.
  await userEvent.click(element('inapp-browser-custom-proxy-submit'));
  await expect.element(element('inapp-browser-custom-proxy-error')).toHaveTextContent('Enter a proxy');

  openResult = { tabId: '', error: '[PROXY_INVALID] no' };
  await userEvent.type(proxyField, 'socks5://a:b@c:1{Enter}');
  await expect.element(element('inapp-browser-custom-proxy-error')).toHaveTextContent(/^no$/);
  openResult = null;
  await userEvent.type(element('inapp-browser-custom-url-input'), 'd.e{Enter}');
  await expect.element(element('inapp-browser-custom-proxy-dialog')).not.toBeInTheDocument();
  await expect.element(element('inapp-browser-address-bar')).toHaveFocus();
  // The first call is left out, as it came from the empty state's button. A blank address isn't
  // sent as an empty `url`; the key is missing.
  expect(calls('newInAppBrowserTab').slice(1)).toEqual([
    { proxy: 'us' },
    { proxy: 'socks5://a:b@c:1' },
    { proxy: 'socks5://a:b@c:1', url: 'd.e' },
  ]);
});

it('ends with a click what an input method writes into the page', async () => {
  await userEvent.type(element('browser-empty-address-input'), 'example.com{Enter}');
  const view = element('inapp-browser-view');
  await userEvent.click(view);
  // Leaves three letters in composition, not yet committed, so the next click meets a field that
  // isn't empty.
  await cdp().send('Input.imeSetComposition', { text: 'shi', selectionStart: 3, selectionEnd: 3 });
  await userEvent.click(view);
  await userEvent.keyboard('z');
  const inputs = calls('sendInAppBrowserInput') as BrowserViewInput[];
  // Keeps presses and texts, and drops releases and moves. The order matters: the click blurs the
  // filled field, so 'text shi' goes out before the second 'click', and z then arrives as a plain
  // key.
  expect(
    inputs.flatMap((input) => {
      if (input.kind === 'pointer') return input.action === 'down' ? 'click' : [];
      if (input.kind === 'key') return input.action === 'down' ? input.key : [];
      return 'text' in input ? `${input.kind} ${input.text}` : [];
    }),
  ).toEqual(['click', 'composition shi', 'text shi', 'click', 'z']);
});

it('scrolls the page with a finger, and presses with a tap right after it', async () => {
  await userEvent.type(element('browser-empty-address-input'), 'example.com{Enter}');
  const frame = window.frameElement?.getBoundingClientRect();
  const view = element('inapp-browser-view').element().getBoundingClientRect();
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...ways: number[]) => {
    // The protocol counts from the outermost page but the view's box from the test's frame, so the
    // frame's offset is added, or 0 without a frame.
    const x = (frame?.left ?? 0) + view.left + 200;
    const y = (frame?.top ?? 0) + view.top + 200;
    return cdp().send('Input.dispatchTouchEvent', {
      type,
      touchPoints: ways.map((way) => ({ x, y: y - way })),
    });
  };
  const readInputs = () => {
    let turned = 0;
    const pointed = (calls('sendInAppBrowserInput') as BrowserViewInput[]).flatMap((input) => {
      if (input.kind === 'wheel') turned += input.deltaY;
      return input.kind === 'pointer' ? `${input.action} ${input.x},${input.y} ${input.buttons}` : [];
    });
    // Equal entries count once, so it doesn't matter how many identical moves were sent.
    return { turned, pointed: [...new Set(pointed)] };
  };
  await touch('touchStart', 0);
  for (const way of [40, 80, 120]) await touch('touchMove', way);
  await touch('touchEnd');
  // Three steps of 40 up make 120 down the page. The pointer stays where the finger came down, and
  // no button is pressed.
  await expect.poll(readInputs).toEqual({ turned: 120, pointed: ['move 200,200 0'] });
  await touch('touchStart', 0);
  await touch('touchEnd');
  const pointed = ['move 200,200 0', 'down 200,200 1', 'up 200,200 0'];
  // Calls pile up over the test, so the scroll is still in the total: an unchanged 120 says that
  // the tap turned nothing.
  await expect.poll(readInputs).toEqual({ turned: 120, pointed });
});

it('shows the page only while nothing stands in its place', async () => {
  await userEvent.click(element('inapp-browser-new-tab-empty'));
  await expect.element(element('inapp-browser-viewport')).toBeVisible();
  await userEvent.click(element('inapp-browser-extensions-btn'));
  await expect.element(element('inapp-browser-extensions-empty')).toBeVisible();
  await userEvent.click(element('inapp-browser-extensions-back'));
  await expect.element(element('inapp-browser-viewport')).toBeVisible();

  // A page comes forward.
  await userEvent.click(element('inapp-browser-extensions-btn'));
  // The panel gives way only when the host's word goes from hidden to visible, so it has to be
  // hidden first.
  bridge.push('onInAppBrowserTabsUpdated', { tabs, activeTabId, isVisible: false });
  await expect.element(element('inapp-browser-extensions-empty')).toBeVisible();
  // Called directly and not by a button, so the push alone has to close the panel.
  await openTab();
  await expect.element(element('inapp-browser-viewport')).toBeVisible();
  root.render(null);
  // In order: no tab yet, tab opened, extensions opened, left, opened again, page brought forward,
  // page unmounted. The push that hides the page adds nothing, because the open extensions had
  // already made it false.
  const shown = [false, true, false, true, false, true, false];
  await expect.poll(() => calls('setInAppBrowserTabsVisible')).toEqual(shown);
});
