/*
 * Checks the window's browser store against a scripted host. Each test scripts the answers of the
 * host first, then creates a store of its own, so no state passes from one test to the next. The
 * cases follow what the store keeps after a success, a reported failure and a rejected call.
 */
import { expect, it } from 'vitest';
import type { BrowserProxySettings, BrowserTabOpResult } from '../../shared/api/browser_records';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { createInAppBrowser } from './in_app_browser';

/** Answers a request, or fails it. */
async function give<Answer>(answer: Answer | Error): Promise<Answer> {
  // Inside an async function the throw becomes a rejected promise, which is how a call to the host
  // fails.
  if (answer instanceof Error) throw answer;
  return answer;
}

it('shows the tabs that the host pushes', () => {
  const bridge = scriptBridge();
  const { state } = createInAppBrowser();
  // The listener must be there before the push, since the store is a lazy one and needs a listener
  // to hear the host.
  const stop = state.listen(() => {});
  const pushed = { tabs: [], activeTabId: 't', isVisible: true };
  bridge.push('onInAppBrowserTabsUpdated', pushed);
  expect(state.get()).toMatchObject(pushed);
  stop();
});

it.each<[what: string, answer: BrowserTabOpResult | null | Error, error: string | null]>([
  ['an opened tab', { tabId: 't' }, null],
  ['an address for the system', null, 'before'],
  ['an unknown proxy', { tabId: '', error: 'no proxy' }, 'no proxy'],
  ['a broken bridge', new Error('down'), 'down'],
])('remembers why no tab opened: %s', async (_, answer, error) => {
  // The first answer leaves the error 'before' in the state, so each row shows whether the second
  // one replaces it, clears it or leaves it alone.
  const answers = [{ tabId: '', error: 'before' }, answer];
  scriptBridge({ newInAppBrowserTab: () => give(answers.shift() ?? null) });
  const browser = createInAppBrowser();
  await browser.newTab();
  const result = await browser.newTab({ proxy: 'us' });
  expect(result).toEqual(answer instanceof Error ? { tabId: '', error } : answer);
  // An opened tab clears 'before', null keeps it, and 'no proxy' and 'down' take its place.
  expect(browser.state.get().lastTabOperationError).toBe(error);
});

it('keeps the proxies that it knows when a change or a read fails', async () => {
  const settings: BrowserProxySettings = { presets: [], defaultPresetId: 'us' };
  const answers = [settings, new Error('down')];
  scriptBridge({
    listBrowserProxies: () => give(answers.shift() ?? new Error('down')),
    deleteBrowserProxyPreset: () => give<BrowserProxySettings>(new Error('gone')),
  });
  const browser = createInAppBrowser();
  await browser.refreshProxies();
  await browser.refreshProxies();
  const change = browser.deleteProxyPreset('us');
  // Read before anything is awaited: the busy flag must be set as soon as the call is made.
  expect(browser.state.get().proxyBusy).toBe(true);
  await expect(change).rejects.toThrow('gone');
  // The default 'us' from the first read has outlived both the failed second read and the failed
  // deletion.
  expect(browser.state.get()).toMatchObject({
    defaultProxyPresetId: 'us',
    proxyBusy: false,
    proxyError: 'gone',
  });
});

it.each([
  [{ ok: true }, null],
  [{ ok: false, canceled: true, error: 'closed' }, null],
  [{ ok: false, error: 'no package' }, 'no package'],
])('takes the list of extensions with every answer: %o', async (answer, extensionsError) => {
  const extension = { id: 'e', storageId: 'e', name: 'Reader', version: '1', path: '/e', loaded: true };
  // Even the answers that aren't ok carry the list, and the state must take it from them too.
  scriptBridge({ installInAppBrowserExtensionLocal: async () => ({ ...answer, extensions: [extension] }) });
  const browser = createInAppBrowser();
  await browser.installExtensionLocal('directory');
  expect(browser.state.get()).toMatchObject({
    extensions: [extension],
    extensionsError,
    extensionsBusy: false,
  });
});
