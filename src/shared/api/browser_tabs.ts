/** The way on which a tab reaches the network. */
export interface BrowserProxyInfo {
  mode: 'direct' | 'preset' | 'custom';
  proxyKey: string;
  label: string;
  presetId: string | null;
  presetName: string | null;
  partition: string;
}

export interface BrowserTabDto {
  id: string;
  url: string;
  title: string;
  isLoading: boolean;
  canGoBack: boolean;
  canGoForward: boolean;
  favicon?: string;
  proxy: BrowserProxyInfo;
  lastLoadError: string | null;
  /** The tab whose page has opened this one. */
  openerId?: string;
  /** An agent uses it. */
  isAgents?: boolean;
}

/** The in-app browser of one window. */
export interface BrowserTabsState {
  tabs: BrowserTabDto[];
  activeTabId: string | null;
  isVisible: boolean;
}
