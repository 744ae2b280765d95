import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { openAgentBrowser } from '../../../../tests/agent_browser_site';
import type { JsonRecord } from '../../../shared/api/json_record';
import { PRIVATE_FILE_MODE } from '../../common/testing/private_file_mode';
import { BrowserControlServer } from './browser_control_server';

const pages: Record<string, string> = {
  '/stuck': '<script>for (;;);</script>',
  '/slow': '<title>Slow</title><p>words</p><img src="/silent">',
  // A strict page: it takes no markup from scripts and only its own styles.
  '/form': `<title>Form</title>
    <meta http-equiv="content-security-policy"
      content="require-trusted-types-for 'script'; default-src 'self'; script-src 'unsafe-inline'">
    <form action="/sent">
      <label for="who">Your name</label><input id="who" name="who">
      <input type="password" name="secret" placeholder="Password">
    </form>
    <button onclick="this.textContent = 'On ' + (this.value = Number(this.value) + 1)">Switch</button>
    <div id="host"></div><input type="file" hidden onchange="document.title = this.files[0].name">
    <a href="/file">Get the file</a>
    <script>
      const inner = document.createElement('button');
      inner.textContent = 'Inside';
      host.attachShadow({ mode: 'open' }).append(inner);
    </script>`,
  '/search': `<form onsubmit="event.preventDefault()"><input placeholder="Words"><button>Find</button></form>`,
  '/opener': `<button onclick="window.open('/popup', 'help')">Help</button> <a href="/news" target="_blank">News</a>`,
  '/named': `<script>document.title = 'name: ' + (name || '-')</script>`,
  '/untitled': `<a href="https://ann:hunter2@a.test/x" title="https://ann:hunter2@a.test">https://ann:hunter2@a.test/y</a>`,
  '/editor': `<title>Editor</title><div contenteditable data-placeholder="Write">old</div>
    <textarea placeholder="Message"></textarea>
    <script>
      window.sent = 0;
      addEventListener('keydown', (event) => {
        if (event.key !== 'Enter') return;
        event.preventDefault();
        document.title = 'sent ' + ++window.sent;
      });
    </script>`,
};

const { ask, browser, close, folder, runtime, siteUrl } = await openAgentBrowser((request, response) => {
  const url = new URL(request.url ?? '/', 'http://site');
  if (url.pathname === '/silent') return;
  if (url.pathname === '/gone') response.statusCode = 404;
  const isFile = url.pathname === '/file';
  if (isFile) response.setHeader('content-disposition', 'attachment; filename="../a.txt"');
  response.setHeader('content-type', isFile ? 'text/plain' : 'text/html');
  response.setHeader('set-cookie', 'sid=1');
  response.end(pages[url.pathname] ?? `<title>${url.pathname}</title><p>got ${url.search}</p>`);
});
afterAll(close);

/** A line for each element that the answer lists. */
const elementsOf = ({ body }: { body: JsonRecord }) =>
  (Array.isArray(body.elements) ? body.elements : []).map(({ ref, role, text }) => `${ref} ${role} ${text}`);

it('answers only who has the token, and can be found only by the user', async () => {
  expect(statSync(join(folder, 'runtime', 'electron-browser.json')).mode & 0o777).toBe(PRIVATE_FILE_MODE);
  const attempt = async (method: string, path: string, authorization?: string) => {
    const headers = authorization ? { authorization } : undefined;
    const answer = await fetch(`http://127.0.0.1:${runtime.port}${path}`, { method, headers });
    return `${answer.status} ${await answer.text()}`;
  };
  const token = runtime.bearerToken;
  const refusal = '401 {"error":"UNAUTHORIZED","message":"Missing or invalid Bearer token"}';
  expect(
    await Promise.all([
      attempt('GET', '/status'),
      attempt('POST', '/status', `Bearer ${token.slice(1)}`),
      attempt('POST', '/status', `Bearer ${token.slice(1)}0`),
      attempt('POST', '/status', `Bearer ${token} x`),
      attempt('GET', '/status', `Bearer ${token}`),
      attempt('POST', '/Status', `bearer   ${token}`),
    ]),
  ).toEqual([refusal, refusal, refusal, refusal, '404 ', '404 ']);
});

it('lets an agent read and use a page, also a strict one', async () => {
  const opened = await ask('/open', { url: `${siteUrl}/form`, sessionId: 'a' });
  expect(opened).toMatchObject({
    status: 200,
    body: {
      sessionId: 'a',
      proxyLabel: '直连',
      title: 'Form',
      readyState: 'complete',
      cursor: { visible: true, x: 640, y: 360, action: 'open', label: 'AI 正在操作页面' },
      authState: { cookieCount: 1, authCookieNames: ['sid'] },
    },
  });
  expect(elementsOf(opened)).toEqual([
    'e1 label Your name',
    'e2 input Your name',
    'e3 input Password',
    'e4 button Switch',
    'e5 a Get the file',
    'e6 button Inside',
  ]);
  // Once, not once for the pointer and once for the script.
  expect(elementsOf(await ask('/click', { text: 'switch', sessionId: 'a' }))).toContain('e4 button On 1');
  await ask('/type', { label: 'your name', text: 'Ann', sessionId: 'a' });
  const typed = await ask('/type', { ref: 'e3', text: 'geheim', sessionId: 'a' });
  expect(typed.body.cursor).toMatchObject({ action: 'type', label: '输入 · ••••••' });
  const overlay = { selector: '#__tessarin_cua_cursor__', attributes: ['title'], sessionId: 'a' };
  expect((await ask('/query', overlay)).body.total).toBe(0);
  const sent = await ask('/type', {
    label: 'your name',
    text: ' B',
    clear: false,
    submit: true,
    sessionId: 'a',
  });
  expect(sent.body).toMatchObject({ url: `${siteUrl}/sent?who=Ann+B&secret=geheim`, redirected: true });
});

it('tells agents no password that stands in an address', async () => {
  const session = { sessionId: 'd' };
  const url = siteUrl.replace('http://', 'http://ann:hunter2@');
  const opened = await ask('/open', { url: `${url}/untitled`, newTab: true, ...session });
  const links = await ask('/query', { selector: 'a', attributes: ['href', 'title'], ...session });
  const told = JSON.stringify([opened.body, links.body, (await ask('/tabs', session)).body]);
  expect([told.match(/ann:\*\*\*@a\.test/g)?.length, told.includes('hunter2')]).toEqual([6, false]);
});

it('writes into rich editors, and sends a message once', async () => {
  await ask('/open', { url: `${siteUrl}/editor`, sessionId: 'b' });
  await ask('/type', { placeholder: 'write', text: 'new text', sessionId: 'b' });
  const sent = await ask('/type', { placeholder: 'message', text: 'hello', submit: true, sessionId: 'b' });
  expect(sent.body).toMatchObject({ title: 'sent 1', textPreview: 'new text' });
  await ask('/press', { key: 'Enter', sessionId: 'b' });
  expect((await ask('/status', { sessionId: 'b' })).body.title).toBe('sent 2');
});

it('moves files and takes pictures', async () => {
  const session = { sessionId: 'c' };
  await ask('/open', { url: `${siteUrl}/form`, newTab: true, ...session });
  writeFileSync(join(folder, 'up.txt'), 'x');
  expect((await ask('/upload', { files: [join(folder, 'up.txt')], ...session })).body.title).toBe('up.txt');

  const targetDir = join(folder, 'new');
  const clicked = await ask('/download', {
    triggerText: 'Get the file',
    targetDir,
    filename: '../b.txt',
    ...session,
  });
  expect(clicked.body).toMatchObject({
    finalPath: join(targetDir, 'b.txt'),
    filename: 'b.txt',
    mime: 'text/plain',
    fileSize: 31,
  });
  const targetPath = join(targetDir, 'page.html');
  const fetched = await ask('/download', { url: `${siteUrl}/some`, targetPath, ...session });
  expect(fetched.body).toMatchObject({ finalPath: targetPath, mime: 'text/html' });
  expect(readFileSync(targetPath, 'utf8')).toContain('<title>/some</title>');

  const path = join(targetDir, 'deep', 'picture.png');
  const { width, height } = (await ask('/screenshot', { path, ...session })).body;
  const png = readFileSync(path);
  expect([png.readUInt32BE(16), png.readUInt32BE(20)]).toEqual([width, height]);
});

it('opens no other page in a tab that somebody reads beside a conversation or writes in', async () => {
  const { tabs } = (await ask('/tabs')).body;
  for (const { tabId } of tabs as { tabId: string }[]) await ask('/tabs', { action: 'close', tabId });
  const tabOf = async (path: string, sessionId: string) =>
    (await ask('/open', { url: siteUrl + path, sessionId })).body.tabId;
  const read = await browser.openTab({ url: `${siteUrl}/form` });
  browser.agentTabs.leaveToUser(read?.tabId ?? '');
  const first = await tabOf('/editor', 'f');
  expect(first).not.toBe(read?.tabId);
  expect(await tabOf('/editor', 'g')).toBe(first);
  await ask('/press', { key: 'x', sessionId: 'f' });
  expect(await tabOf('/form', 'h')).not.toBe(first);
  // A sent message is safe, and nobody needs another tab for it.
  const message = { placeholder: 'message', text: 'hello', sessionId: 'f' };
  await ask('/type', { ...message, submit: true });
  expect(await tabOf('/editor', 'i')).toBe(first);
  await ask('/type', message);
  const second = await tabOf('/search', 'j');
  expect(second).not.toBe(first);
  for (const [path, press] of [
    ['/click', { text: 'find' }],
    ['/press', { key: 'Enter' }],
  ] as const) {
    await ask('/type', { placeholder: 'words', text: 'hello', sessionId: 'j' });
    await ask(path, { ...press, sessionId: 'j' });
    expect(await tabOf('/search', `after ${path}`)).toBe(second);
  }
});

it('opens no other page in a window that a page has opened, until that page is closed', async () => {
  const listTabs = async () =>
    ((await ask('/tabs')).body.tabs as { tabId: string }[]).map(({ tabId }) => tabId);
  for (const tabId of await listTabs()) await ask('/tabs', { action: 'close', tabId });
  await ask('/open', { url: `${siteUrl}/opener`, sessionId: 'f' });
  await ask('/click', { text: 'Help', sessionId: 'f' });
  await ask('/click', { text: 'News', sessionId: 'f' });
  const [opener, help, news] = await listTabs();
  // Only the window is left of that site, and what a link has opened and let go.
  await ask('/open', { url: siteUrl.replace('127.0.0.1', 'localhost'), tabId: opener });
  expect((await ask('/open', { url: siteUrl, sessionId: 'g' })).body.tabId).toBe(news);
  await ask('/tabs', { action: 'close', tabId: opener });
  const { body } = await ask('/open', { url: `${siteUrl}/named`, sessionId: 'h' });
  // By its name another page could still load something over it.
  expect([body.tabId, body.title]).toEqual([help, 'name: -']);
});

it('goes on with what has come of a page in time', async () => {
  const opened = await ask('/open', { url: `${siteUrl}/slow`, timeoutMs: 1000, sessionId: 'e' });
  expect(opened.body).toMatchObject({ title: 'Slow', readyState: 'interactive', textPreview: 'words' });
});

it('starts again after a start that nobody could hear of', async () => {
  const dataDir = join(folder, 'other');
  writeFileSync(dataDir, '');
  const options = { getBrowser: () => undefined, presentBrowser() {}, protectPort() {} };
  const control = new BrowserControlServer({ ...options, dataDir });
  await expect(control.start()).rejects.toThrow(/EEXIST|ENOTDIR/);
  rmSync(dataDir);
  await control.start();
  expect(existsSync(join(dataDir, 'runtime', 'electron-browser.json'))).toBe(true);
  control.stop();
});

it('says why something can’t be done', async () => {
  const noFolder = process.platform === 'win32' ? 'Q:\\no' : '/proc/no/folder';
  await ask('/open', { url: `${siteUrl}/empty`, sessionId: 'd' });
  const refusals = [
    ['/open', { url: 'file:///etc/passwd' }, '[INVALID_URL] file:///etc/passwd'],
    ['/open', { url: 'http://127.0.0.1:9/' }, '[BROWSER_LOAD_FAILED] ERR_UNSAFE_PORT (code=-312)'],
    ['/open', { url: siteUrl, proxy: 'none' }, '[PROXY_NOT_FOUND] 未找到代理预设且非合法代理 URL: none'],
    ['/click', { role: 'button' }, '[INVALID_ARGUMENT] ref, text, selector or numeric x/y is required'],
    ['/click', { ref: 'e1' }, '[ELEMENT_NOT_FOUND] 未找到匹配的可见元素。当前页面可点击候选：无'],
    ['/query', { selector: '[' }, '[INVALID_ARGUMENT] invalid CSS selector: '],
    ['/open', { url: `${siteUrl}/silent`, timeoutMs: 300 }, '[BROWSER_LOAD_FAILED] ERR_TIMED_OUT (-7)'],
    ['/upload', { files: [' '] }, '[INVALID_ARGUMENT] files must not be empty'],
    ['/upload', { files: [process.execPath, '/no'] }, '[INVALID_ARGUMENT] not a readable file: /no'],
    [
      '/upload',
      { files: [process.execPath], interceptFileChooser: true, timeoutMs: 1 },
      '[TIMEOUT] timed out after 500ms',
    ],
    ['/download', { url: `${siteUrl}/some` }, '[INVALID_ARGUMENT] targetPath or targetDir is required'],
    ['/download', { url: 'file:///etc/passwd', targetDir: folder }, '[INVALID_URL] file:///etc/passwd'],
    [
      '/download',
      { url: `${siteUrl}/gone`, targetDir: folder },
      '[BROWSER_ERROR] The server answers with status 404',
    ],
    [
      '/download',
      { url: 'http://127.0.0.1:9/', targetDir: folder },
      '[BROWSER_ERROR] ERR_UNSAFE_PORT (-312)',
    ],
    [
      '/download',
      { url: `${siteUrl}/some`, targetDir: noFolder },
      '[BROWSER_ERROR] failed to set download save path: ENOENT',
    ],
    ['/screenshot', { path: join(noFolder, 'a.png') }, 'ENOENT'],
    ['/status', { tabId: 'gone' }, '[BROWSER_TAB_NOT_FOUND] gone'],
    ['/status', { sessionId: 'none' }, '[BROWSER_SESSION_NOT_FOUND] none'],
  ] as const;
  for (const [path, body, message] of refusals) {
    const { status, body: answer } = await ask(path, { sessionId: 'd', ...body });
    expect([status, String(answer.error).slice(0, message.length)]).toEqual([400, message]);
  }
  // Nothing of all this went into the user's own folder.
  expect(existsSync(join(folder, 'downloads'))).toBe(false);
});

it('answers when the time is up, whatever the page does, and goes on in its tab', async () => {
  await ask('/open', { url: `${siteUrl}/form`, newTab: true, sessionId: 'i' });
  const start = performance.now();
  const { body } = await ask('/open', { url: `${siteUrl}/stuck`, timeoutMs: 4000, sessionId: 'i' });
  expect([body.error, performance.now() - start < 8000]).toEqual([
    '[TIMEOUT] The page does not respond.',
    true,
  ]);
  const next = await ask('/open', { url: `${siteUrl}/form`, sessionId: 'i' });
  expect(next.body.title).toBe('Form');
});
