import type { CDPSession, Protocol } from 'puppeteer-core';
import type { BrowserViewDialog, BrowserViewInput } from '../../../shared/api/browser_view';
import { Emitter } from '../../signal';
import type { ViewAnswer } from '../../view_port';
import { LONGEST_MESSAGE, LONGEST_TEXT } from './page_limits';
import type { WindowPicture } from './window_picture';

interface Question {
  dialog: BrowserViewDialog;
  answer(isAccepted: boolean, text: string): void;
}

/** Who leads away from a page that warns of being left. */
interface Leaving {
  /** Answers at once; otherwise the question waits for the user, also for one who doesn't see the page yet. */
  isAllowed?: boolean;
  onAsked?(): void;
  onAnswered(isLeft: boolean): void;
}

const LONGEST_SITE = 100;

/** An address without a host stands for itself. */
function siteOf(url: string): string {
  const { host = '', origin = 'null' } = URL.canParse(url) ? new URL(url) : {};
  return host || (origin === 'null' ? url.slice(0, LONGEST_SITE) : new URL(origin).host) || 'about:blank';
}

/** Without anybody to see them, so many questions of a page are answered at once, and further ones more slowly. */
const QUICK_ANSWERS = 10;
const ANSWER_PAUSE_MS = 500;
/** A page that never stops to ask is not remembered whole. */
const KEPT_ANSWERS = 5;

/**
 * The questions for a page's user: its own ones, during which its scripts stand still, and what only he may decide.
 * Without anybody to answer the answer is no, except that the page may be left.
 */
export class ViewDialogs {
  /** The page's scripts stand still from now on. */
  readonly asked = new Emitter<[]>();
  private session: CDPSession | undefined;
  /** The first one is on the screen. */
  private questions: Question[] = [];
  private pageQuestion: Question | undefined;
  private leaving: Leaving | undefined;
  private unseenCount = 0;
  private unseenAnswers: ViewAnswer[] = [];
  private lastId = 0;

  constructor(private readonly tab: { getUrl(): string; getPicture(): WindowPicture | undefined }) {}

  watch(session: CDPSession): void {
    this.session = session;
    session.on('Page.javascriptDialogOpening', (dialog) => this.showPageQuestion(dialog));
    session.on('Page.frameNavigated', ({ frame }) => {
      const outlived = this.questions.find(({ dialog }) => dialog.type === 'resend');
      if (outlived && frame.parentId === undefined)
        this.answer({ kind: 'answered', id: outlived.dialog.id, isAccepted: false, text: '' });
    });
    session.on('Page.javascriptDialogClosed', () => {
      this.questions = this.questions.filter((question) => question !== this.pageQuestion);
      this.report();
    });
  }

  report(): void {
    this.tab.getPicture()?.notify({ kind: 'dialog', dialog: this.questions[0]?.dialog ?? null });
  }

  /** The page waits for an answer, and until then it does nothing else. */
  get isPageAsking(): boolean {
    return this.pageQuestion !== undefined && this.questions.includes(this.pageQuestion);
  }

  /** Fails while the page waits for an answer. */
  requireNone(): void {
    const question = this.isPageAsking ? this.pageQuestion : undefined;
    if (question)
      throw new Error(
        `[BROWSER_DIALOG_OPEN] The page asks “${question.dialog.message}” and waits for its user’s answer.`,
      );
  }

  answer({ id, isAccepted, text }: Extract<BrowserViewInput, { kind: 'answered' }>): void {
    const answered = this.questions.find(({ dialog }) => dialog.id === id);
    this.questions = this.questions.filter((question) => question !== answered);
    answered?.answer(isAccepted, text);
    this.report();
  }

  refuseAll(): void {
    for (const { dialog, answer } of this.questions.splice(0)) {
      this.noteUnseen(dialog, false);
      answer(false, '');
    }
  }

  takeUnseenAnswers(): ViewAnswer[] {
    return this.unseenAnswers.splice(0);
  }

  /** From now on, until the returned function is called, the page's question whether it may be left goes here. */
  expectLeaving(leaving: Leaving): () => void {
    this.leaving = leaving;
    return () => {
      if (this.leaving === leaving) this.leaving = undefined;
    };
  }

  /** Asks whether the page may save this file and further ones. */
  askForFiles(fileName: string): Promise<boolean> {
    return this.ask('download', fileName);
  }

  /** Asks whether to load the page again, which sends its form a second time. */
  async askToSendAgain(): Promise<boolean> {
    const isAsked = this.questions.some(({ dialog }) => dialog.type === 'resend');
    return !isAsked && this.ask('resend', '');
  }

  private ask(type: 'download' | 'resend', message: string): Promise<boolean> {
    return new Promise((resolve) => {
      const dialog = this.describe({ type, message, defaultText: '' });
      if (this.tab.getPicture()?.isWatched) this.show({ dialog, answer: resolve });
      else resolve(false);
    });
  }

  private showPageQuestion(opening: Protocol.Page.JavascriptDialogOpeningEvent): void {
    const { type } = opening;
    const leaving = type === 'beforeunload' ? this.leaving : undefined;
    const answer = (accept: boolean, promptText: string) => {
      this.session?.send('Page.handleJavaScriptDialog', { accept, promptText }).catch(() => undefined);
      leaving?.onAnswered(accept);
    };
    leaving?.onAsked?.();
    if (leaving?.isAllowed !== undefined) {
      answer(leaving.isAllowed, '');
      return;
    }
    if (!leaving && !this.tab.getPicture()?.isWatched) {
      this.unseenCount += 1;
      const pause = this.unseenCount > QUICK_ANSWERS ? ANSWER_PAUSE_MS : 0;
      const isAccepted = type === 'beforeunload';
      this.noteUnseen(opening, isAccepted);
      setTimeout(() => answer(isAccepted, ''), pause);
      return;
    }
    const message = opening.message.slice(0, LONGEST_MESSAGE);
    const defaultText = (opening.defaultPrompt ?? '').slice(0, LONGEST_MESSAGE);
    this.pageQuestion = { dialog: this.describe({ type, message, defaultText }), answer };
    this.show(this.pageQuestion);
    this.asked.emit();
  }

  private noteUnseen(
    { type, message }: Pick<BrowserViewDialog, 'type' | 'message'>,
    isAccepted: boolean,
  ): void {
    const answer = { type, message: message.slice(0, LONGEST_TEXT), isAccepted };
    this.unseenAnswers = [...this.unseenAnswers, answer].slice(-KEPT_ANSWERS);
  }

  /** The site is the tab's: a frame that the page has written itself has none of its own. */
  private describe(question: Omit<BrowserViewDialog, 'id' | 'site'>): BrowserViewDialog {
    this.lastId += 1;
    return { id: this.lastId, site: siteOf(this.tab.getUrl()), ...question };
  }

  private show(question: Question): void {
    this.questions.push(question);
    this.report();
  }
}
