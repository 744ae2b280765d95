import { randomBytes } from 'node:crypto';
import type { CDPSession } from 'puppeteer-core';
import { Emitter } from '../../signal';
import { buildViewWatchScript, PICK_NAME, type ViewReport } from './view_watch';

const WORLD_NAME = 'desktop';
/** A page that keeps its thread busy for this long is not going to answer. */
const ANSWER_LIMIT_MS = 30_000;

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
      if (report.kind === 'picker') this.pickerWorld = worlds.get(executionContextId);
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

  private async evaluate(expression: string, returnByValue: boolean) {
    let timer: NodeJS.Timeout | undefined;
    const limit = new Promise<never>((_, reject) => {
      timer = setTimeout(() => reject(new Error('[TIMEOUT] The page does not respond.')), ANSWER_LIMIT_MS);
    });
    try {
      const { session, uniqueContextId } = await Promise.race([this.waitForMain(), limit]);
      const evaluation = session.send('Runtime.evaluate', {
        expression,
        uniqueContextId,
        returnByValue,
        awaitPromise: true,
        userGesture: true,
      });
      evaluation.catch(() => undefined);
      const { result, exceptionDetails } = await Promise.race([evaluation, limit]);
      if (exceptionDetails) throw new Error(readException(exceptionDetails));
      return { result, session };
    } finally {
      clearTimeout(timer);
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

/** The message alone, without the name of the error's kind and the places in our own script. */
function readException({ exception, text }: { text: string; exception?: { description?: string } }): string {
  const description = exception?.description;
  return description ? description.replace(/^\w*Error: /, '').replace(/\n {4}at [\s\S]*$/, '') : text;
}
