/** Which tabs the sessions of agents use. */
export class AgentTabs {
  private readonly current = new Map<string, string>();
  private readonly byProxy = new Map<string, string>();
  private readonly used = new Map<string, Set<string>>();
  private readonly users = new Set<string>();

  findCurrent(sessionId: string): string | undefined {
    return this.current.get(sessionId);
  }

  findByProxy(sessionId: string, proxyKey: string): string | undefined {
    return this.byProxy.get(`${sessionId}::${proxyKey}`);
  }

  remember(sessionId: string, tabId: string, proxyKey: string): void {
    this.current.set(sessionId, tabId);
    this.byProxy.set(`${sessionId}::${proxyKey}`, tabId);
    this.used.set(sessionId, (this.used.get(sessionId) ?? new Set()).add(tabId));
  }

  forgetCurrent(sessionId: string): void {
    this.current.delete(sessionId);
  }

  /** For a tab that is gone. */
  forgetTab(tabId: string): void {
    for (const tabs of [this.current, this.byProxy])
      for (const [key, id] of tabs) if (id === tabId) tabs.delete(key);
    for (const tabs of this.used.values()) tabs.delete(tabId);
    this.users.delete(tabId);
  }

  /** The user reads it beside a conversation: no agent takes it for a page of its own. */
  leaveToUser(tabId: string): void {
    if (!this.isManaged(tabId)) this.users.add(tabId);
  }

  isUsers(tabId: string): boolean {
    return this.users.has(tabId);
  }

  isManaged(tabId: string): boolean {
    return [...this.used.values()].some((tabs) => tabs.has(tabId));
  }
}
