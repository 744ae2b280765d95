import { fileURLToPath } from 'node:url';
import type { FrameNavigationEvent } from '../../platform/frame_navigation_event';
import type { PagePort } from '../../platform/page_port';
import type { WindowPort } from '../../platform/window_port';
import { isScriptedFrameAddress, SCRIPTED_FRAME_FILE } from '../../shared/scripted_frame';
import type { WindowBinding } from '../bizservice/window/window_binding';
import { ALLOWED_EXTERNAL_PROTOCOLS } from '../common/constants/app_constants';
import { withoutAddressDetails } from '../common/proxy_credentials';
import type { UrlNavigation } from '../domainservice/browser/navigation_policy';

interface NavigationOptions {
  isTrustedAppUrl(url: string): boolean;
  classifyUrlNavigation(url: string): UrlNavigation;
  /** Hands the address to the system's default handler; checks nothing. */
  openExternal(url: string): Promise<void>;
  /** Ends the window's streams without a word to its page, which is gone or going. */
  endStreams(binding: WindowBinding, reason: string): void;
}

/** A page that crashes again so soon gets this pause first. */
const CRASH_PAUSE_MS = 5_000;

/** Nobody but the host can bring back a window's page, in whose place the browser shows one of its own. */
function reloadAfterCrash(page: PagePort): void {
  let lastCrashMs = Number.NEGATIVE_INFINITY;
  page.processGone.subscribe((reason) => {
    const now = performance.now();
    const pause = now - lastCrashMs < CRASH_PAUSE_MS ? CRASH_PAUSE_MS : 0;
    lastCrashMs = now + pause;
    console.warn('[window] The page has ended and is loaded again:', reason);
    setTimeout(() => {
      if (!page.isDestroyed) page.reload();
    }, pause);
  });
}

/** Gives a frame that may run scripts the page that takes them in; answers whether it asked for that. */
function showScriptedFrame(page: PagePort, event: FrameNavigationEvent, url: string): boolean {
  if (!isScriptedFrameAddress(url) || !page.url.startsWith('file:')) return false;
  event.showFile(fileURLToPath(new URL(SCRIPTED_FRAME_FILE, page.url)));
  return true;
}

/** The addresses to which the pages of our windows may go; it opens every other one elsewhere, or refuses it. */
export class WindowNavigation {
  constructor(private readonly options: NavigationOptions) {}

  attachMainRules(binding: WindowBinding): void {
    const { page } = binding.window;
    page.newWindowRequested.subscribe((url) =>
      this.openElsewhere(binding, url, '[external-link] New window denied for URL:'),
    );
    page.navigationRequested.subscribe((event, { url }) => {
      if (this.options.isTrustedAppUrl(url)) return;
      event.preventDefault();
      this.openElsewhere(binding, url, '[external-link] will-navigate blocked for disallowed protocol:');
    });
    // Sandboxed content of extensions runs in frames; by navigating one could leave its no-network policy.
    page.frameNavigationRequested.subscribe((event, { url, isMainFrame }) => {
      if (isMainFrame || showScriptedFrame(page, event, url) || this.isAllowedFrameUrl(url)) return;
      event.preventDefault();
      console.warn('[external-link] will-frame-navigate blocked frame URL:', url);
    });
    page.processGone.subscribe(() => this.options.endStreams(binding, 'Renderer process gone'));
    reloadAfterCrash(page);
    page.navigationStarted.subscribe(({ isMainFrame, isSameDocument }) => {
      // A change of route only changes the fragment: the page lives on, and so do its streams.
      if (isMainFrame && !isSameDocument) this.options.endStreams(binding, 'Window navigated or reloaded');
    });
  }

  attachAuxiliaryRules(window: WindowPort): void {
    const { page } = window;
    reloadAfterCrash(page);
    page.newWindowRequested.subscribe((url) => console.warn('[preview-window] Pop-up denied:', url));
    page.navigationRequested.subscribe((event, { url }) => {
      if (this.options.isTrustedAppUrl(url)) return;
      event.preventDefault();
      console.warn('[preview-window] will-navigate blocked untrusted navigation:', url);
    });
    page.frameNavigationRequested.subscribe((event, { url, isMainFrame }) => {
      if ((!isMainFrame && showScriptedFrame(page, event, url)) || this.isAllowedFrameUrl(url)) return;
      event.preventDefault();
      console.warn('[preview-window] will-frame-navigate blocked frame URL:', url);
    });
  }

  /** Never fails: an address that can't be opened only leaves a warning. */
  async openExternalUrlSafe(url: string): Promise<void> {
    let address: URL;
    try {
      address = new URL(url);
    } catch (error) {
      console.warn('[external-link] Disallowed malformed external URL:', url, error);
      return;
    }
    if (!ALLOWED_EXTERNAL_PROTOCOLS.includes(address.protocol)) {
      console.warn(
        `[external-link] Blocked disallowed external protocol '${address.protocol}' for URL:`,
        url,
      );
      return;
    }
    try {
      await this.options.openExternal(address.href);
      console.log(`[navigation] Opened external browser for URL: ${withoutAddressDetails(address.href)}`);
    } catch (error) {
      console.warn('[external-link] Failed to open external URL:', url, error);
    }
  }

  /** Opens a tab of the window's own browser and shows that browser. Never fails. */
  async openInAppTabAndPresent(binding: WindowBinding, url: string): Promise<void> {
    if (!binding.inAppBrowser) {
      await this.openExternalUrlSafe(url);
      return;
    }
    try {
      const tab = await binding.inAppBrowser.openTab({ url, revealViewport: false });
      if (!tab?.tabId || binding.isClosing) return;
      await this.navigateWindowToBrowserRoute(binding.window);
    } catch (error) {
      console.warn('[external-link] Failed to open in-app tab:', error);
    }
  }

  async navigateWindowToBrowserRoute(window: WindowPort): Promise<void> {
    if (window.isDestroyed || window.page.isDestroyed) return;
    await window.page
      .runScript("if (location.hash !== '#browser') location.hash = '#browser';")
      .catch(() => undefined); // The page may be on its way out.
  }

  private openElsewhere(binding: WindowBinding, url: string, denial: string): void {
    const navigation = this.options.classifyUrlNavigation(url);
    if (navigation.action === 'in-app-tab') void this.openInAppTabAndPresent(binding, navigation.url);
    else if (navigation.action === 'external-system') void this.openExternalUrlSafe(navigation.url);
    else console.warn(denial, url);
  }

  private isAllowedFrameUrl(url: string): boolean {
    return (
      url.startsWith('blob:') ||
      url.startsWith('data:') ||
      url === 'about:srcdoc' ||
      url === 'about:blank' ||
      this.options.isTrustedAppUrl(url) ||
      // Under a development server the page that takes in what may run scripts lies beside the window's own.
      this.options.isTrustedAppUrl(url.replace(/\/scripted_frame\.html$/, '/index.html'))
    );
  }
}
