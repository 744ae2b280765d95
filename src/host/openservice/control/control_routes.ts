/*
 * Turns a path and a JSON body into one call on the agent browser. runControlRoute looks the path
 * up in a table of routes, wraps the body in readers and hands both to the route with the session
 * and the tab. A route merely picks members and passes them on. No request is refused here for a
 * member of the wrong type: it becomes undefined, an empty string or a default, and the browser's
 * own method has to judge that.
 */
import type { JsonRecord } from '../../../shared/api/json_record';
import { textOrUndefined } from '../../../shared/api/json_value';
import type { AgentBrowser, BrowserTabsAction } from '../../bizservice/browser/agent_browser';

/** Reads the members of a request's body; what has another type than expected counts as absent. */
function readBody(body: JsonRecord) {
  const text = (name: string) => textOrUndefined(body[name]);
  // The || turns a blank text into undefined too, so a sessionId of spaces falls back to 'default'
  // in runControlRoute.
  const filled = (name: string) => text(name)?.trim() || undefined;
  // Nothing is converted: a timeoutMs of "5000" counts as absent, and the route's default applies.
  const number = (name: string) => {
    const value = body[name];
    return typeof value === 'number' ? value : undefined;
  };
  // For members that the browser's methods take as a string in any case: 5 becomes '5', while null
  // and a missing member become ''.
  const anyText = (name: string) => String(body[name] ?? '');
  // A single string is not wrapped: files: 'a.txt' gives undefined, which '/upload' turns into an
  // empty list.
  const list = (name: string) => {
    const value: unknown = body[name];
    return Array.isArray(value) ? value.map(String) : undefined;
  };
  return { body, text, filled, number, anyText, list };
}

type Body = ReturnType<typeof readBody>;
type Route = (browser: AgentBrowser, sessionId: string, tabId: string | undefined, body: Body) => unknown;

/**
 * The flags demand a real true, so "true" or 1 leaves them off.
 */
const readNavigation = ({ body, text, filled, number }: Body) => ({
  waitUntil: text('waitUntil'),
  waitForSelector: text('waitForSelector'),
  timeoutMs: number('timeoutMs'),
  presentToUser: body.presentToUser === true,
  newTab: body.newTab === true,
  proxy: filled('proxy'),
});

const readTrigger = ({ text }: Body) => ({
  triggerRef: text('triggerRef'),
  triggerSelector: text('triggerSelector'),
  triggerText: text('triggerText'),
});

/**
 * Flags that are off by default compare with === true, those that are on by default (clear,
 * includeElements) with !== false, so null or 0 leaves these on. Some methods take the tab among
 * their options, others as the last argument.
 */
const routes: Record<string, Route> = {
  '/open': (browser, sessionId, tabId, body) =>
    browser.aiOpen(sessionId, body.anyText('url'), { tabId, ...readNavigation(body) }),
  '/goto': (browser, sessionId, tabId, body) =>
    browser.aiGoto(sessionId, body.anyText('url'), { tabId, ...readNavigation(body) }),
  '/click': (browser, sessionId, tabId, { body, text, number }) =>
    browser.aiClick(sessionId, {
      tabId,
      ref: text('ref'),
      text: text('text'),
      role: text('role'),
      name: text('name'),
      selector: text('selector'),
      waitForSelector: text('waitForSelector'),
      exact: body.exact === true,
      hover: body.hover === true,
      waitMs: number('waitMs'),
      x: number('x'),
      y: number('y'),
    }),
  '/type': (browser, sessionId, tabId, { body, text, anyText }) =>
    browser.aiType(sessionId, {
      tabId,
      ref: text('ref'),
      selector: text('selector'),
      placeholder: text('placeholder'),
      label: text('label'),
      role: text('role'),
      name: text('name'),
      text: anyText('text'),
      clear: body.clear !== false,
      submit: body.submit === true,
    }),
  '/press': (browser, sessionId, tabId, { anyText, number }) =>
    browser.aiPress(sessionId, { key: anyText('key'), modifiers: number('modifiers') }, tabId),
  '/upload': (browser, sessionId, tabId, body) =>
    browser.aiUpload(sessionId, {
      tabId,
      files: body.list('files') ?? [],
      ref: body.text('ref'),
      selector: body.text('selector'),
      ...readTrigger(body),
      interceptFileChooser: body.body.interceptFileChooser === true,
      timeoutMs: body.number('timeoutMs'),
    }),
  '/query': (browser, sessionId, tabId, { anyText, list, number }) =>
    browser.aiQuery(sessionId, {
      tabId,
      selector: anyText('selector'),
      attributes: list('attributes'),
      limit: number('limit'),
    }),
  '/download': (browser, sessionId, tabId, body) =>
    browser.aiDownload(sessionId, {
      tabId,
      ...readTrigger(body),
      url: body.text('url'),
      targetPath: body.text('targetPath'),
      targetDir: body.text('targetDir'),
      filename: body.text('filename'),
      timeoutMs: body.number('timeoutMs'),
    }),
  '/scroll': (browser, sessionId, tabId, { body }) =>
    browser.aiScroll(sessionId, Number(body.deltaX) || 0, Number(body.deltaY) || 0, tabId),
  '/read': (browser, sessionId, tabId, { body, text, number }) =>
    browser.aiRead(sessionId, {
      tabId,
      selector: text('selector'),
      query: text('query'),
      includeElements: body.includeElements !== false,
      maxChars: number('maxChars'),
    }),
  '/screenshot': (browser, sessionId, tabId, { body }) =>
    browser.aiScreenshot(sessionId, String(body.path ?? body.outPath ?? ''), tabId),
  '/status': (browser, sessionId, tabId) => browser.aiStatus(sessionId, tabId),
  '/close': (browser, sessionId, tabId) => browser.aiClose(sessionId, tabId),
  '/tabs': (browser, sessionId, tabId, { body }) => {
    // An absent or misspelt action, such as 'Close', only lists the tabs and closes none.
    const actions: BrowserTabsAction[] = ['activate', 'close'];
    return browser.aiTabs(sessionId, actions.find((action) => action === body.action) ?? 'list', tabId);
  },
};

/** How long callers wait for files who don't say. */
const TIMES_MS: Record<string, number | undefined> = { '/upload': 15_000, '/download': 60_000 };

/** Runs the operation that a path stands for; answers nothing for a path that stands for none. */
export async function runControlRoute(
  path: string,
  browser: AgentBrowser,
  record: JsonRecord,
): Promise<unknown> {
  // Own keys only, so that an inherited name such as 'toString' finds no route.
  const route = Object.hasOwn(routes, path) ? routes[path] : undefined;
  const body = readBody(record);
  // Being async, it hands inTime a promise even for an unknown path, and an error thrown while a
  // route starts becomes a rejection.
  const work = async () =>
    route?.(browser, body.filled('sessionId') ?? 'default', body.filled('tabId'), body);
  // The caller's own time wins: '/download' gets 60000 ms, or 5000 if the body says 5000. Other
  // paths without a time pass undefined.
  return browser.inTime(work(), body.number('timeoutMs') ?? TIMES_MS[path]);
}
