/*
 * Plays through the life of the main windows with fake windows and a real HostState: creation,
 * hiding, closing, navigation and calls from pages. createHost wires MainWindows to callbacks that
 * write into one log, so a test can read off what happened and in which order. The user's answer
 * about unsaved work is a flag that tests switch midway. Several closings are settled by promises,
 * which is why some results are polled for and not read at once.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { FakeWindow, FakeWindows } from '../../platform/testing/fake_window';
import type { WindowPort } from '../../platform/window_port';
import { messageOf } from '../../shared/api/failure';
import { createTestBrowser } from '../bizservice/browser/testing/test_browser';
import { HostState } from '../bizservice/window/host_state';
import type { WindowBinding } from '../bizservice/window/window_binding';
import { classifyUrlNavigation } from '../domainservice/browser/navigation_policy';
import { createTestBinding } from '../openservice/testing/test_binding';
import { MainWindows, type MainWindowsOptions } from './main_windows';
import { createSenderCheck } from './sender_check';
import { WindowNavigation } from './window_navigation';

const OWN_PAGE = 'file:///app/index.html';

function createHost(options: Partial<MainWindowsOptions> = {}) {
  const state = new HostState();
  // Read anew at each question, so a test can refuse the first close and allow the second.
  const user = { mayLeave: true };
  const windows = new FakeWindows();
  const log: string[] = [];
  // Compares the beginning only, so the own page with a route behind it counts as well.
  const isTrustedAppUrl = (url: string) => url.startsWith(OWN_PAGE);
  const endStreams = (_binding: WindowBinding, reason: string) => void log.push(reason);
  const navigation = new WindowNavigation({
    isTrustedAppUrl,
    classifyUrlNavigation,
    openExternal: async (url) => void log.push(`external ${url}`),
    endStreams,
  });
  const app = { focus: () => void log.push('app focus'), dock: undefined };
  const mainWindows = new MainWindows({
    state,
    app,
    windows,
    navigation,
    unsavedWork: { mayClose: async () => user.mayLeave, mayReload: async () => user.mayLeave },
    createConnection: () =>
      createTestBinding({
        connection: {
          connect: async () => void log.push('connect'),
          release: () => void log.push('release'),
        },
      }).connection,
    createBrowser: () => createTestBrowser().browser,
    getClientVersion: () => '1.0.0',
    resolveAppEnv: () => 'prod',
    resolveIconPath: () => undefined,
    resolveBridgeScriptPath: () => '/bridge.js',
    windowTitle: () => 'tessarin',
    loadAppEntry: (window) => window.page.loadUrl(OWN_PAGE),
    rebuildMenu: (locale) => void log.push(`menu ${locale}`),
    refreshMenuSpaces: async () => {},
    endApplication: () => void log.push('end'),
    endStreams,
    disposeBatcher: () => void log.push('batcher'),
    ...options,
  });
  return { state, user, windows, log, mainWindows, isTrustedAppUrl };
}

describe('the main windows', () => {
  it('share one creation of the primary window, which closing only hides', async () => {
    const { mainWindows, windows, state } = createHost();
    // The second call comes while the first is still creating, and must get the same window
    // instead of a second one.
    const [first, second] = await Promise.all([
      mainWindows.ensureSingleDesktopWindow(),
      mainWindows.ensureSingleDesktopWindow(),
    ]);
    expect([first === second, windows.created.length]).toEqual([true, 1]);
    // The primary window can be hidden, so closing it leaves window and binding in place, and the
    // next call just shows it again.
    first?.close();
    expect(first).toMatchObject({ isDestroyed: false, isVisible: false });
    await mainWindows.ensureSingleDesktopWindow();
    expect(first?.isVisible).toBe(true);
    // While the application quits, the closing rules step aside. The window really closes, and its
    // binding goes with it.
    state.isAppQuitting = true;
    first?.close();
    expect([first?.isDestroyed, state.primaryWindow, state.windowBindings.size]).toEqual([
      true,
      undefined,
      0,
    ]);
  });

  it('ask before they hide a page that can’t be shown again', async () => {
    const { mainWindows, user, windows } = createHost();
    await mainWindows.ensureSingleDesktopWindow();
    const [window] = windows.created;
    if (!window) throw new Error('No window was created.');
    // Hiding would cost this window its page, so the unsaved work is asked about first, as for a
    // reload.
    window.keepsPageHidden = false;
    user.mayLeave = false;
    window.close();
    // The refusal is handled in a callback that was queued before this await, so it has run by the
    // time of the check.
    await Promise.resolve();
    expect(window.isVisible).toBe(true);
    user.mayLeave = true;
    window.close();
    await expect.poll(() => window.isVisible).toBe(false);
  });

  it('end the application with the last one where none can be hidden', async () => {
    const { mainWindows, state, windows, log } = createHost();
    await mainWindows.ensureSingleDesktopWindow();
    const [opener] = state.windowBindings.values();
    const [main, file] = [windows.created[0], new FakeWindow()];
    if (!opener || !main) throw new Error('No window was created.');
    // The file window gets a binding of its own, so two are registered and neither is the last one
    // yet.
    mainWindows.registerChildBinding(file, opener);
    for (const window of [main, file]) window.canHide = false;
    // With two bindings left this one closes for good, because it can't be hidden and is not the
    // last. The application goes on.
    main.close();
    await expect.poll(() => main.isDestroyed).toBe(true);
    expect(log).not.toContain('end');
    // Now a single binding is left. The close is prevented and the application asked to end, so
    // the window stays open for now.
    file.close();
    expect([file.isDestroyed, log.at(-1)]).toEqual([false, 'end']);
  });

  it('end the application with any of them while the desktop ends the session', async () => {
    const { mainWindows, windows, log } = createHost();
    await mainWindows.ensureSingleDesktopWindow();
    await mainWindows.createDesktopWindow({ spaceId: 's1' });
    // mustClose outweighs both the other open window and the ability to hide. Each close asks for
    // the end, and no window disappears before that.
    for (const window of windows.created) window.mustClose = true;
    for (const window of windows.created) window.close();
    expect(log.slice(-2)).toEqual(['end', 'end']);
    expect(windows.created.map(({ isVisible, isDestroyed }) => isVisible && !isDestroyed)).toEqual([
      true,
      true,
    ]);
  });

  it('leave their tabs to the next one on a Mac, which really closes the primary window', async () => {
    // On this platform the browser of a closed primary window is kept instead of destroyed.
    const system = vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin');
    onTestFinished(() => system.mockRestore());
    const { mainWindows, state, windows } = createHost();
    await mainWindows.ensureSingleDesktopWindow();
    // The kept browser comes first, then one entry for each binding.
    const browsers = () => [
      state.keptBrowser,
      ...[...state.windowBindings.values()].map((one) => one.inAppBrowser),
    ];
    const [, tabs] = browsers();
    await tabs?.openTab({ url: 'https://example.com' });
    windows.created[0]?.destroy();
    // No binding is left, so the single entry is the kept browser, the same object as before.
    expect(browsers()).toEqual([tabs]);
    await mainWindows.ensureSingleDesktopWindow();
    // The new primary window has taken the browser over with its tab, and nothing is kept any
    // longer.
    expect(browsers()).toEqual([undefined, tabs]);
    expect(tabs?.getState().tabs).toHaveLength(1);
  });

  it('bring the window of a space forward and offset a new one', async () => {
    const { mainWindows, user, windows, log } = createHost();
    const primary = await mainWindows.ensureSingleDesktopWindow();
    primary?.setPosition({ x: 10, y: 20 });
    const space = await mainWindows.createDesktopWindow({ spaceId: ' s1 ' });
    // The new window stands 36 to the right of and below the first: 10 + 36 = 46 and 20 + 36 = 56.
    expect(space?.getPosition()).toEqual({ x: 46, y: 56 });
    // The blanks around ' s1 ' were trimmed at creation, so 's1' finds that window.
    expect(await mainWindows.createDesktopWindow({ spaceId: 's1' })).toBe(space);
    expect(windows.created).toHaveLength(2);
    log.length = 0;
    user.mayLeave = false;
    // A window made on request is not the primary one: closing destroys it, once the user agrees.
    space?.close();
    await Promise.resolve();
    expect(space?.isDestroyed).toBe(false);
    user.mayLeave = true;
    space?.close();
    // This order matters to the rest of the host: the batcher and the streams end before the
    // connection is released.
    await expect.poll(() => log).toEqual(['batcher', 'Window closed', 'release']);
  });

  it('tell each page which windows are open', async () => {
    const { mainWindows, state, windows } = createHost();
    const [first, second] = [
      await mainWindows.createDesktopWindow(),
      await mainWindows.createDesktopWindow({}),
    ];
    // Taken while both windows are open, so the slices below can name the first one alone.
    const ids = state.openWindowIds;
    first?.page.reload();
    second?.close();
    await expect.poll(() => second?.isDestroyed).toBe(true);
    const told = windows.created[0]?.page.sent.filter(
      ([channel]) => channel === 'desktop:open-windows-changed',
    );
    // Three messages reach the first page: at its own creation, at the second window's, and when
    // that one has closed. The reload adds none.
    expect(told?.map(([, open]) => open)).toEqual([ids.slice(0, 1), ids, ids.slice(0, 1)]);
  });

  it('tell their page when they are minimised', async () => {
    const { mainWindows, windows } = createHost();
    const window = await mainWindows.ensureSingleDesktopWindow();
    window?.minimize();
    expect(windows.created[0]?.page.sent.at(-1)).toEqual(['desktop:window-minimized', null]);
  });

  it('stay when their page is closed and reloaded before it has loaded', async () => {
    // Closes the window in the middle of its load and then fails, as when a user is quicker than
    // the page.
    const fail = async (loading: WindowPort) => {
      loading.close();
      throw new Error('The page went elsewhere');
    };
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const { mainWindows, log, state } = createHost({ loadAppEntry: fail });
    const window = await mainWindows.ensureSingleDesktopWindow();
    // The window was only hidden and is still the primary one. The log has no 'release', so the
    // binding has kept its connection.
    expect([state.livePrimaryWindow === window, log]).toEqual([true, ['connect']]);
  });

  it('keep their page at home and their streams through a change of route', async () => {
    const { mainWindows, windows, log, state } = createHost();
    await mainWindows.ensureSingleDesktopWindow();
    const page = windows.created[0]?.page;
    if (!page) throw new Error('No window was created.');
    // Drops the 'connect' entry from the creation, so the log below holds only what navigation
    // causes.
    log.length = 0;
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    // Only the own page may load in the window. The web address is refused here and opens as a tab
    // of the in-app browser, while the script address is refused without one.
    const answers = [`${OWN_PAGE}#work`, 'https://a.example/', 'javascript:alert(1)'].map((url) =>
      page.requestNavigation(url),
    );
    // The second argument marks these as requests of an embedded frame, which may show inline and
    // blob content but no foreign site.
    const frameAnswers = ['about:srcdoc', 'blob:x', 'https://a.example/'].map((url) =>
      page.requestNavigation(url, false),
    );
    page.newWindowRequested.emit('mailto:a@b.example');
    // A change of route stays in the same document, so the streams must go on and the log gets no
    // new entry.
    page.navigationStarted.emit({ url: `${OWN_PAGE}#work`, isMainFrame: true, isSameDocument: true });
    expect(log).toEqual(['external mailto:a@b.example']);
    const browser = state.windowBindings.get(page.id)?.inAppBrowser;
    await expect.poll(() => browser?.getState().tabs.map(({ url }) => url)).toEqual(['https://a.example/']);
    // The same page loaded as a new document ends the streams, since the page that was reading
    // them is gone.
    page.navigationStarted.emit({ url: OWN_PAGE, isMainFrame: true, isSameDocument: false });
    expect([answers, frameAnswers, log.at(-1)]).toEqual([
      [true, false, false],
      [true, true, false],
      'Window navigated or reloaded',
    ]);
  });

  it('let only the top frame of an own page with a binding call the host', async () => {
    const { mainWindows, state, windows, isTrustedAppUrl } = createHost();
    await mainWindows.ensureSingleDesktopWindow();
    const check = createSenderCheck(state, isTrustedAppUrl);
    const page = windows.created[0]?.page;
    if (!page) throw new Error('No window was created.');
    // Shows an own address, but its page was not registered with a binding.
    const stranger = new FakeWindow().page;
    // Gives the start of the window's id if the call is let through, else the message of the
    // refusal, so all four cases compare as one list.
    const attempt = (from: typeof page, url: string, isTopFrame = true) => {
      try {
        return check({ page: from, frame: { url, isTopFrame } }).windowId.slice(0, 4);
      } catch (error) {
        return messageOf(error);
      }
    };
    expect([
      attempt(page, OWN_PAGE),
      attempt(page, OWN_PAGE, false),
      attempt(page, 'https://a.example/'),
      attempt(stranger, OWN_PAGE),
    ]).toEqual([
      'win_',
      'Unauthorized: IPC call rejected from non-top frame.',
      "Unauthorized: IPC call rejected from untrusted URL 'https://a.example/'.",
      'Window binding not found for sender.',
    ]);
  });
});
