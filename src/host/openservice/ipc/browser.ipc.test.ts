/*
 * Sends browser requests through a test gate and checks the answers together with what reached the
 * tabs, the views and the system's browser. Two windows take part: one that has the in-app
 * browser, and a preview that has none. Both use the same registered handlers, so differing
 * answers come from the window that asks.
 */
import { expect, it } from 'vitest';
import { FakeDesktop } from '../../../platform/testing/fake_desktop';
import { browserBridge } from '../../../shared/api/bridge/browser.bridge';
import { createTestBrowser } from '../../bizservice/browser/testing/test_browser';
import { createTestBinding, createTestGate } from '../testing/test_binding';
import { registerBrowserIpc } from './browser.ipc';

function create() {
  const gate = createTestGate();
  const host = new FakeDesktop();
  const { browser, views, window, proxies, external } = createTestBrowser();
  registerBrowserIpc({ gate, host, proxyService: proxies, views });
  const binding = createTestBinding({ window, inAppBrowser: browser });
  const preview = createTestBinding();
  // Fixes the asking window first, then takes a bridge entry, of which just the channel is used.
  const call =
    (from: typeof binding) =>
    ({ channel }: { channel: string }, input?: unknown) =>
      gate.request(from, channel, input);
  return { browser, views, external, host, call: call(binding), callFromPreview: call(preview) };
}

it('opens addresses in tabs, and sign-in pages in the system’s browser', async () => {
  const { browser, external, host, call, callFromPreview } = create();
  const { openInAppBrowserTab: open, newInAppBrowserTab } = browserBridge;
  // Three requests for one address end in two tabs: the second adds none, and only newTab forces
  // another. The address may come as bare text, padded or not, or in a record.
  await call(open, ' https://a.org/ ');
  await call(open, { url: 'https://a.org/' });
  await call(open, { url: 'https://a.org/', newTab: true });
  await call(newInAppBrowserTab, { proxy: 'direct' });
  expect([await call(open, ' '), await call(open, 5), await call(open, 'https://login.a.org/')]).toEqual([
    null,
    null,
    null,
  ]);
  expect(browser.getState().tabs.map(({ url }) => url)).toEqual([
    'https://a.org/',
    'https://a.org/',
    'https://www.bing.com/',
  ]);
  // Without an in-app browser the sign-in page is opened through the host, while the first
  // window's went out through its own browser.
  await callFromPreview(open, 'https://login.b.org/');
  expect([external, host.calls]).toEqual([['https://login.a.org/'], ['external https://login.b.org/']]);
});

it('answers a window without a browser without failing', async () => {
  const { callFromPreview: call } = create();
  // Each request has its own empty answer: null, undefined or, for the extensions, a record that
  // gives the reason.
  const answers = [
    call(browserBridge.openInAppBrowserTab, 'https://a.org/'),
    call(browserBridge.navigateInAppBrowserTab, 'a.org'),
    call(browserBridge.inAppBrowserGoBack),
    call(browserBridge.openInAppBrowserView, { width: 1, height: 1, pixelRatio: 1 }),
    call(browserBridge.listInAppBrowserExtensions),
  ];
  expect(await Promise.all(answers)).toEqual([
    null,
    null,
    undefined,
    null,
    { ok: false, extensions: [], error: '内置浏览器尚未就绪，请稍后重试' },
  ]);
});

it('hides passwords in what it says of a preset, and keeps the extensions when nothing is chosen', async () => {
  const { call } = create();
  // Credentials in the host make it invalid. The refusal quotes the host, so the password has to
  // be masked there, while the user name stays readable.
  const preset = { name: 'a', scheme: 'http', host: 'http://u:secret@h', port: 1 };
  await expect(call(browserBridge.saveBrowserProxyPreset, preset)).rejects.toThrow(
    '[PROXY_INVALID] 代理主机名无效: http://u:***@h',
  );
  expect(await call(browserBridge.installInAppBrowserExtensionLocal, null)).toEqual({
    ok: false,
    canceled: true,
    extensions: [],
  });
});

it('hands on only what a user can do to a page', async () => {
  const { views, call } = create();
  const press = { kind: 'pointer', x: 1, y: 2, button: 0, buttons: 1, clickCount: 1, modifiers: 0 };
  // Two of the six get through. The rest have an unknown action, a coordinate given as text, an
  // unknown kind, or are no record; the extra member of the text input is stripped.
  const inputs = [
    { ...press, action: 'down' },
    { ...press, action: 'drag' },
    { ...press, action: 'up', x: '1' },
    { kind: 'text', text: 'a', extra: 1 },
    { kind: 'script', text: 'a' },
    null,
  ];
  // Inputs that are not passed on resolve like the others, or this loop would throw.
  for (const input of inputs) await call(browserBridge.sendInAppBrowserInput, input);
  expect(views.inputs).toEqual([
    { ...press, action: 'down' },
    { kind: 'text', text: 'a' },
  ]);
  // This window does have a browser, so the null answer is due to the pixel ratio of 0.
  const display = { width: 1, height: 1, pixelRatio: 0 };
  expect(await call(browserBridge.openInAppBrowserView, display)).toBeNull();
});
