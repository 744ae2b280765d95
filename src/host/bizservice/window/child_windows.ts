import type { WindowPort } from '../../../platform/window_port';
import type { AuxiliaryWindowOptions, WindowAdapter } from '../../call/window/window_adapter';
import type { AppEnvironment, WindowBinding } from './window_binding';

/** The main module's help with child windows. */
export interface WindowContextDelegate {
  resolveBridgeScriptPath(): string;
  resolveDistIndexPath(): string;
  resolveIconPath(environment: AppEnvironment): string | undefined;
  getDevServerUrl(): string | undefined;
  registerChildBinding(childWindow: WindowPort, parentBinding: WindowBinding): void;
  unregisterBinding(pageId: number): void;
}

interface ChildWindowKind {
  route: string;
  pushChannel: string;
  size: Pick<AuxiliaryWindowOptions, 'width' | 'height'>;
  partition: string;
}

interface ChildWindow<Payload> {
  window: WindowPort;
  /** The latest payload, until the page has asked for it. */
  waiting: Payload | null;
  latest: Payload;
  isLoaded: boolean;
}

/** Windows that each show one payload. Equal keys share a window; the latest payload wins. */
export class ChildWindows<Payload> {
  private readonly byKey = new Map<string, ChildWindow<Payload>>();

  constructor(
    private readonly kind: ChildWindowKind,
    private readonly windows: Pick<WindowAdapter, 'createAuxiliaryWindow'>,
  ) {}

  async open(
    key: string,
    title: string,
    payload: Payload,
    opener: WindowBinding,
    delegate: WindowContextDelegate | undefined,
  ): Promise<void> {
    const existing = this.byKey.get(key);
    if (existing && !existing.window.isDestroyed) {
      existing.window.show();
      existing.window.focus();
      existing.latest = payload;
      // A page that hasn't asked yet still will, and until its first load ends it can't hear a push.
      if (existing.waiting !== null) existing.waiting = payload;
      if (existing.isLoaded) existing.window.page.send(this.kind.pushChannel, payload);
      return;
    }
    if (!delegate) throw new Error('WindowContextDelegate is not configured.');

    const window = this.windows.createAuxiliaryWindow({
      ...this.kind.size,
      title,
      iconPath: delegate.resolveIconPath(opener.appEnv),
      bridgeScriptPath: delegate.resolveBridgeScriptPath(),
      partition: this.kind.partition,
    });
    const child: ChildWindow<Payload> = { window, waiting: payload, latest: payload, isLoaded: false };
    const pageId = window.page.id;
    delegate.registerChildBinding(window, opener);
    this.byKey.set(key, child);
    window.closed.subscribe(() => {
      if (this.byKey.get(key) === child) this.byKey.delete(key);
      delegate.unregisterBinding(pageId);
    });
    // A reloaded page knows nothing, and may ask once more.
    window.page.navigationStarted.subscribe(({ isMainFrame, isSameDocument }) => {
      if (isMainFrame && !isSameDocument) child.waiting = child.latest;
    });
    window.page.loaded.subscribe(() => {
      child.isLoaded = true;
      window.page.send(this.kind.pushChannel, child.latest);
    });

    const devServerUrl = delegate.getDevServerUrl();
    if (devServerUrl) await window.page.loadUrl(`${devServerUrl.replace(/\/$/, '')}/#${this.kind.route}`);
    else await window.page.loadFile(delegate.resolveDistIndexPath(), { fragment: this.kind.route });
  }

  has(window: WindowPort): boolean {
    return [...this.byKey.values()].some((child) => child.window === window);
  }

  /** The payload that waits for a page; it is handed out once. */
  takePayload(pageId: number): Payload | null {
    for (const child of this.byKey.values()) {
      if (child.window.page.id !== pageId) continue;
      const payload = child.waiting;
      child.waiting = null;
      return payload;
    }
    return null;
  }
}
