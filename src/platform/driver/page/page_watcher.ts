/*
 * Turns the reports of a script inside the page into typed events for the host, and tells that
 * script which keys belong to the menu. Reports arrive as JSON through a CDP binding, go through
 * `receive` and leave by the emitter for their kind, except the closing report, which only sets a
 * flag. The other way, `setKeys` evaluates an assignment in the contexts recorded for each
 * session. The listeners added by `connect` keep that record, and hand a context that appears
 * later the current keys.
 */
import { randomBytes } from 'node:crypto';
import type { CDPSession } from 'puppeteer-core';
import { CLOSING_EVENT } from '../../../shared/api/window_records';
import { FRAME_USE_EVENT, UNASKED_FOCUS_EVENT } from '../../../shared/scripted_frame';
import { Emitter } from '../../signal';
import { buildWatchScript, type WatchReport, type WindowView } from './page_watch';

/**
 * The script runs in an isolated world of this name, so its globals stay out of sight of the
 * page's own scripts. The same name picks its contexts out of those that the browser announces.
 */
const WORLD_NAME = 'desktop';
const KEYS_NAME = 'menuKeys';

/** The host's end of the script that watches a page. */
export class PageWatcher {
  readonly viewChanged = new Emitter<[WindowView]>();
  readonly keysPressed = new Emitter<[keys: string]>();
  /** By the wheel, which the user turns with Ctrl held down. */
  readonly zoomWanted = new Emitter<[role: 'zoomIn' | 'zoomOut']>();
  readonly newWindowRequested = new Emitter<[url: string]>();
  readonly navigationRefused = new Emitter<[url: string]>();
  /** As the page has said when it was last about to end. */
  isPageUnsaved = false;
  private readonly bindingName = `watch_${randomBytes(16).toString('hex')}`;
  private readonly answerName = `window_${randomBytes(16).toString('hex')}`;
  private readonly contexts = new Map<CDPSession, Set<number>>();
  private keys: string[] = [];

  async connect(session: CDPSession): Promise<void> {
    // The listeners are added before any command is sent, so no context or report that comes while
    // the commands run is missed. They share this set with the map.
    const contexts = new Set<number>();
    this.contexts.set(session, contexts);
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.name !== WORLD_NAME) return;
      contexts.add(context.id);
      // A new context knows nothing of keys set earlier.
      this.tellKeys(session, context.id);
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      contexts.delete(executionContextId);
    });
    session.on('Runtime.executionContextsCleared', () => contexts.clear());
    session.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === this.bindingName) this.receive(JSON.parse(payload) as WatchReport);
    });
    const { bindingName, answerName } = this;
    await Promise.all([
      session.send('Runtime.addBinding', { name: bindingName, executionContextName: WORLD_NAME }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: buildWatchScript({
          bindingName,
          answerName,
          keysName: KEYS_NAME,
          focusEventName: UNASKED_FOCUS_EVENT,
          useEventName: FRAME_USE_EVENT,
          closingEventName: CLOSING_EVENT,
          // There the wheel with Ctrl is a gesture of two fingers.
          zoomsByWheel: process.platform !== 'darwin',
          menuLeadsOut: process.platform === 'darwin',
        }),
        worldName: WORLD_NAME,
      }),
    ]);
  }

  /** One of the page's processes has ended. */
  disconnect(sessionId: string): void {
    for (const session of this.contexts.keys()) if (session.id() === sessionId) this.contexts.delete(session);
  }

  /** All of them have. */
  disconnectAll(): void {
    this.contexts.clear();
  }

  /** Sets which keys belong to the menu, in every document that the page shows or will show. */
  setKeys(keys: string[]): void {
    // Order counts here: ['b', 'a'] after ['a', 'b'] is sent again, though the page makes a set of
    // either.
    if (keys.join() === this.keys.join()) return;
    this.keys = keys;
    for (const [session, contexts] of this.contexts)
      for (const contextId of contexts) this.tellKeys(session, contextId);
  }

  private tellKeys(session: CDPSession, contextId: number): void {
    const expression = `${KEYS_NAME} = new Set(${JSON.stringify(this.keys)})`;
    // The context may be gone before the command arrives. That failure can be dropped, since its
    // successor gets the keys when it is created.
    session.send('Runtime.evaluate', { expression, contextId, silent: true }).catch(() => undefined);
  }

  private receive(report: WatchReport): void {
    switch (report.kind) {
      case 'view':
        this.viewChanged.emit(report.view);
        break;
      case 'keys':
        this.keysPressed.emit(report.keys);
        break;
      case 'zoom':
        this.zoomWanted.emit(report.role);
        break;
      case 'newWindow':
        this.newWindowRequested.emit(report.url);
        break;
      case 'refusedNavigation':
        this.navigationRefused.emit(report.url);
        break;
      case 'closing':
        this.isPageUnsaved = report.isUnsaved;
    }
  }
}
