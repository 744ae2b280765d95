/*
 * Creates the windows of the interface and looks after each one until it has closed. Every window
 * gets a binding, registered in the shared HostState under its page's id, which ties it to its
 * connection, streams and in-app browser. Creation registers the binding and attaches the rules
 * for closing and navigation before the page loads, so both already hold during the load. When a
 * window closes, closeBinding undoes this in a fixed order. Whenever the set of bindings changes,
 * all pages are told which windows are open.
 */
import { randomBytes } from 'node:crypto';
import type { AppPort } from '../../platform/app_port';
import type { WindowPort, WindowsPort } from '../../platform/window_port';
import { pushesBridge } from '../../shared/api/bridge/pushes.bridge';
import { messageOf } from '../../shared/api/failure';
import type { AppLocale } from '../../shared/api/locale';
import type { InAppBrowserOrchestrator } from '../bizservice/browser/in_app_browser_orchestrator';
import type { HostState } from '../bizservice/window/host_state';
import type { UnsavedWork } from '../bizservice/window/unsaved_work';
import type { AppEnvironment, WindowBinding, WindowConnection } from '../bizservice/window/window_binding';
import { pushToWindow } from '../bizservice/window/window_push';
import { MAIN_WINDOW_SIZE, WINDOW_PARTITION } from '../common/constants/app_constants';
import { hostLocale } from '../common/texts/host_texts';
import type { WindowNavigation } from './window_navigation';

const CASCADE_OFFSET = 36;
const REPAINT_DELAY_MS = 40;

export interface MainWindowsOptions {
  state: HostState;
  app: Pick<AppPort, 'dock' | 'focus'>;
  windows: Pick<WindowsPort, 'create' | 'getFocused'>;
  navigation: WindowNavigation;
  unsavedWork: Pick<UnsavedWork, 'mayClose' | 'mayReload'>;
  createConnection(): WindowConnection;
  createBrowser(window: WindowPort): InAppBrowserOrchestrator;
  getClientVersion(): string;
  resolveAppEnv(version: string): AppEnvironment;
  resolveIconPath(environment: AppEnvironment): string | undefined;
  resolveBridgeScriptPath(): string;
  windowTitle(locale: AppLocale): string;
  /**
   * May reject; the window is then kept and the failure only logged.
   */
  loadAppEntry(window: WindowPort, spaceId: string | undefined): Promise<void>;
  rebuildMenu(locale: AppLocale): void;
  refreshMenuSpaces(locale: AppLocale): Promise<void>;
  /** Asks first where something would be lost or cut off. */
  endApplication(): void;
  endStreams(binding: WindowBinding, reason: string): void;
  disposeBatcher(binding: WindowBinding): void;
}

function createWindowId(prefix: 'win' | 'preview'): string {
  // The time in milliseconds is followed by eight random hex digits, which keep windows made in
  // the same millisecond apart.
  return `${prefix}_${Date.now()}_${randomBytes(4).toString('hex')}`;
}

/** Creates the main windows, brings them forward, and keeps a binding for every window until it has closed. */
export class MainWindows {
  constructor(private readonly options: MainWindowsOptions) {}

  /** Without options the primary window; else a further one, or the one that shows the space already. */
  async createDesktopWindow(request?: { spaceId?: string }): Promise<WindowPort | undefined> {
    const { options } = this;
    const { state } = options;
    if (state.isAppQuitting) return undefined;
    // Blanks alone count as no space, so such a request opens a further window without searching
    // for one.
    const spaceId = request?.spaceId?.trim() || undefined;
    const existing = spaceId && this.findSpaceWindow(spaceId);
    if (existing) {
      this.bringForward(existing);
      return existing;
    }

    // Only the primary window, made without a request, takes over a kept browser. An empty request
    // {} already means a further window.
    const keptBrowser = request ? undefined : state.keptBrowser;
    const appVersion = options.getClientVersion();
    const appEnv = options.resolveAppEnv(appVersion);
    const window = options.windows.create({
      ...MAIN_WINDOW_SIZE,
      minimumWidth: 960,
      minimumHeight: 640,
      fillsSmallScreen: true,
      title: options.windowTitle(hostLocale()),
      backgroundColor: '#0c0f14',
      iconPath: options.resolveIconPath(appEnv),
      bridgeScriptPath: options.resolveBridgeScriptPath(),
      partition: WINDOW_PARTITION,
      position: request ? this.cascadePosition() : undefined,
      // Uses the binding declared just below, so it must not be called before create has returned.
      holdsUnsavedWork: async () => ((await binding.inAppBrowser?.listUnsavedPages()) ?? []).length > 0,
    });
    const binding: WindowBinding = {
      windowId: createWindowId('win'),
      window,
      connection: options.createConnection(),
      isClosing: false,
      activeChatStreams: new Map(),
      activeAssistantChatStreams: new Map(),
      locale: hostLocale(),
      inAppBrowser: keptBrowser ?? options.createBrowser(window),
      appEnv,
      appVersion,
      spaceId,
    };
    keptBrowser?.moveTo(window);
    // Matched by the release in closeBinding; each window that shares a connection holds it for
    // itself.
    binding.connection.hold(binding);
    this.followWindow(binding);
    // Has to happen before the page loads, because calls from a page are matched to their window
    // through this map.
    state.windowBindings.set(window.page.id, binding);
    this.tellOpenWindows();
    options.navigation.attachMainRules(binding);
    this.attachClosingRules(binding, { isPrimary: request === undefined });

    // The daemon starts meanwhile, and the page says how far it is.
    void binding.connection.connect();
    try {
      await options.loadAppEntry(window, spaceId);
    } catch (error) {
      // Whoever reloads the page before it has loaded still has a window, which must not be lost for that.
      if (!state.isAppQuitting) console.error('[window] The interface did not load:', messageOf(error));
    }
    // Also runs after a failed load, and nobody waits for it.
    void options.refreshMenuSpaces(binding.locale);
    return window;
  }

  /** The primary window, created when there is none; callers during the creation share it. */
  async ensureSingleDesktopWindow(): Promise<WindowPort | undefined> {
    const { state } = this.options;
    if (state.isAppQuitting) return undefined;
    if (state.livePrimaryWindow) {
      this.activatePrimaryWindow();
      return state.livePrimaryWindow;
    }
    // There is no await between the check and the assignment, so two callers can't both start a
    // creation. The field is cleared after a failure as well, so the next call can try again.
    state.singleWindowCreation ??= this.createPrimaryWindow().finally(() => {
      state.singleWindowCreation = undefined;
    });
    return state.singleWindowCreation;
  }

  /**
   * Does nothing without a live primary window or while the application quits.
   */
  activatePrimaryWindow(): void {
    const { state, app } = this.options;
    const window = state.livePrimaryWindow;
    if (state.isAppQuitting || !window) return;
    this.showDock();
    app.focus();
    if (!window.isMinimized) {
      this.showOnTop(window);
      return;
    }
    // Subscribed before restore is called, so the event can't be missed. The first event ends the
    // subscription, else each later restore would bring the window to the front again. By then the
    // window may be gone, hence the second check.
    const stopWaiting = window.restored.subscribe(() => {
      stopWaiting();
      if (state.isAppQuitting || window.isDestroyed) return;
      app.focus();
      this.showOnTop(window);
    });
    window.restore();
  }

  /** Makes a preview or renderer window a bound one that shares its opener's connection. */
  registerChildBinding(window: WindowPort, opener: WindowBinding): void {
    // Without a spaceId the window is not found when a space is looked for, and it has no in-app
    // browser of its own.
    const binding: WindowBinding = {
      windowId: createWindowId('preview'),
      window,
      connection: opener.connection,
      isClosing: false,
      activeChatStreams: new Map(),
      activeAssistantChatStreams: new Map(),
      locale: opener.locale,
      appEnv: opener.appEnv,
      appVersion: opener.appVersion,
    };
    opener.connection.hold(binding);
    this.options.state.windowBindings.set(window.page.id, binding);
    this.tellOpenWindows();
    this.options.navigation.attachAuxiliaryRules(window);
    // Normally the close just goes ahead. It is stopped only if this window would end the
    // application, which then has to be asked first.
    window.closeRequested.subscribe((event) => {
      if (this.options.state.isAppQuitting || !this.endsAll(window)) return;
      event.preventDefault();
      this.options.endApplication();
    });
  }

  /**
   * An unknown id is ignored, so a second call for the same page does no harm.
   */
  unregisterBinding(pageId: number): void {
    const binding = this.options.state.windowBindings.get(pageId);
    if (binding) this.closeBinding(binding, pageId);
  }

  private async createPrimaryWindow(): Promise<WindowPort | undefined> {
    const { state } = this.options;
    // Returns only after the page has loaded or failed to, so primaryWindow stays unset during the
    // whole load.
    const window = await this.createDesktopWindow();
    if (!window || state.isAppQuitting) return undefined;
    state.primaryWindow = window;
    // Cleared only now that the new window holds the browser.
    state.keptBrowser = undefined;
    // Someone wanted the window in front before it existed; that wish is met once and then
    // forgotten.
    if (state.pendingFocusOnReady) {
      state.pendingFocusOnReady = false;
      this.activatePrimaryWindow();
    }
    return window;
  }

  private findSpaceWindow(spaceId: string): WindowPort | undefined {
    for (const binding of this.options.state.windowBindings.values()) {
      // A destroyed window can still have its binding for a moment and must not be handed out.
      if (binding.spaceId === spaceId && !binding.window.isDestroyed) return binding.window;
    }
    return undefined;
  }

  private bringForward(window: WindowPort): void {
    this.showDock();
    if (window.isMinimized) window.restore();
    this.showOnTop(window);
  }

  private showOnTop(window: WindowPort): void {
    window.show();
    window.moveToTop();
    window.focus();
  }

  private showDock(): void {
    const { dock } = this.options.app;
    if (dock && !dock.isVisible()) dock.show();
  }

  /**
   * Starts from the focused window, else from the primary one: a window at 10, 20 puts the next at
   * 46, 56. Without either, the position is left open.
   */
  private cascadePosition(): { x: number; y: number } | undefined {
    const origin = this.options.windows.getFocused() ?? this.options.state.primaryWindow;
    if (!origin || origin.isDestroyed) return undefined;
    const { x, y } = origin.getPosition();
    return { x: x + CASCADE_OFFSET, y: y + CASCADE_OFFSET };
  }

  private followWindow(binding: WindowBinding): void {
    const { window } = binding;
    window.focused.subscribe(() => {
      this.options.rebuildMenu(binding.locale);
      void this.options.refreshMenuSpaces(binding.locale);
    });
    let timer: NodeJS.Timeout | undefined;
    // Each event starts the wait afresh, so a burst leads to one repaint: resizes at 0 and 30 ms
    // repaint once, at 70 ms.
    const repaintSoon = () => {
      clearTimeout(timer);
      timer = setTimeout(() => {
        if (!window.isDestroyed && !window.page.isDestroyed) window.page.repaint();
      }, REPAINT_DELAY_MS);
    };
    window.resized.subscribe(repaintSoon);
    window.maximized.subscribe(repaintSoon);
    window.unmaximized.subscribe(repaintSoon);
    window.fullScreenChanged.subscribe(repaintSoon);
    window.page.loaded.subscribe(repaintSoon);
    // Keeps a pending repaint from running after the window has closed.
    window.closed.subscribe(() => clearTimeout(timer));
    window.minimized.subscribe(() => pushToWindow(binding, pushesBridge.onWindowMinimized, null));
  }

  /** The user may close the primary window while it still loads: that hides it, too. */
  private attachClosingRules(binding: WindowBinding, { isPrimary }: { isPrimary: boolean }): void {
    const { state, unsavedWork } = this.options;
    const { window } = binding;
    // Read now, so that the closed handler needn't ask a page that may be gone for its id.
    const pageId = window.page.id;
    window.closeRequested.subscribe((event) => {
      if (state.isAppQuitting) return;
      // The answer about unsaved work comes later, so the close is stopped first in every case and
      // then carried out by hide or destroy.
      event.preventDefault();
      const hide = () => {
        window.hide();
        console.log('[window] Close button clicked -> window hidden to background.');
      };
      const isHidden = isPrimary && window.canHide;
      // Must be asked before hiding: a window that has to close for the end of the session may
      // well be able to hide, and hiding it would leave the application running.
      if (this.endsAll(window)) this.options.endApplication();
      else if (isHidden && window.keepsPageHidden) hide();
      // The user is in no hurry for the end of a page: it stays until it has written down what was dictated.
      else if (isHidden)
        void unsavedWork
          .mayReload([binding], false, Number.POSITIVE_INFINITY)
          .then((isAllowed) => isAllowed && hide());
      else
        void unsavedWork
          .mayClose([binding], false, [], Number.POSITIVE_INFINITY)
          .then((isAllowed) => isAllowed && window.destroy());
    });
    // Stopped and then repeated with the same options once the unsaved work allows it. Here the
    // question keeps its usual time limit, if it has one.
    window.reloadRequested.subscribe((event, options) => {
      event.preventDefault();
      void unsavedWork.mayReload([binding]).then((isAllowed) => isAllowed && window.page.reload(options));
    });
    window.closed.subscribe(() => this.closeBinding(binding, pageId));
  }

  /** Where no window can be hidden, the application ends with the last one, and with any while the user logs out. */
  private endsAll(window: WindowPort): boolean {
    // Of two windows that can't be hidden, the first to close sees a count of 2 and simply goes;
    // the second sees 1 and ends the application.
    return (!window.canHide && this.options.state.windowBindings.size === 1) || window.mustClose;
  }

  /**
   * Runs while the binding is still registered, and removes it only after the batcher, the streams
   * and the connection have been dealt with.
   */
  private closeBinding(binding: WindowBinding, pageId: number): void {
    const { state, disposeBatcher, endStreams } = this.options;
    binding.isClosing = true;
    disposeBatcher(binding);
    // primaryWindow is set only after the load. A window that closes earlier is recognised by the
    // kept browser it took over, which is cleared at the same late point.
    const isPrimary = state.primaryWindow === binding.window || state.keptBrowser === binding.inAppBrowser;
    const outlivesWindow = process.platform === 'darwin' || !binding.window.canHide;
    // The next primary window picks this browser up with its tabs. In all other cases the tabs end
    // with their window.
    if (outlivesWindow && isPrimary) state.keptBrowser = binding.inAppBrowser;
    else binding.inAppBrowser?.destroyAll();
    endStreams(binding, 'Window closed');
    binding.connection.release(binding);
    // Comes before the message to the pages, so the closed window is no longer among those that
    // are told.
    state.windowBindings.delete(pageId);
    if (state.primaryWindow === binding.window) state.primaryWindow = undefined;
    this.tellOpenWindows();
  }

  private tellOpenWindows(): void {
    const { state } = this.options;
    for (const binding of state.windowBindings.values())
      pushToWindow(binding, pushesBridge.onOpenWindowsChanged, state.openWindowIds);
  }
}
