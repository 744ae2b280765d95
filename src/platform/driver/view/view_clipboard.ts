import type { HiddenPage } from '../browser/hidden_page';

/**
 * Carries what is copied between the system's clipboard and that of a browser without windows. Where the
 * system gives both the same one, nothing changes.
 */
export class ViewClipboard {
  private textOnBoth = '';
  /** Answers whether the browser tells when something is copied. */
  private watching: Promise<boolean> | undefined;

  constructor(
    private readonly system: HiddenPage,
    private readonly own: HiddenPage,
  ) {}

  /** From now on, what a page copies comes to the system; some browsers don't tell and have to be asked. */
  async watch(): Promise<void> {
    const isFirst = this.watching === undefined;
    this.watching ??= this.own.watchClipboard(() => {
      this.bringOut().catch(() => undefined);
    });
    if (!(await this.watching) || isFirst) await this.bringOut();
  }

  /** Called before a page pastes. */
  async takeIn(): Promise<void> {
    const content = await this.system.readClipboard();
    const text = JSON.stringify(content);
    if (text === this.textOnBoth || text === '{}') return;
    this.textOnBoth = text;
    await this.own.writeClipboard(content);
  }

  /** Called when a page has copied something. */
  async bringOut(): Promise<void> {
    const content = await this.own.readClipboard();
    const text = JSON.stringify(content);
    if (text === this.textOnBoth || text === '{}') return;
    this.textOnBoth = text;
    // Writing it back would lose what only other programs can read of it.
    if (JSON.stringify(await this.system.readClipboard()) !== text) await this.system.writeClipboard(content);
  }
}
