import { randomBytes } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Protocol } from 'puppeteer-core';
import { messageOf } from '../../../shared/api/failure';
import { Emitter } from '../../signal';
import { within } from '../../time_limit';
import { buildPickerOfferScript, isOnCalendarSign } from './view_pickers';
import { buildViewWatchScript, type ViewReport, type ViewWatchTools } from './view_watch';

const WORLD_NAME = 'desktop';
/** A page that keeps its thread busy for this long is not going to answer. */
const ANSWER_LIMIT_MS = 30_000;
/** How long a page that has just told something has to wait before it is heard again. */
const REPORT_PAUSE_MS = 50;
/** Frames that are gone by then were never of use to anybody. */
const FRAME_PAUSE_MS = 100;

export function withinAnswerLimit<Answer>(answer: Promise<Answer>): Promise<Answer> {
  return within(answer, ANSWER_LIMIT_MS, 'The page does not respond.');
}

const isContextLost = (error: unknown) =>
  /\bcontext\b/i.test(messageOf(error)) && !(error instanceof PageError);

/** One document's tools. Unlike the number of its context, this name never comes to mean another document. */
interface World {
  session: CDPSession;
  toolsId: string;
}

/**
 * The host's own scripts in the pages of a view. They see the same documents as the pages' scripts, but neither
 * sees what the other has defined.
 *
 * The browser's own reports about scripts stay off: they bring every line that a page logs, and so whatever a page
 * wants to fill the host's memory with. The host fetches what its scripts have to tell whenever it is ready for more.
 */
export class ViewWorld {
  readonly reported = new Emitter<[ViewReport]>();
  private readonly toolsName = `view_${randomBytes(16).toString('hex')}`;
  private readonly pickerOfferName = `picker_${randomBytes(16).toString('hex')}`;
  private readonly changed = new Emitter<[]>();
  private main: World | undefined;
  /** The document that each frame shows now. */
  private readonly documents = new Map<string, object>();
  /** The document that reported the last picker. */
  private pickerWorld: World | undefined;
  /** Why there is no page. */
  absence: string | undefined;

  /** Follows the frames that one of the page's processes shows. */
  async connect(session: CDPSession, mainFrameId: string): Promise<void> {
    const follow = (frameId: string) => {
      const document = {};
      this.documents.set(frameId, document);
      const isCurrent = () => this.documents.get(frameId) === document;
      this.hear(session, frameId, frameId === mainFrameId, isCurrent).catch(async (error) => {
        if (!isContextLost(error)) return;
        // A link whose script answers a text replaces the document without going anywhere.
        await wait(REPORT_PAUSE_MS, undefined, { ref: false });
        if (isCurrent()) follow(frameId);
      });
    };
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === mainFrameId) {
        this.main = undefined;
        this.absence = undefined;
      }
      follow(frame.id);
    });
    session.on('Page.frameDetached', ({ frameId, reason }) => {
      if (reason === 'remove') this.documents.delete(frameId);
    });
    const scripts = [
      { source: buildViewWatchScript(this.toolsName, this.pickerOfferName), worldName: WORLD_NAME },
      { source: buildPickerOfferScript(this.pickerOfferName) },
    ].map((script) =>
      session.send('Page.addScriptToEvaluateOnNewDocument', { ...script, runImmediately: true }),
    );
    await Promise.all(scripts);
    // The empty one with which the view begins.
    if (this.documents.size === 0) follow(mainFrameId);
  }

  /** There is no page any more, or not until it is loaded again. */
  leave(reason: string): void {
    this.absence = reason;
    this.main = undefined;
    this.documents.clear();
    this.changed.emit();
  }

  /** Completes with the work, or fails as soon as there is no page for it. */
  async unlessLeft<Answer>(work: Promise<Answer>): Promise<Answer> {
    let stop = () => {};
    const left = new Promise<never>((_, reject) => {
      const check = () => {
        if (this.absence) reject(new Error(this.absence));
      };
      stop = this.changed.subscribe(check);
      check();
    });
    // The browser never answers for a page that has crashed.
    work.catch(() => undefined);
    return Promise.race([work, left]).finally(stop);
  }

  /** Runs an expression in the main document and answers what `read` makes of the result. */
  async run(expression: string): Promise<unknown> {
    const { result } = await this.evaluate(expression, true);
    return result.value;
  }

  /** The same, for a value that stays in the page; the answer names it until it is released. */
  async find(expression: string): Promise<{ session: CDPSession; objectId: string } | undefined> {
    const { result, session } = await this.evaluate(expression, false);
    return result.objectId ? { session, objectId: result.objectId } : undefined;
  }

  pick(id: number, value: string): void {
    if (this.pickerWorld)
      this.call(this.pickerWorld, `this.pick(${id}, ${JSON.stringify(value)})`).catch(() => undefined);
  }

  /** Takes in what one document has to tell, for as long as its frame shows it. */
  private async hear(
    session: CDPSession,
    frameId: string,
    isMain: boolean,
    isCurrent: () => boolean,
  ): Promise<void> {
    if (!isMain) await wait(FRAME_PAUSE_MS, undefined, { ref: false });
    if (!isCurrent()) return;
    const request = { frameId, worldName: WORLD_NAME };
    const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', request);
    // Should the page have changed its process meanwhile, nobody there knows the name.
    const { result } = await session.send('Runtime.evaluate', { expression: this.toolsName, contextId });
    if (!result.objectId || !isCurrent()) return;
    const world = { session, toolsId: result.objectId };
    if (isMain) {
      this.main = world;
      this.changed.emit();
    }
    while (isCurrent()) {
      const answer = await this.call(world, 'this.takeReports()');
      for (const report of answer.value as Awaited<ReturnType<ViewWatchTools['takeReports']>>) {
        if (report.kind === 'picker' || report.kind === 'suggestions') this.pickerWorld = world;
        if (report.kind === 'datePress') this.followDatePress(world, report).catch(() => undefined);
        else this.reported.emit(report);
      }
      await wait(REPORT_PAUSE_MS, undefined, { ref: false });
    }
  }

  private async followDatePress(
    world: World,
    { id, ...place }: Extract<ViewReport, { kind: 'datePress' }>,
  ): Promise<void> {
    const { objectId } = await this.call(world, `this.findPressed(${id})`, false);
    if (!objectId) return;
    const isOnSign = await isOnCalendarSign(world.session, objectId, place);
    world.session.send('Runtime.releaseObject', { objectId }).catch(() => undefined);
    if (isOnSign) await this.call(world, `this.openPressed(${id})`);
  }

  private evaluate(expression: string, returnByValue: boolean) {
    return withinAnswerLimit(this.unlessLeft(this.evaluateInMain(expression, returnByValue)));
  }

  private async evaluateInMain(
    expression: string,
    returnByValue: boolean,
  ): Promise<{ result: Protocol.Runtime.RemoteObject; session: CDPSession }> {
    const world = await this.waitForMain();
    try {
      return { result: await this.call(world, expression, returnByValue), session: world.session };
    } catch (error) {
      // A call whose document was destroyed meanwhile may have run already.
      if (!isContextLost(error) || messageOf(error).includes('destroyed')) throw error;
      // The document went away before it heard of this.
      if (this.main === world) this.main = undefined;
      return this.evaluateInMain(expression, returnByValue);
    }
  }

  /** Answers the value of an expression in which `this` is the tools of the document. */
  private async call(
    { session, toolsId }: World,
    expression: string,
    returnByValue = true,
  ): Promise<Protocol.Runtime.RemoteObject> {
    const { result, exceptionDetails } = await session.send('Runtime.callFunctionOn', {
      objectId: toolsId,
      functionDeclaration: `function () { return (${expression}); }`,
      returnByValue,
      awaitPromise: true,
    });
    if (exceptionDetails) throw new PageError(exceptionDetails);
    return result;
  }

  /** A page on its way to another document has no world for a moment. */
  private waitForMain(): Promise<World> {
    return new Promise((resolve) => {
      const check = () => {
        if (!this.main) return;
        stop();
        resolve(this.main);
      };
      const stop = this.changed.subscribe(check);
      check();
    });
  }
}

/** The failure of one of the host's scripts: its own message, without places in a source that nobody has. */
class PageError extends Error {
  constructor({ exception, text }: Protocol.Runtime.ExceptionDetails) {
    const description = exception?.description;
    super(description ? description.replace(/^\w*Error: /, '').replace(/\n {4}at [\s\S]*$/, '') : text);
  }
}
