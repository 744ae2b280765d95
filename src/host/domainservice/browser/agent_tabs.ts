/** Which tabs the sessions of agents use. */
export class AgentTabs {
  private readonly currentTabIds = new Map<string, string>();
  private readonly tabIdsByProxy = new Map<string, string>();
  private readonly tabIdsBySession = new Map<string, Set<string>>();
  private readonly userTabIds = new Set<string>();

  findCurrent(sessionId: string): string | undefined {
    return this.currentTabIds.get(sessionId);
  }

  findByProxy(sessionId: string, proxyKey: string): string | undefined {
    return this.tabIdsByProxy.get(`${sessionId}::${proxyKey}`);
  }

  remember(sessionId: string, tabId: string, proxyKey: string): void {
    this.currentTabIds.set(sessionId, tabId);
    this.tabIdsByProxy.set(`${sessionId}::${proxyKey}`, tabId);
    this.tabIdsBySession.set(sessionId, (this.tabIdsBySession.get(sessionId) ?? new Set()).add(tabId));
  }

  forgetCurrent(sessionId: string): void {
    this.currentTabIds.delete(sessionId);
  }

  /** For a tab that is gone. */
  forgetTab(tabId: string): void {
    for (const tabs of [this.currentTabIds, this.tabIdsByProxy])
      for (const [key, id] of tabs) if (id === tabId) tabs.delete(key);
    for (const tabs of this.tabIdsBySession.values()) tabs.delete(tabId);
    this.userTabIds.delete(tabId);
  }

  /** The user reads it beside a conversation: no agent takes it for a page of its own. */
  leaveToUser(tabId: string): void {
    if (!this.isManaged(tabId)) this.userTabIds.add(tabId);
  }

  isOfUser(tabId: string): boolean {
    return this.userTabIds.has(tabId);
  }

  isManaged(tabId: string): boolean {
    return [...this.tabIdsBySession.values()].some((tabs) => tabs.has(tabId));
  }
}
