export interface OpenedTab {
  tabId: string;
  url?: string;
  proxy?: unknown;
  error?: string;
}

/** The tabbed browser of one main window, as the rest of the host sees it. */
export interface InAppBrowser {
  /** Nothing when the address went to the system's browser or was denied. */
  openTab(url: string, activate: boolean, revealViewport: boolean): Promise<OpenedTab | undefined>;
  showTabTooltip(tooltip: { visible: boolean; offsetX?: number; title?: string; url?: string }): void;
  destroyAll(): void;
}
