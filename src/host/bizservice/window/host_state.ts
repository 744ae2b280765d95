import type { WindowPort } from '../../../platform/window_port';
import type { InAppBrowserOrchestrator } from '../browser/in_app_browser_orchestrator';
import type { WindowBinding } from './window_binding';

/** The host's windows and the stage of its own end, for all of its services. Made once by the main module. */
export class HostState {
  /** By the id of the window's page. */
  readonly windowBindings = new Map<number, WindowBinding>();
  primaryWindow: WindowPort | undefined;
  /** On a Mac, and where no window can be hidden, the tabs outlive the primary window until the next one is there. */
  keptBrowser: InAppBrowserOrchestrator | undefined;
  singleWindowCreation: Promise<WindowPort | undefined> | undefined;
  /** A second launch asked for the primary window before it existed. */
  pendingFocusOnReady = false;
  /** From now on no window is created and no daemon started. Never cleared. */
  isAppQuitting = false;
  isAppShuttingDown = false;

  /** A window keeps its name while its page is loaded anew or its browser replaced; its page writes down unsent words under it. */
  get openWindowIds(): string[] {
    return [...this.windowBindings.values()].map(({ windowId }) => windowId);
  }

  /** The primary window, unless it is gone. */
  get livePrimaryWindow(): WindowPort | undefined {
    return this.primaryWindow?.isDestroyed ? undefined : this.primaryWindow;
  }
}
