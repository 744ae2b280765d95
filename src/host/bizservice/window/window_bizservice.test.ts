/*
 * Drives the window service through a real `WindowAdapter` over fake windows and a fake desktop,
 * so that results are read from what those recorded: windows created, messages sent to pages,
 * calls to the desktop, the menu last set. Everything but the opener is made anew before each
 * test. Language is the exception to watch, since what the host says is not tied to one service
 * object.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { MenuItem } from '../../../platform/app_port';
import { FakeDesktop } from '../../../platform/testing/fake_desktop';
import { FakePage, FakeWindow, FakeWindows } from '../../../platform/testing/fake_window';
import { messageOf } from '../../../shared/api/failure';
import { WindowAdapter } from '../../call/window/window_adapter';
import { parseProxyUrl } from '../../domainservice/browser/proxy_endpoint';
import { createTestBinding } from '../../openservice/testing/test_binding';
import { WindowBizService } from './window_bizservice';

let windows: FakeWindows;
let desktop: FakeDesktop;
let service: WindowBizService;
let menu: MenuItem[];
let closedPages: number[];
const opener = createTestBinding();

beforeEach(() => {
  windows = new FakeWindows();
  desktop = new FakeDesktop();
  closedPages = [];
  const app = {
    getName: () => 'tessarin',
    setMenu(items: MenuItem[]) {
      menu = items;
    },
    useMenuItem() {},
  };
  service = new WindowBizService(new WindowAdapter(app, windows), desktop);
  service.setDelegate({
    resolveBridgeScriptPath: () => '/bridge.js',
    resolveDistIndexPath: () => '/index.html',
    resolveIconPath: () => undefined,
    getDevServerUrl: () => undefined,
    registerChildBinding() {},
    unregisterBinding: (pageId) => closedPages.push(pageId),
  });
});
// The spy on `loadUrl` sits on the prototype of `FakePage`; left in place it would also hold for
// pages of later tests, such as the one whose `url` is compared.
afterEach(() => void vi.restoreAllMocks());

describe('a file preview', () => {
  const preview = (path: string, version: number, sessionId?: string) => ({ path, version, sessionId });

  it('shows the latest of two that come before its page has loaded', async () => {
    // With loading replaced, the test itself decides when the page counts as loaded.
    vi.spyOn(FakePage.prototype, 'loadUrl').mockResolvedValue();
    await service.openFilePreview(preview('a.md', 1), opener);
    // Spaces around the path don't make it another file: the window is shared, though the payload
    // keeps the path as it was given.
    await service.openFilePreview(preview(' a.md ', 2), opener);
    const [window, second] = windows.created;
    const page = window?.page ?? new FakePage();
    expect([second, page.sent]).toEqual([undefined, []]);
    const latest = preview(' a.md ', 2);
    expect(service.getFilePreviewPayload(page.id)).toEqual(latest);
    // A page can fetch its payload once; the next call gets null. The push on load still comes,
    // whether or not the payload was fetched.
    expect(service.getFilePreviewPayload(page.id)).toBeNull();
    page.loaded.emit();
    expect(page.sent).toEqual([['desktop:file-preview-payload', latest]]);

    // The user reloads the window.
    page.navigationStarted.emit({ url: page.url, isMainFrame: true, isSameDocument: false });
    // A new document in the main frame has lost what it was shown, so the same payload can be
    // fetched again and is pushed a second time.
    page.loaded.emit();
    expect([service.getFilePreviewPayload(page.id), page.sent.length]).toEqual([latest, 2]);
  });

  it('has a window for each path and session, until that closes', async () => {
    await service.openFilePreview(preview('a.md', 1), opener);
    await service.openFilePreview(preview('a.md', 1, 's'), opener);
    const [first, other] = windows.created;
    expect(other?.page.url).toBe('file:///index.html#file-preview');
    first?.close();
    expect(closedPages).toEqual([first?.page.id]);
    // The closed window's key is free again, so the same path without a session gets a third
    // window instead of the first one.
    await service.openFilePreview(preview('a.md', 2), opener);
    expect(windows.created).toHaveLength(3);
    await expect(service.openFilePreview({ path: ' ' }, opener)).rejects.toThrow(
      'Invalid file preview path.',
    );
  });
});

it('a plugin renderer has a title of its own and needs a target', async () => {
  const target = { title: ' ', path: 'a.csv', teamId: 't' };
  await service.openPluginRendererWindow({ target, rendererId: 'r' }, opener);
  // Counts as the same window as the call before, although the renderer now stands inside the
  // target and `scopeId` is given as well. The blank title gives way to the path.
  await service.openPluginRendererWindow({ target: { ...target, scopeId: 't', rendererId: 'r' } }, opener);
  expect(windows.created.map(({ options }) => [options.title, options.width])).toEqual([['a.csv', 1024]]);
  await expect(service.openPluginRendererWindow({ rendererId: 'r' }, opener)).rejects.toThrow(
    'Invalid plugin renderer window payload.',
  );
});

// An array lists the calls that the desktop must receive, a string is the message of the refusal.
// The scheme is matched without regard to case and passed on in lower case.
it.each([
  ['MAILTO:a@b.example', ['external mailto:a@b.example']],
  ['file:///etc/passwd', "Disallowed external protocol 'file:'. Allowed: http, https, mailto."],
  ['nowhere', "Invalid URL: 'nowhere'"],
  [undefined, 'Invalid external URL parameter.'],
])('the address %s leaves the application only when it may', async (address, outcome) => {
  const opening = service.openExternalUrl(address);
  // An `Error` is compared by its whole message, where a plain string would accept a part of it.
  if (typeof outcome === 'string') await expect(opening).rejects.toThrow(new Error(outcome));
  else await opening;
  expect(desktop.calls).toEqual(typeof outcome === 'string' ? [] : outcome);
});

// The first case is a view that starts at the second byte of its buffer: `[2, 3]` must arrive, not
// all three bytes. The last is one byte more than 50 MiB.
it.each<[name: string, bytes: unknown, isWritten: boolean]>([
  ['an image', new Uint8Array([1, 2, 3]).subarray(1), true],
  ['what is no image', new Uint8Array([0]), false],
  ['nothing', new ArrayBuffer(0), false],
  ['a text', 'png', false],
  ['too much', new ArrayBuffer(52_428_801), false],
])('the clipboard takes an image: %s', async (_name, bytes, isWritten) => {
  expect(await service.writeClipboardImage(bytes)).toBe(isWritten);
  expect(desktop.clipboardPng).toEqual(isWritten ? new Uint8Array([2, 3]) : undefined);
});

it('a window changes its title, the menu and what the host says with its language', () => {
  const window = new FakeWindow();
  expect(() => service.setWindowLocale(window, 'en')).toThrow(
    'Invalid locale parameter. Allowed: zh-CN, en-US.',
  );
  // Provokes a failure just to read its message, which shows the language the host speaks at that
  // moment.
  const says = () => {
    try {
      return parseProxyUrl(' ');
    } catch (error) {
      return messageOf(error);
    }
  };
  // Expects Chinese because no test before this one sets a locale; one that did could change this
  // result.
  expect(says()).toBe('[PROXY_INVALID] 代理地址不能为空');
  service.setWindowLocale(window, 'en-US');
  expect([window.getTitle(), menu[1], says()]).toMatchObject([
    'tessarin - Agent Workspace',
    { label: 'File' },
    '[PROXY_INVALID] The proxy needs an address',
  ]);
});

it('leaves a preview the name of what it shows', async () => {
  vi.spyOn(FakePage.prototype, 'loadUrl').mockResolvedValue();
  await service.openFilePreview({ path: 'a.md', title: 'My notes' }, opener);
  const [window] = windows.created;
  if (!window) throw new Error('There is no window.');
  const title = window.getTitle();
  // The title given with the file stays, unlike that of the window in the test before, which
  // follows the language.
  service.setWindowLocale(window, 'en-US');
  expect(window.getTitle()).toBe(title);
});
