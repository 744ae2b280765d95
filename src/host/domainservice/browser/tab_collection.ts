/*
 * Keeps the tabs of a window together with which one is active, whether the browser shows and
 * where it lies. Removing the active tab only names a successor, and the caller completes the
 * change with activate.
 */
import type { BrowserTab } from './browser_tab';
import type { BrowserViewport } from './browser_viewport';

interface TabRemoval {
  removed: boolean;
  /** The tab that the caller has to activate now. */
  nextActiveTabId: string | null;
}

/** One window's tabs, in the order in which they were opened. */
export class TabCollection {
  private readonly tabs = new Map<string, BrowserTab>();
  private activeId: string | null = null;
  private isShown = false;
  private reportedViewport: BrowserViewport | null = null;

  get size(): number {
    return this.tabs.size;
  }

  get activeTabId(): string | null {
    return this.activeId;
  }

  get isVisible(): boolean {
    return this.isShown;
  }

  get viewport(): BrowserViewport | null {
    return this.reportedViewport;
  }

  get(id: string): BrowserTab | undefined {
    return this.tabs.get(id);
  }

  /** Compares addresses as they stand; without a proxy key a tab of any proxy serves. */
  findByUrl(url: string, proxyKey?: string): BrowserTab | undefined {
    return this.list().find(
      (tab) => tab.url === url && (proxyKey === undefined || tab.proxyKey === proxyKey),
    );
  }

  /**
   * A fresh array, so callers may add or remove tabs while they walk through it.
   */
  list(): BrowserTab[] {
    return [...this.tabs.values()];
  }

  /**
   * A tab whose id is already present replaces the old one and keeps its place in the order.
   */
  add(tab: BrowserTab): void {
    this.tabs.set(tab.id, tab);
  }

  remove(id: string): TabRemoval {
    if (!this.tabs.delete(id)) return { removed: false, nextActiveTabId: null };
    if (this.activeId !== id) return { removed: true, nextActiveTabId: null };
    // Of 'a', 'b' and 'c' with 'c' active, removing 'c' names 'b'. activeId still holds 'c' until
    // the caller activates 'b'; only when no tab is left are it and the visibility reset here.
    const newest = this.list().at(-1);
    if (!newest) {
      this.activeId = null;
      this.isShown = false;
    }
    return { removed: true, nextActiveTabId: newest?.id ?? null };
  }

  activate(id: string): boolean {
    if (!this.tabs.has(id)) return false;
    this.activeId = id;
    return true;
  }

  setVisible(isVisible: boolean): void {
    this.isShown = isVisible;
  }

  setViewport(viewport: BrowserViewport): void {
    this.reportedViewport = viewport;
  }

  /**
   * The viewport outlasts this, unlike the active tab and the visibility.
   */
  clear(): void {
    this.tabs.clear();
    this.activeId = null;
    this.isShown = false;
  }
}
