import { setTimeout as wait } from 'node:timers/promises';
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import { recordOf } from '../../../shared/api/json_record';
import type { WindowBinding } from './window_binding';
import { isWindowUsable, pushToWindow } from './window_push';

/** Whoever wants a window to end or to begin anew waits no longer for a page that doesn't answer. */
const ANSWER_LIMIT_MS = 1_000;
/** For a page that only loads now, and then has a question for the user. */
const [LOADING_LIMIT_MS, LOADING_PAUSE_MS] = [15_000, 100];

interface LostWork {
  names: string[];
  /** The user has just typed something, be it kept or not. */
  isInUse: boolean;
}

const NOTHING: LostWork = { names: [], isInUse: false };
/** A page may hear its user before it can tell the host of him: what can wait waits for it. */
const SILENCE: LostWork = { names: [], isInUse: true };

/** Asks the pages, and through one of them the user, before windows or what they show come to an end. */
export class UnsavedWork {
  private lastId = 0;
  private readonly waiting = new Map<number, (answer: Record<string, unknown>) => void>();

  /** The windows stay, and with them the tabs of their browsers; only their pages begin anew. */
  async mayReload(bindings: readonly WindowBinding[]): Promise<boolean> {
    return this.mayLeave(bindings, async () => []);
  }

  async mayClose(bindings: readonly WindowBinding[]): Promise<boolean> {
    return this.mayLeave(
      bindings,
      async ({ inAppBrowser }) => (await inAppBrowser?.listUnsavedPages()) ?? [],
    );
  }

  /** For what can wait: whether the pages could begin anew without the user even noticing. */
  async isUserAway(bindings: readonly WindowBinding[]): Promise<boolean> {
    const lost = await Promise.all(bindings.map((binding) => this.findLost(binding)));
    return lost.every(({ names, isInUse }) => names.length === 0 && !isInUse);
  }

  /** Whether the page's own services are at work. */
  async isAnswering(binding: WindowBinding): Promise<boolean> {
    return (await this.askBriefly(binding)) !== undefined;
  }

  /** Takes what a page says to a question. */
  readonly takeAnswer = (answer: unknown): void => {
    const record = recordOf(answer);
    this.waiting.get(Number(record.id))?.(record);
  };

  private async mayLeave(
    bindings: readonly WindowBinding[],
    listPages: (binding: WindowBinding) => Promise<string[]>,
  ): Promise<boolean> {
    const lost = await Promise.all(
      bindings.map(async (binding) => {
        const [{ names }, pages] = await Promise.all([this.findLost(binding), listPages(binding)]);
        return { binding, names: [...names, ...pages] };
      }),
    );
    const holders = lost.filter(({ names }) => names.length > 0);
    const holder = holders.find(({ binding }) => binding.window.isFocused) ?? holders[0];
    if (!holder) return true;
    const { window } = holder.binding;
    const isPageNew = !window.isVisible && !window.keepsPageHidden;
    if (window.isMinimized) window.restore();
    window.show();
    window.focus();
    if (isPageNew) await this.waitForPage(holder.binding);
    const names = [...new Set(holders.flatMap((each) => each.names))];
    const answer = await this.ask(holder.binding, names);
    return answer?.mayLeave !== false;
  }

  private async findLost(binding: WindowBinding): Promise<LostWork> {
    const { window } = binding;
    // The user was asked when it was hidden.
    const isPageOver = !window.isVisible && !window.keepsPageHidden;
    if (isPageOver || !isWindowUsable(binding)) return NOTHING;
    const answer = await this.askBriefly(binding);
    if (!answer) return SILENCE;
    const names = Array.isArray(answer.lost) ? answer.lost.filter((name) => typeof name === 'string') : [];
    return { names, isInUse: answer.isInUse === true };
  }

  private async waitForPage(binding: WindowBinding): Promise<void> {
    const end = performance.now() + LOADING_LIMIT_MS;
    while (performance.now() < end && !(await this.isAnswering(binding)))
      await wait(LOADING_PAUSE_MS, undefined, { ref: false });
  }

  private askBriefly(binding: WindowBinding): Promise<Record<string, unknown> | undefined> {
    return Promise.race([this.ask(binding), wait(ANSWER_LIMIT_MS, undefined, { ref: false })]);
  }

  /** Without an answer when the page ends first. */
  private async ask(binding: WindowBinding, lost?: string[]): Promise<Record<string, unknown> | undefined> {
    if (!isWindowUsable(binding)) return undefined;
    const { page } = binding.window;
    this.lastId += 1;
    const id = this.lastId;
    const removals: (() => void)[] = [];
    const answer = await new Promise<Record<string, unknown> | undefined>((resolve) => {
      this.waiting.set(id, resolve);
      const end = () => resolve(undefined);
      removals.push(
        page.destroyed.subscribe(end),
        page.processGone.subscribe(end),
        page.navigationStarted.subscribe(({ isMainFrame, isSameDocument }) => {
          if (isMainFrame && !isSameDocument) end();
        }),
      );
      pushToWindow(binding, pushesBridge.onLeavingQuestion, { id, lost });
    });
    this.waiting.delete(id);
    for (const remove of removals) remove();
    return answer;
  }
}
