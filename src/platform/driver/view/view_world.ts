import { randomBytes } from 'node:crypto';
import type { CDPSession, Protocol } from 'puppeteer-core';
import { Emitter } from '../../signal';
import { within } from '../../time_limit';
import { buildViewWatchScript, PICK_NAME, type ViewReport } from './view_watch';

const WORLD_NAME = 'desktop';
/** A page that keeps its thread busy for this long is not going to answer. */
const ANSWER_LIMIT_MS = 30_000;

export function withinAnswerLimit<Answer>(answer: Promise<Answer>): Promise<Answer> {
  return within(answer, ANSWER_LIMIT_MS, 'The page does not respond.');
}

interface World {
  session: CDPSession;
  uniqueContextId: string;
}

/**
 * The host's own scripts in the pages of a view. They see the same documents as the pages' scripts, but neither
 * sees what the other has defined.
 */
export class ViewWorld {
  readonly reported = new Emitter<[ViewReport]>();
  private readonly bindingName = `view_${randomBytes(16).toString('hex')}`;
  private readonly changed = new Emitter<[]>();
  private main: World | undefined;
  /** Where the last picker was reported from. */
  private pickerWorld: World | undefined;
  private isGone = false;

  /** Follows the frames that one of the page's processes shows. */
  async connect(session: CDPSession, mainFrameId: string): Promise<void> {
    const worlds = new Map<number, World>();
    const forget = (world: World | undefined) => {
      if (world && world === this.main) this.main = undefined;
    };
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.name !== WORLD_NAME) return;
      const world = { session, uniqueContextId: context.uniqueId };
      worlds.set(context.id, world);
      if ((context.auxData as { frameId: string }).frameId !== mainFrameId) return;
      this.main = world;
      this.changed.emit();
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      forget(worlds.get(executionContextId));
      worlds.delete(executionContextId);
    });
    session.on('Runtime.executionContextsCleared', () => {
      for (const world of worlds.values()) forget(world);
      worlds.clear();
    });
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name !== this.bindingName) return;
      const report = JSON.parse(payload) as ViewReport;
      if (report.kind === 'picker' || report.kind === 'suggestions')
        this.pickerWorld = worlds.get(executionContextId);
      this.reported.emit(report);
    });
    const { bindingName } = this;
    await Promise.all([
      session.send('Runtime.addBinding', { name: bindingName, executionContextName: WORLD_NAME }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: buildViewWatchScript(bindingName),
        worldName: WORLD_NAME,
        runImmediately: true,
      }),
    ]);
  }

  end(): void {
    this.isGone = true;
    this.main = undefined;
    this.changed.emit();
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
    const { session, uniqueContextId } = this.pickerWorld ?? {};
    const expression = `${PICK_NAME}(${id}, ${JSON.stringify(value)})`;
    session?.send('Runtime.evaluate', { expression, uniqueContextId }).catch(() => undefined);
  }

  private evaluate(expression: string, returnByValue: boolean) {
    return withinAnswerLimit(this.evaluateInMain({ expression, returnByValue }));
  }

  private async evaluateInMain(
    request: Pick<Protocol.Runtime.EvaluateRequest, 'expression' | 'returnByValue'>,
  ): Promise<{ result: Protocol.Runtime.RemoteObject; session: CDPSession }> {
    const world = await this.waitForMain();
    const { session, uniqueContextId } = world;
    try {
      const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
        ...request,
        uniqueContextId,
        awaitPromise: true,
      });
      if (exceptionDetails) throw new PageError(exceptionDetails);
      return { result, session };
    } catch (error) {
      const hasNotRun = error instanceof Error && error.message.includes('uniqueContextId not found');
      if (!hasNotRun) throw error;
      // The document went away before it heard of this.
      if (this.main === world) this.main = undefined;
      return this.evaluateInMain(request);
    }
  }

  /** A page on its way to another document has no world for a moment. */
  private waitForMain(): Promise<World> {
    return new Promise((resolve, reject) => {
      const check = () => {
        if (!this.isGone && !this.main) return;
        stop();
        if (this.main) resolve(this.main);
        else reject(new Error('The page is closed.'));
      };
      const stop = this.changed.subscribe(check);
      check();
    });
  }
}

/** What a script of the host's has failed with: its own message, without places in a source that nobody has. */
class PageError extends Error {
  constructor({ exception, text }: Protocol.Runtime.ExceptionDetails) {
    const description = exception?.description;
    super(description ? description.replace(/^\w*Error: /, '').replace(/\n {4}at [\s\S]*$/, '') : text);
  }
}
