/*
 * Works in browser tabs on behalf of an agent's session: it loads pages, clicks, types, reads,
 * downloads and takes pictures, and after an action it answers with a compact state of the page.
 * An operation on a page first settles on a tab, by the given id or as the session's current one,
 * and keeps it in a shared field. The time limit reads that field to ask the page what holds it
 * up, so it sees whichever tab the work has reached. Messages that begin with a code in square
 * brackets are passed on as they are, while raw load failures get a code added.
 */
import { dirname, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { PageKeptError, type ViewObstacle } from '../../../platform/view_port';
import { messageOf } from '../../../shared/api/failure';
import type { CuaCursorState } from '../../call/browser/agent_cursor';
import type { BrowserClickInput, BrowserKeySpec, BrowserTypeInput } from '../../call/browser/page_actor';
import type {
  BrowserDownloadInput,
  BrowserDownloadResult,
  BrowserUploadInput,
} from '../../call/browser/page_files';
import type {
  BrowserAuthState,
  BrowserQueryInput,
  BrowserQueryResult,
  PageElementSummary,
  PageScroll,
  PageSnapshotOptions,
} from '../../call/browser/page_reader';
import { PAGE_LIMIT_MS, type PageReadyOptions } from '../../call/browser/tab_view_adapter';
import { makeFolder } from '../../common/make_folder';
import { withoutCredentials } from '../../common/proxy_credentials';
import { replaceFile } from '../../common/replace_file';
import { browserTexts } from '../../common/texts/browser_texts';
import { classifyUrlNavigation, isAllowedHttpUrl } from '../../domainservice/browser/navigation_policy';
import type { InAppBrowserOrchestrator, OpenTab } from './in_app_browser_orchestrator';

interface CompactElement {
  ref: string;
  role: string;
  text: string;
  label?: string;
  value?: string;
  href?: string;
}

/** A page as an agent gets to see it after every action, within a few kilobytes. */
interface BrowserSessionState {
  sessionId: string;
  tabId: string;
  proxyLabel: string;
  url: string;
  /**
   * Falls back to the shown address when the view has no requested one.
   */
  requestedUrl: string;
  /**
   * True once the chain holds more than one address.
   */
  redirected: boolean;
  redirectChain: string[];
  title: string;
  readyState: string;
  viewport: { width: number; height: number };
  cursor: CuaCursorState;
  authState: BrowserAuthState;
  textPreview: string;
  /**
   * Taken from the page's snapshot and not from the preview, which may be cut shorter.
   */
  textLength: number;
  isBlank: boolean;
  scroll: PageScroll;
  elements: CompactElement[];
  /** Dialogs of the page that nobody saw, with the answers that it got. */
  questions?: { type: string; message: string; answer?: 'yes' | 'no' }[];
}

interface SessionNavigateOptions extends PageReadyOptions {
  tabId?: string;
  newTab?: boolean;
  proxy?: string;
  /** Shows the page to the user. */
  presentToUser?: boolean;
}

interface BrowserScreenshotResult {
  tabId: string;
  proxyLabel: string;
  path: string;
  width: number;
  height: number;
  bytes: number;
  format: 'png';
  url: string;
  title: string;
  textLength: number;
  isBlank: boolean;
  authState: BrowserAuthState;
}

export type BrowserTabsAction = 'list' | 'activate' | 'close';

/** An operation on the tab that is named, or else on the session's current one. */
type InTab<Input> = Input & { tabId?: string };

/**
 * Limits for one answer: maxChars is asked of the page reader, textBytes then cuts the preview,
 * and elements caps the list before its size in bytes is checked.
 */
interface StateBudget {
  maxChars: number;
  textBytes: number;
  elements: number;
}

/**
 * Counts bytes and not characters, so a text with three bytes to a letter gets at most 366 of
 * them.
 */
const INLINE_TEXT_BYTES = 1100;
const INLINE_ELEMENT_BYTES = 1500;
const ACTION_BUDGET: StateBudget = { maxChars: 900, textBytes: INLINE_TEXT_BYTES, elements: 25 };
const LONGEST_SHOWN_ADDRESS = 80;
const SHOWN_LABEL_LENGTH = 28;
const LONGEST_QUESTION = 200;
/** A longer timer would end at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;
const OBSTACLES: Record<ViewObstacle, string> = {
  crash: 'The page has crashed.',
  question: 'The page waits for its user’s answer.',
  server: 'The server of the page does not respond.',
  scripts: 'The page does not respond.',
};
/** A page that says nothing for so long when the time is up keeps nobody waiting any more. */
const ANSWER_MS = 1_000;
/**
 * The pause between two questions to the page once the time is over.
 */
const CHECK_MS = 300;

const notFound = (tabId: string) => new Error(`[BROWSER_TAB_NOT_FOUND] ${tabId}`);

/** The text within so many bytes of UTF-8, without half a letter at its end. */
function clampUtf8(text: string, maximumBytes: number): string {
  const bytes = Buffer.from(text);
  if (bytes.length <= maximumBytes) return text;
  // A cut inside a character makes the decoder put U+FFFD at the end, which is stripped here. Two
  // euro signs take six bytes: cut at four, one whole sign and one stray byte are left, and a
  // single sign comes back.
  return bytes
    .subarray(0, maximumBytes)
    .toString('utf8')
    .replace(/\uFFFD+$/, '');
}

/** The first elements whose JSON fits into the budget. */
function compactElements(elements: PageElementSummary[], maximum: number): CompactElement[] {
  const compact: CompactElement[] = [];
  let size = 0;
  for (const { ref, role, text, label, value, href } of elements.slice(0, maximum)) {
    // Text, label and value are shortened, but an address over 80 characters is left out whole,
    // since a shortened one would be of no use.
    const element = {
      ref,
      role,
      text: text.slice(0, SHOWN_LABEL_LENGTH),
      ...(label && { label: label.slice(0, SHOWN_LABEL_LENGTH) }),
      ...(value && { value: value.slice(0, SHOWN_LABEL_LENGTH) }),
      ...(href && href.length <= LONGEST_SHOWN_ADDRESS && { href }),
    };
    // A form that is filled in has as many as an empty one.
    size += Buffer.byteLength(JSON.stringify({ ...element, value: undefined })) + 1;
    // The element that exceeds the budget is dropped along with all that follow, so the answer is
    // the beginning of the list without gaps. With sizes of 800, 600 and 200 the sum reaches 1600
    // at the third, and two elements remain.
    if (size > INLINE_ELEMENT_BYTES) break;
    compact.push(element);
  }
  return compact;
}

/**
 * An address that can't be parsed gives an empty host, as does about:blank, so neither matches the
 * host of an ordinary web page.
 */
function hostOf(url: string): string {
  return URL.canParse(url) ? new URL(url).host : '';
}

/**
 * An agent's work on one request in the tabs of one window. Whoever sends the answer leaves passwords out of it. Each
 * session of an agent keeps to tabs of its own, one for every proxy.
 */
export class AgentBrowser {
  /** The one that the request works on. */
  private page: OpenTab | undefined;

  constructor(private readonly browser: InAppBrowserOrchestrator) {}

  /** Waits for the work as long as there is time, and beyond that only while its page can do something for it. */
  async inTime<Answer>(work: Promise<Answer>, timeoutMs = PAGE_LIMIT_MS): Promise<Answer> {
    const ending = new AbortController();
    // The timer doesn't keep the process alive, and a limit shorter than the answer time counts as
    // 0 instead of going below it.
    const pause = (milliseconds: number) =>
      wait(Math.min(Math.max(0, milliseconds), LONGEST_TIMER_MS), undefined, {
        ref: false,
        signal: ending.signal,
      });
    const watch = async (): Promise<never> => {
      // The first question goes out one second early, so that its answer is there about when the
      // time is up: with a limit of 30000 ms it is asked at 29000.
      await pause(timeoutMs - ANSWER_MS);
      const obstacle = await this.page?.view.page.findObstacle(ANSWER_MS);
      if (obstacle === 'scripts') throw this.giveUp(obstacle);
      // Whatever else it is, the work itself may notice it when the time is up.
      await pause(1.2 * ANSWER_MS);
      // From here on there is no fixed end: the work may go on for as long as each check finds no
      // obstacle. Two checks lie 300 ms apart, plus the time that the question itself takes.
      for (;;) {
        await pause(CHECK_MS);
        // Reads the field afresh each time, since the work may have moved on to another tab.
        const last = await this.page?.view.page.findObstacle(ANSWER_MS);
        if (last) throw this.giveUp(last);
      }
    };
    const watching = watch();
    // The loser is of no interest.
    for (const each of [work, watching]) each.catch(() => undefined);
    // Whichever settles first decides. The abort then ends the watcher's timer, whose rejection
    // has been swallowed above. Work that loses the race isn't stopped by it and runs on
    // unobserved.
    return Promise.race([work, watching]).finally(() => ending.abort());
  }

  /** Loads the page unless the session's tab shows it already. */
  aiOpen(sessionId: string, url: string, options: SessionNavigateOptions = {}): Promise<BrowserSessionState> {
    return this.navigateSession(sessionId, url, options, false);
  }

  /**
   * Loads the page even if the session's tab shows the address already.
   */
  aiGoto(sessionId: string, url: string, options: SessionNavigateOptions = {}): Promise<BrowserSessionState> {
    return this.navigateSession(sessionId, url, options, true);
  }

  /**
   * The tab id is split off, so that the actor gets only what concerns the click itself.
   */
  aiClick(sessionId: string, { tabId, ...input }: InTab<BrowserClickInput>): Promise<BrowserSessionState> {
    return this.act(sessionId, tabId, ({ actor }) => actor.performClick(input));
  }

  aiType(sessionId: string, { tabId, ...input }: InTab<BrowserTypeInput>): Promise<BrowserSessionState> {
    return this.act(sessionId, tabId, ({ actor }) => actor.performType(input));
  }

  aiPress(sessionId: string, key: BrowserKeySpec, tabId?: string): Promise<BrowserSessionState> {
    return this.act(sessionId, tabId, ({ actor }) => actor.performPress(key));
  }

  aiUpload(sessionId: string, { tabId, ...input }: InTab<BrowserUploadInput>): Promise<BrowserSessionState> {
    return this.act(sessionId, tabId, ({ files }) => files.performUpload(input));
  }

  aiScroll(sessionId: string, deltaX: number, deltaY: number, tabId?: string): Promise<BrowserSessionState> {
    return this.act(sessionId, tabId, async ({ actor, view }) => {
      await actor.performScroll(deltaX, deltaY);
      // Scrolling may make a page load more, so it gets time to settle before act reads its state.
      await view.waitForIdle(2000);
    });
  }

  aiStatus(sessionId: string, tabId?: string): Promise<BrowserSessionState> {
    return this.buildRichSessionState(sessionId, this.resolveAiTarget(sessionId, tabId));
  }

  async aiRead(
    sessionId: string,
    { tabId, maxChars, ...options }: InTab<PageSnapshotOptions>,
  ): Promise<BrowserSessionState> {
    const page = this.resolveAiTarget(sessionId, tabId);
    // Without a wish of the caller the preview keeps its limit of 1100 bytes. A caller that gives
    // maxChars has the byte limit lifted, so that only its own number cuts the text.
    const budget =
      maxChars === undefined
        ? { maxChars: 1200, textBytes: INLINE_TEXT_BYTES }
        : { maxChars, textBytes: Number.POSITIVE_INFINITY };
    return this.buildRichSessionState(sessionId, page, { ...budget, elements: 35 }, options);
  }

  /**
   * Answers with what the query found and the tab it ran in, without the page state that the
   * actions give.
   */
  async aiQuery(
    sessionId: string,
    { tabId, ...input }: InTab<BrowserQueryInput>,
  ): Promise<BrowserQueryResult & { tabId: string }> {
    const page = this.resolveAiTarget(sessionId, tabId);
    return { tabId: page.tab.id, ...(await page.reader.queryElements(input)) };
  }

  async aiDownload(
    sessionId: string,
    { tabId, ...input }: InTab<BrowserDownloadInput>,
  ): Promise<BrowserDownloadResult & { tabId: string }> {
    const page = this.resolveAiTarget(sessionId, tabId);
    const url = input.url?.trim();
    // Only a given address is checked here; an empty or missing one is left to performDownload.
    if (url && !isAllowedHttpUrl(classifyUrlNavigation(url))) throw new Error(`[INVALID_URL] ${url}`);
    const result = await page.files.performDownload(input);
    return { tabId: page.tab.id, ...result };
  }

  async aiScreenshot(sessionId: string, path: string, tabId?: string): Promise<BrowserScreenshotResult> {
    const page = this.resolveAiTarget(sessionId, tabId);
    const { png, width, height } = await page.files.capturePng();
    if (path) makeFolder(dirname(resolve(path)));
    await replaceFile(path, png);
    // Asks for hardly any text and no elements, since only facts about the page go into the
    // answer: its address, title, text length and whether it is blank.
    const snapshot = await page.reader.extractPageSnapshot({ includeElements: false, maxChars: 1 });
    return {
      tabId: page.tab.id,
      proxyLabel: page.proxy.info.label,
      path,
      width,
      height,
      bytes: png.length,
      format: 'png',
      url: snapshot.url,
      title: snapshot.title,
      textLength: snapshot.textLength,
      isBlank: snapshot.isBlank,
      authState: await page.reader.inspectAuthState(),
    };
  }

  aiClose(sessionId: string, tabId?: string): { closed: boolean; tabId: string | null } {
    const { agentTabs } = this.browser;
    const named = tabId?.trim();
    const target = named || agentTabs.findCurrent(sessionId);
    // A call that names a tab leaves this to the closing itself, as the named tab need not be the
    // session's current one.
    if (!named) agentTabs.forgetCurrent(sessionId);
    if (!target) return { closed: false, tabId: null };
    // Looked up before the closing, since afterwards nobody could tell whether the tab had been
    // there. An id without an open tab is answered with closed false and that same id.
    const closed = this.browser.findTab(target) !== undefined;
    this.browser.closeTab(target);
    return { closed, tabId: target };
  }

  aiTabs(sessionId: string, action: BrowserTabsAction, tabId?: string) {
    const { agentTabs } = this.browser;
    const named = tabId?.trim();
    if (action !== 'list') {
      // Closing may fall back to the session's current tab, but activating needs a name. If
      // neither gives an id, the error below says that one is required.
      const wanted = named || (action === 'close' ? agentTabs.findCurrent(sessionId) : undefined);
      const page = this.browser.findTab(wanted ?? '');
      if (!page) throw notFound(wanted || 'tabId required');
      if (action === 'close') this.browser.closeTab(page.tab.id);
      else {
        // Makes the tab the session's current one, so that later calls without an id work in it.
        agentTabs.remember(sessionId, page.tab.id, page.tab.proxyKey);
        this.browser.activateTab(page.tab.id);
      }
    }
    // Read after the action, so that it reflects the change. The session's own tab goes before the
    // window's active one, and the active marks in the list below follow this value.
    const activeTabId = agentTabs.findCurrent(sessionId) ?? this.browser.getState().activeTabId;
    return {
      ok: true,
      action,
      sessionId,
      activeTabId,
      ...(tabId !== undefined && { tabId }),
      ...(action === 'close' && { closed: true }),
      tabs: this.browser.getState().tabs.map(({ id, url, title, isLoading, proxy, lastLoadError }) => ({
        tabId: id,
        id,
        url,
        title,
        active: id === activeTabId,
        isLoading,
        proxyLabel: proxy.label,
        proxyKey: proxy.proxyKey,
        mode: proxy.mode,
        lastLoadError,
      })),
    };
  }

  /** Does something in a tab and answers what its page is like then. */
  private async act(
    sessionId: string,
    tabId: string | undefined,
    action: (page: OpenTab) => Promise<unknown>,
  ): Promise<BrowserSessionState> {
    // Stands outside the try: a tab that can't be found has no opener to fall back on.
    const page = this.resolveAiTarget(sessionId, tabId);
    try {
      await action(page);
      // The await keeps a failed reading inside the try. Without it, a window that closes right
      // after a click would slip past the handling below.
      return await this.buildRichSessionState(sessionId, page);
    } catch (error) {
      // A window that has done its part closes itself, and what came of it shows in the page that has opened it.
      const opener = this.browser.findTab(page.openerId ?? '');
      // An error that begins with a bracket already says what went wrong, so it goes up even if
      // there is an opener.
      if (!opener || messageOf(error).startsWith('[')) throw error;
      // An order to the page may fail a moment before its tab goes.
      for (let attempt = 0; attempt < 10 && this.browser.findTab(page.tab.id); attempt += 1) await wait(50);
      // Ten waits of 50 ms give the tab half a second to go. If it is still there, it hasn't
      // closed itself and the error stands.
      if (this.browser.findTab(page.tab.id)) throw error;
      const { agentTabs } = this.browser;
      // If the session has a current tab at this point, that one stays; otherwise the opener takes
      // over the place of the closed window.
      if (!agentTabs.findCurrent(sessionId))
        agentTabs.remember(sessionId, opener.tab.id, opener.tab.proxyKey);
      // From now on the time limit has to ask the opener, as the closed tab can't answer any more.
      this.page = opener;
      await opener.view.waitForIdle(4000);
      return this.buildRichSessionState(sessionId, opener);
    }
  }

  private giveUp(obstacle: ViewObstacle): Error {
    const { tab, view } = this.page ?? {};
    // Nobody but the agents would end a page of theirs.
    const isOwn = tab && this.browser.agentTabs.isManaged(tab.id) && !view?.page.isInUse;
    // Of the four obstacles only stuck scripts lead to the page being ended. Nobody waits for
    // that, so the error goes out at once.
    if (obstacle === 'scripts' && isOwn) void view?.page.endStuckPage();
    return new Error(`[TIMEOUT] ${OBSTACLES[obstacle]}`);
  }

  /** The tab that a request names, which stays what it is to the session, or else the session's current one. */
  private resolveAiTarget(sessionId: string, tabId?: string): OpenTab {
    const named = tabId?.trim();
    const page = this.browser.findTab(named || (this.browser.agentTabs.findCurrent(sessionId) ?? ''));
    // Set even if nothing was found, so that the time limit doesn't question the tab of an earlier
    // call.
    this.page = page;
    if (page) return page;
    throw named ? notFound(named) : new Error(`[BROWSER_SESSION_NOT_FOUND] ${sessionId}`);
  }

  /**
   * Keeps to a fixed order: check the address, choose a tab, load it if needed, wait until it is
   * ready, and only then show and describe it.
   */
  private async navigateSession(
    sessionId: string,
    address: string,
    options: SessionNavigateOptions,
    forceReload: boolean,
  ): Promise<BrowserSessionState> {
    const navigation = classifyUrlNavigation(address);
    if (!isAllowedHttpUrl(navigation)) throw new Error(`[INVALID_URL] ${address}`);
    const { url } = navigation;
    const { agentTabs } = this.browser;
    // A page that has failed to load is loaded again: its server may answer by now.
    const end = performance.now() + Math.min(options.timeoutMs ?? PAGE_LIMIT_MS, LONGEST_TIMER_MS);
    // All steps share one deadline: if choosing and loading take 12000 of 30000 ms, 18000 are left
    // for getting ready.
    const leftMs = () => Math.max(0, end - performance.now());
    const open = async (page: OpenTab) => {
      this.page = page;
      const { tab, view } = page;
      // Comes before the load, so that a page that fails to load is still the session's tab and
      // can be tried again.
      agentTabs.remember(sessionId, tab.id, tab.proxyKey);
      // A tab fresh from openTab has skipped its first load, so it usually shows another address
      // and gets its page here.
      if (forceReload || view.page.url !== url || view.getLastLoadError())
        await this.load(page, url, leftMs());
      return page;
    };
    const chosen = await this.chooseTab(sessionId, url, options);
    // Asked before open remembers the tab for the session, which could change the answer.
    const isOfUser = !agentTabs.isManaged(chosen.tab.id);
    const page = await open(chosen).catch(async (error) => {
      // A page that won't be left stays as it is, and the address goes to a new tab instead. If
      // the caller named the tab, no other will do, and it gets the error.
      if (!(error instanceof PageKeptError) || options.tabId?.trim()) throw error;
      // Takes back what open has just remembered, so that the user's tab doesn't stay with the
      // agent.
      if (isOfUser) agentTabs.forgetTab(chosen.tab.id);
      return open(await this.openTab(url, options.proxy));
    });
    const { tab, view } = page;
    // Checked before and after the wait: a known failure needn't be waited on, and a page may
    // still fail while it is getting ready.
    failOnLoadError(page);
    await view.waitForReady({ ...options, timeoutMs: leftMs() });
    failOnLoadError(page);
    await view.cursor.update({ action: 'open', x: 640, y: 360, label: browserTexts().working });
    // Unless the caller asks for it, the tab comes to the front only if the user isn't occupied
    // elsewhere.
    if (options.presentToUser || !this.browser.isUserElsewhere(tab.id)) this.browser.activateTab(tab.id);
    if (options.presentToUser) this.browser.setVisible(true);
    return this.buildRichSessionState(sessionId, page);
  }

  private async load({ view }: OpenTab, url: string, limitMs: number): Promise<void> {
    try {
      await view.loadURL(url, { limitMs, keepsUnsaved: true });
    } catch (error) {
      // Goes up unchanged, since navigateSession recognises it by its class.
      if (error instanceof PageKeptError) throw error;
      // The view's own account of the failure goes before the thrown one. A plain "refused"
      // becomes "[BROWSER_LOAD_FAILED] refused", while a message with a code keeps it.
      const message = view.getLastLoadError() ?? messageOf(error);
      throw new Error(message.startsWith('[') ? message : `[BROWSER_LOAD_FAILED] ${message}`);
    }
  }

  /**
   * Tries in turn the named tab, the session's own tab for the proxy, another tab on the same
   * host, and last a new one. With newTab it goes straight to the last, even if a tab is named.
   */
  private async chooseTab(
    sessionId: string,
    url: string,
    { tabId, newTab, proxy }: SessionNavigateOptions,
  ): Promise<OpenTab> {
    const { agentTabs, proxies } = this.browser;
    const named = tabId?.trim();
    if (!newTab && named) {
      const page = this.browser.findTab(named);
      if (!page) throw notFound(named);
      // Compares the resolved keys, so what counts is the proxy itself and not how the caller
      // wrote it.
      if (proxy && proxies.resolveProxy(proxy).info.proxyKey !== page.tab.proxyKey)
        throw new Error(`[PROXY_IMMUTABLE] ${browserTexts().proxyStays(named)}`);
      return page;
    }
    if (!newTab) {
      const { proxyKey } = proxies.resolveProxy(proxy).info;
      const known = this.browser.findTab(agentTabs.findByProxy(sessionId, proxyKey) ?? '');
      if (known) return known;
      // A form that somebody is filling in is nobody else's to leave, nor is a window that a page has opened for itself.
      const sameSite = this.browser
        .listTabs()
        .find(
          ({ tab, view, openerId = '', isHeldByOpener }) =>
            tab.proxyKey === proxyKey &&
            hostOf(view.page.url) === hostOf(url) &&
            !view.page.isWrittenIn &&
            !agentTabs.isOfUser(tab.id) &&
            !(isHeldByOpener && this.browser.findTab(openerId)),
        );
      // The tab is taken over from the page that opened it, so it gives up the window name by
      // which pages could address it.
      if (sameSite?.openerId) sameSite.view.forgetWindowName();
      if (sameSite) return sameSite;
    }
    return this.openTab(url, proxy);
  }

  private async openTab(url: string, proxy: string | undefined): Promise<OpenTab> {
    // Opens the tab without loading, because navigateSession does that under its own deadline.
    // Duplicates are allowed, as chooseTab has already looked for a tab to reuse or was told not
    // to.
    const opened = await this.browser.openTab({
      url,
      proxy,
      activate: !this.browser.isUserElsewhere(),
      revealViewport: false,
      allowDuplicate: true,
      allowAuthInApp: true,
      failClosed: true,
      skipInitialLoad: true,
    });
    const page = this.browser.findTab(opened?.tabId ?? '');
    if (!page) throw new Error(`[BROWSER_OPEN_FAILED] ${url}`);
    return page;
  }

  private async buildRichSessionState(
    sessionId: string,
    { tab, view, reader, proxy }: OpenTab,
    budget = ACTION_BUDGET,
    options: PageSnapshotOptions = {},
  ): Promise<BrowserSessionState> {
    // Before anything is cut: of half an address nobody could tell what is its password.
    const snapshot = withoutCredentials(
      await reader.extractPageSnapshot({ ...options, maxChars: budget.maxChars }),
    );
    const redirectChain = view.getRedirectChain();
    // An alert can't be answered with yes or no, so its entry has no answer. Long messages are cut
    // to 200 characters, after the credentials have been taken out.
    const questions = withoutCredentials(view.page.takeUnseenAnswers()).map(
      ({ type, message, isAccepted }) => ({
        type,
        message: message.slice(0, LONGEST_QUESTION),
        ...(type !== 'alert' && { answer: isAccepted ? ('yes' as const) : ('no' as const) }),
      }),
    );
    // The page's own word goes first; the tab's record fills in when the snapshot has no address,
    // and below likewise for the title.
    const url = snapshot.url || tab.shownUrl;
    return {
      sessionId,
      tabId: tab.id,
      proxyLabel: proxy.info.label,
      url,
      requestedUrl: view.getRequestedUrl() || url,
      redirected: redirectChain.length > 1,
      redirectChain,
      title: snapshot.title || tab.title,
      readyState: snapshot.readyState,
      viewport: view.getViewport(),
      cursor: view.cursor.state,
      authState: await reader.inspectAuthState(),
      textPreview: clampUtf8(snapshot.visibleText, budget.textBytes),
      textLength: snapshot.textLength,
      isBlank: snapshot.isBlank,
      scroll: snapshot.scroll,
      elements: compactElements(snapshot.elements, budget.elements),
      ...(questions.length > 0 && { questions }),
    };
  }
}

/**
 * Throws the message just as the view recorded it, without adding a code as load does.
 */
function failOnLoadError({ view }: OpenTab): void {
  const error = view.getLastLoadError();
  if (error) throw new Error(error);
}
