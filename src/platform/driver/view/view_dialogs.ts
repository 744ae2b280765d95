import type { CDPSession, Protocol } from 'puppeteer-core';
import type { BrowserViewDialog } from '../../../shared/api/browser_view';
import { Emitter } from '../../signal';
import type { WindowPicture } from './window_picture';

interface Question {
  dialog: BrowserViewDialog;
  answer(isAccepted: boolean, text: string): void;
}

const siteOf = (url: string) => (URL.canParse(url) ? new URL(url).host : '');

/**
 * What is asked for a page: its own questions, during which its scripts stand still, and whether it may save
 * files. Without anybody to answer the answer is no, except that the page may be left.
 */
export class ViewDialogs {
  /** The page's scripts stand still from now on. */
  readonly asked = new Emitter<[]>();
  private session: CDPSession | undefined;
  /** The first one is on the screen. */
  private questions: Question[] = [];
  private pageQuestion: Question | undefined;

  constructor(private readonly getPicture: () => WindowPicture | undefined) {}

  watch(session: CDPSession): void {
    this.session = session;
    session.on('Page.javascriptDialogOpening', (dialog) => this.showPageQuestion(dialog));
    session.on('Page.javascriptDialogClosed', () => {
      this.questions = this.questions.filter((question) => question !== this.pageQuestion);
      this.report();
    });
  }

  report(): void {
    this.getPicture()?.notify({ kind: 'dialog', dialog: this.questions[0]?.dialog ?? null });
  }

  /** Fails while the page waits for an answer: until then it does nothing else. */
  requireNone(): void {
    const question = this.questions.find((each) => each === this.pageQuestion);
    if (question)
      throw new Error(
        `[BROWSER_DIALOG_OPEN] The page asks “${question.dialog.message}” and waits for its user’s answer.`,
      );
  }

  /** Answers the question on the screen. */
  answer(isAccepted: boolean, text: string): void {
    this.questions.shift()?.answer(isAccepted, text);
    this.report();
  }

  refuseAll(): void {
    for (const question of this.questions.splice(0)) question.answer(false, '');
  }

  /** Asks whether the page may save this file and further ones. */
  askForFiles(url: string, fileName: string): Promise<boolean> {
    return new Promise((resolve) => {
      const dialog = { type: 'download', site: siteOf(url), message: fileName, defaultText: '' } as const;
      if (this.getPicture()?.isWatched) this.show({ dialog, answer: resolve });
      else resolve(false);
    });
  }

  /** Asks whether the page may be closed with what was written into it. */
  askToLeave(url: string): Promise<boolean> {
    return new Promise((resolve) => {
      const dialog = { type: 'beforeunload', site: siteOf(url), message: '', defaultText: '' } as const;
      if (this.getPicture()?.isWatched) this.show({ dialog, answer: resolve });
      else resolve(true);
    });
  }

  private showPageQuestion(opening: Protocol.Page.JavascriptDialogOpeningEvent): void {
    const { type, url, message, defaultPrompt } = opening;
    const answer = (accept: boolean, promptText: string) => {
      this.session?.send('Page.handleJavaScriptDialog', { accept, promptText }).catch(() => undefined);
    };
    if (!this.getPicture()?.isWatched) {
      answer(type === 'beforeunload', '');
      return;
    }
    const dialog = { type, site: siteOf(url), message, defaultText: defaultPrompt ?? '' };
    this.pageQuestion = { dialog, answer };
    this.show(this.pageQuestion);
    this.asked.emit();
  }

  private show(question: Question): void {
    this.questions.push(question);
    this.report();
  }
}
