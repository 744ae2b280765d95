import type { Workshop } from '../browser/workshop';

/**
 * Carries what is copied between the system's clipboard and that of a browser without windows. Where the
 * system gives both the same one, nothing changes.
 */
export class ViewClipboard {
  private isWatched = false;
  /** What lies on both. */
  private shared = '';

  constructor(
    private readonly system: Workshop,
    private readonly own: Workshop,
  ) {}

  /** From now on, what a page copies comes to the system. */
  async watch(): Promise<void> {
    if (this.isWatched) return;
    this.isWatched = true;
    await this.own.watchClipboard(() => {
      this.bringOut().catch(() => undefined);
    });
  }

  /** Called before a page pastes. */
  async takeIn(): Promise<void> {
    const content = await this.system.readClipboard();
    const text = JSON.stringify(content);
    if (text === this.shared || text === '{}') return;
    this.shared = text;
    await this.own.writeClipboard(content);
  }

  private async bringOut(): Promise<void> {
    const content = await this.own.readClipboard();
    const text = JSON.stringify(content);
    if (text === this.shared || text === '{}') return;
    this.shared = text;
    await this.system.writeClipboard(content);
  }
}
