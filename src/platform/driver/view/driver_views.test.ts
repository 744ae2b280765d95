import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { findBrowser } from '../../../../scripts/find_browser.mjs';
import type { Platform } from '../../platform';
import type { ViewPort } from '../../view_port';
import { createDesktopPlatform } from '../desktop_platform';

vi.setConfig({ testTimeout: 30_000, hookTimeout: 30_000 });
const eventually = (read: () => unknown) => expect.poll(read, { timeout: 10_000 });

const folder = mkdtempSync(join(tmpdir(), 'driver-views-'));
let platform: Platform;
let server: Server;
let site: string;

beforeAll(async () => {
  server = createServer((request, response) => {
    if (request.url === '/moved') {
      response.writeHead(302, { location: '/end' }).end();
      return;
    }
    if (request.url === '/file') {
      response.setHeader('content-disposition', 'attachment; filename="a.txt"');
      response.end(`for ${request.headers.cookie}`);
      return;
    }
    response.setHeader('content-type', 'text/html');
    response.end(`<!doctype html><title>page ${request.url}</title>
      <button onclick="document.title = 'clicked'">button</button><input type="file"><a href="/file">file</a>`);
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
  platform.app.setPath('downloads', folder);
  await new Promise<void>((resolve) => platform.app.ready.subscribe(resolve));
  site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});

afterAll(async () => {
  server.close();
  const exited = new Promise<void>((resolve) => {
    vi.spyOn(process, 'exit').mockImplementation(() => resolve() as never);
  });
  platform.app.exit(0);
  await exited;
  rmSync(folder, { recursive: true });
});

const open = (partition = 'persist:test') => platform.views.fromPartition(partition).createView();

/** Notes what a view tells of its way, with paths for addresses of the site. */
function record(view: ViewPort): string[] {
  const lines: string[] = [];
  view.loadingStarted.subscribe(() => lines.push('start'));
  view.loadingStopped.subscribe(() =>
    lines.push(`stop, back ${view.canGoBack}, forward ${view.canGoForward}`),
  );
  view.loaded.subscribe(() => lines.push('loaded'));
  view.loadFailed.subscribe(({ description, code }) => lines.push(`failed ${description} ${code}`));
  view.redirected.subscribe((url) => lines.push(`to ${url.replace(site, '')}`));
  view.navigated.subscribe((url, isSameDocument) =>
    lines.push(`${isSameDocument ? 'still' : 'at'} ${url.replace(site, '')}`),
  );
  view.newWindowRequested.subscribe((url) => lines.push(`window ${url.replace(site, '')}`));
  view.navigationRequested.subscribe((event, url) => {
    lines.push(`wants ${url.replace(site, '')}`);
    if (url.endsWith('/no')) event.preventDefault();
  });
  return lines;
}

it('tells where a page goes and what became of it', async () => {
  const view = open();
  const lines = record(view);
  await view.loadUrl(`${site}/moved`);
  expect(lines.splice(0)).toEqual([
    'start',
    'to /end',
    'at /end',
    'loaded',
    'stop, back false, forward false',
  ]);
  await expect(view.loadUrl('http://127.0.0.1:9/')).rejects.toThrow("ERR_UNSAFE_PORT (-312) loading 'http");
  const failure = ['at http://127.0.0.1:9/', 'failed ERR_UNSAFE_PORT -312'];
  expect(lines.splice(0)).toEqual(['start', ...failure, 'stop, back true, forward false']);
  view.goBack();
  await eventually(() => lines.at(-1)).toBe('stop, back false, forward true');
  expect([view.url, view.title]).toEqual([`${site}/end`, 'page /end']);
  lines.length = 0;

  await view.runScript('location.href = "/no"');
  await view.runScript('history.pushState(1, "", "/pushed")');
  await view.runScript('void open("/new")');
  await eventually(() => lines.filter((line) => !/^(start|stop)/.test(line))).toEqual([
    'wants /no',
    'still /pushed',
    'window /new',
  ]);
  expect(await view.runScript('document.visibilityState')).toBe('visible');
});
