import { setTimeout as wait } from 'node:timers/promises';
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import { recordOf } from '../../../shared/api/json_record';
import type { LeavingQuestion } from '../../../shared/api/window_records';
import type { WindowBinding } from './window_binding';
import { isWindowUsable, pushToWindow } from './window_push';

/** Whoever wants a window to end or to begin anew waits no longer for a page that doesn't answer. */
const ANSWER_LIMIT_MS = 1_000;
/** For one that has something to ask the user, and may still load. */
const [LOADING_LIMIT_MS, LOADING_PAUSE_MS] = [10_000, 100];

/** A user who quits has the last words written down meanwhile, or is asked about them. */
const QUITTING_WORDS_MS = 10_000;
const WORDS_PAUSE_MS = 100;

/** Who hasn't touched a window for so long won't notice that its page begins anew. */
const AWAY_MS = 5 * 60_000;

interface LostWork {
  names: string[];
  isDictating?: boolean;
  /** Since the user has done anything there, and since he has written, be it kept or not. */
  unusedMs: number;
  unwrittenMs: number;
}

const NEVER = Number.POSITIVE_INFINITY;
const NOTHING: LostWork = { names: [], unusedMs: NEVER, unwrittenMs: NEVER };
/** A page may hear its user before it can tell the host of him: what can wait waits for it. */
const SILENCE: LostWork = { ...NOTHING, unusedMs: 0 };

const durationOf = (value: unknown): number => (typeof value === 'number' ? value : NEVER);

/** Asks the pages, and through one of them the user, before windows or what they show come to an end. */
export class UnsavedWork {
  private lastId = 0;
  private readonly answerListeners = new Map<number, (answer: Record<string, unknown>) => void>();

  /**
   * The windows stay, and with them the tabs of their browsers; only their pages begin anew. With `endsWork`, agents would
   * be cut off, too. What is dictated has so long to come into its draft.
   */
  async mayReload(bindings: readonly WindowBinding[], endsWork = false, wordsLimitMs = 0): Promise<boolean> {
    const findNames = async (binding: WindowBinding) =>
      (await this.endDictation(binding, wordsLimitMs)).names;
    return this.mayLeave(bindings, findNames, endsWork);
  }

  /** Files that are on their way end only with the whole application. */
  async mayClose(
    bindings: readonly WindowBinding[],
    endsWork = false,
    downloads: readonly string[] = [],
    wordsLimitMs = QUITTING_WORDS_MS,
  ): Promise<boolean> {
    const findNames = async (binding: WindowBinding) => {
      const pages = binding.inAppBrowser?.listUnsavedPages() ?? [];
      const [{ names }, addresses] = await Promise.all([this.endDictation(binding, wordsLimitMs), pages]);
      return [...names, ...addresses];
    };
    return this.mayLeave(bindings, findNames, endsWork, downloads);
  }

  /** The windows and their pages go on. */
  async mayEndWork(bindings: readonly WindowBinding[]): Promise<boolean> {
    return this.mayLeave(bindings, async () => [], true);
  }

  async isIn(binding: WindowBinding): Promise<boolean> {
    return (await this.findLost(binding)).names.length > 0;
  }

  /** For what can wait: whether the pages could begin anew without the user even noticing. */
  async isUserAway(bindings: readonly WindowBinding[]): Promise<boolean> {
    const lost = await Promise.all(bindings.map((binding) => this.findLost(binding)));
    return lost.every(({ names, unusedMs }) => names.length === 0 && unusedMs >= AWAY_MS);
  }

  /** Whether the user has gone on writing since then. The letters that he types while a page loads would be lost. */
  async isWriting(bindings: readonly WindowBinding[], sinceMs: number): Promise<boolean> {
    const lost = await Promise.all(bindings.map((binding) => this.findLost(binding)));
    return lost.some(({ unwrittenMs }) => unwrittenMs < performance.now() - sinceMs);
  }

  /** Whether the page's own services are at work. */
  async isAnswering(binding: WindowBinding): Promise<boolean> {
    return (await this.askBriefly(binding)) !== undefined;
  }

  /** Takes what a page says to a question. */
  readonly takeAnswer = (answer: unknown): void => {
    const record = recordOf(answer);
    this.answerListeners.get(Number(record.id))?.(record);
  };

  private async mayLeave(
    bindings: readonly WindowBinding[],
    findNames: (binding: WindowBinding) => Promise<string[]>,
    endsWork: boolean,
    downloads: readonly string[] = [],
  ): Promise<boolean> {
    const lost = await Promise.all(
      bindings.map(async (binding) => ({ binding, names: await findNames(binding) })),
    );
    const holders = lost.filter(({ names }) => names.length > 0);
    if (holders.length === 0 && !endsWork && downloads.length === 0) return true;
    // Agents and files are a matter for the main windows, as long as there is one.
    const mainWindows = lost.filter(({ binding }) => binding.inAppBrowser);
    const askable = [holders, mainWindows, lost].find(({ length }) => length > 0) ?? [];
    const holder = askable.find(({ binding }) => binding.window.isFocused) ?? askable[0];
    if (!holder) return true;
    const { window } = holder.binding;
    if (window.isMinimized) window.restore();
    window.show();
    window.focus();
    const canAsk = await this.waitForPage(holder.binding);
    if (holders.length === 0 && !canAsk) return true;
    const names = [...new Set([...holders.flatMap((each) => each.names), ...downloads])];
    const areDownloads = holders.length === 0 && downloads.length > 0;
    const answer = await this.ask(holder.binding, { lost: names, endsWork, areDownloads });
    return answer?.mayLeave !== false;
  }

  /** Answers what would be lost when the words are written down, or the time is up. */
  private async endDictation(binding: WindowBinding, limitMs: number): Promise<LostWork> {
    const end = performance.now() + limitMs;
    for (;;) {
      const lost = await this.findLost(binding);
      if (!lost.isDictating || performance.now() >= end) return lost;
      pushToWindow(binding, pushesBridge.onWindowMinimized, null);
      await wait(WORDS_PAUSE_MS, undefined, { ref: false });
    }
  }

  private async findLost(binding: WindowBinding): Promise<LostWork> {
    const { window } = binding;
    // The user was asked when it was hidden.
    const isPageOver = !window.isVisible && !window.keepsPageHidden;
    if (isPageOver || !isWindowUsable(binding)) return NOTHING;
    const answer = await this.askBriefly(binding);
    if (!answer) return SILENCE;
    const names = Array.isArray(answer.lost) ? answer.lost.filter((name) => typeof name === 'string') : [];
    return {
      names,
      isDictating: answer.isDictating === true,
      unusedMs: durationOf(answer.unusedMs),
      unwrittenMs: durationOf(answer.unwrittenMs),
    };
  }

  /** A window that comes back may load its page anew. Answers whether the page can hear a question. */
  async waitForPage(binding: WindowBinding): Promise<boolean> {
    const end = performance.now() + LOADING_LIMIT_MS;
    while (performance.now() < end && isWindowUsable(binding)) {
      if (await this.isAnswering(binding)) return true;
      await wait(LOADING_PAUSE_MS, undefined, { ref: false });
    }
    return false;
  }

  private askBriefly(binding: WindowBinding): Promise<Record<string, unknown> | undefined> {
    return Promise.race([this.ask(binding), wait(ANSWER_LIMIT_MS, undefined, { ref: false })]);
  }

  /** Without an answer when the page ends first. */
  private async ask(
    binding: WindowBinding,
    question?: Omit<LeavingQuestion, 'id'>,
  ): Promise<Record<string, unknown> | undefined> {
    if (!isWindowUsable(binding)) return undefined;
    const { page } = binding.window;
    this.lastId += 1;
    const id = this.lastId;
    const removals: (() => void)[] = [];
    const answer = await new Promise<Record<string, unknown> | undefined>((resolve) => {
      this.answerListeners.set(id, resolve);
      const end = () => resolve(undefined);
      removals.push(
        page.destroyed.subscribe(end),
        page.processGone.subscribe(end),
        page.navigationStarted.subscribe(({ isMainFrame, isSameDocument }) => {
          if (isMainFrame && !isSameDocument) end();
        }),
      );
      pushToWindow(binding, pushesBridge.onLeavingQuestion, { id, ...question });
    });
    this.answerListeners.delete(id);
    for (const remove of removals) remove();
    return answer;
  }
}
