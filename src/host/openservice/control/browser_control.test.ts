import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { findBrowser } from '../../../../scripts/find_browser.mjs';
import { createDesktopPlatform } from '../../../platform/driver/desktop_platform';
import type { Platform } from '../../../platform/platform';
import { FakeWindow } from '../../../platform/testing/fake_window';
import type { JsonRecord } from '../../../shared/api/json_record';
import { HostState } from '../../bizservice/window/host_state';
import { BrowserServices } from '../../main/browser_services';
import { createTestBinding } from '../testing/test_binding';

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

const folder = mkdtempSync(join(tmpdir(), 'browser-control-'));
let platform: Platform;
let services: BrowserServices;
let site: Server;
let siteUrl: string;
let runtime: { port: number; bearerToken: string };

const pages: Record<string, string> = {
  '/form': `<title>Form</title><meta http-equiv="content-security-policy" content="require-trusted-types-for 'script'; default-src 'self'; script-src 'unsafe-inline'">
    <form action="/sent"><label for="who">Your name</label><input id="who" name="who">
    <input type="password" name="secret" placeholder="Password">
    <button type="button" onclick="this.textContent = 'on' + (this.dataset.count = Number(this.dataset.count ?? 0) + 1)">Switch</button>
    <button>Send</button></form><div id="host"></div>
    <input type="file" style="display: none" onchange="document.title = this.files[0].name">
    <a href="/file">Get the file</a>
    <script>const inner = document.createElement('button'); inner.textContent = 'In the shadow'; host.attachShadow({ mode: 'open' }).append(inner)</script>`,
};

beforeAll(async () => {
  site = createServer((request, response) => {
    const url = new URL(request.url ?? '/', 'http://site');
    if (url.pathname === '/file')
      response.setHeader('content-disposition', 'attachment; filename="../a.txt"');
    else response.setHeader('content-type', 'text/html');
    response.setHeader('set-cookie', 'session=1');
    response.end(pages[url.pathname] ?? `<title>${url.pathname}</title><p>got ${url.search}</p>`);
  }).listen(0, '127.0.0.1');
  platform = createDesktopPlatform({
    browserPath: findBrowser() ?? 'chromium',
    version: '1.0.0',
    isPackaged: false,
    applicationPath: folder,
    resourcesPath: folder,
    isWindowless: true,
  });
  platform.app.setPath('userData', join(folder, 'profile'));
  await new Promise<void>((resolve) => platform.app.ready.subscribe(resolve));
  siteUrl = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;

  const state = new HostState();
  services = new BrowserServices({ platform, state, dataDir: folder, presentBrowser: () => {} });
  const window = new FakeWindow({ width: 1280, height: 840 });
  state.primaryWindow = window;
  state.windowBindings.set(
    window.page.id,
    createTestBinding({ window, inAppBrowser: services.createBrowser(window) }),
  );
  await services.control.start();
  runtime = JSON.parse(readFileSync(join(folder, 'runtime', 'electron-browser.json'), 'utf8'));
});

afterAll(async () => {
  services.control.stop();
  site.close();
  const exited = new Promise<void>((resolve) => {
    vi.spyOn(process, 'exit').mockImplementation(() => resolve() as never);
  });
  platform.app.exit(0);
  await exited;
  rmSync(folder, { recursive: true });
});

async function ask(path: string, body: object = {}, headers: Record<string, string> = {}) {
  const answer = await fetch(`http://127.0.0.1:${runtime.port}${path}`, {
    method: 'POST',
    body: JSON.stringify(body),
    headers: { authorization: `Bearer ${runtime.bearerToken}`, ...headers },
  });
  const text = await answer.text();
  return { status: answer.status, body: (text ? JSON.parse(text) : null) as JsonRecord | null };
}

it('works', async () => {
  const t = (label: string) => console.log(label, performance.now() | 0);
  t('open');
  const opened = await ask('/open', { url: `${siteUrl}/form` });
  console.log(JSON.stringify(opened, null, 1));
  t('click');
  console.log(JSON.stringify((await ask('/click', { text: 'Switch' })).body, null, 0).slice(0, 1500));
  t('type');
  console.log(JSON.stringify((await ask('/type', { label: 'your name', text: 'Ann' })).body?.elements));
  console.log(JSON.stringify((await ask('/type', { placeholder: 'password', text: 'geheim' })).body));
  t('upload');
  writeFileSync(join(folder, 'up.txt'), 'x');
  console.log(JSON.stringify((await ask('/upload', { files: [join(folder, 'up.txt')] })).body?.title));
  t('download');
  console.log(
    JSON.stringify(await ask('/download', { triggerText: 'Get the file', targetDir: join(folder, 'dl') })),
  );
  console.log(
    JSON.stringify(
      await ask('/download', { url: `${siteUrl}/other`, targetPath: join(folder, 'dl/o.html') }),
    ),
  );
  t('shot');
  console.log(JSON.stringify((await ask('/screenshot', { path: '/tmp/inapp-work/agent.png' })).body));
  t('press');
  console.log(JSON.stringify(await ask('/query', { selector: 'button' })));
  console.log(JSON.stringify(await ask('/click', { text: 'Nothing' })));
  console.log(JSON.stringify((await ask('/type', { label: 'your name', text: 'Bob', submit: true })).body));
  t('tabs');
  console.log(JSON.stringify(await ask('/tabs')));
  console.log(JSON.stringify(await ask('/close')), JSON.stringify(await ask('/status')));
  t('end');
});
