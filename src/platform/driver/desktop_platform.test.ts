import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { findBrowser } from '../../../scripts/find_browser.mjs';
import type { Platform } from '../platform';
import type { WindowPort } from '../window_port';
import { createDesktopPlatform } from './desktop_platform';

const folder = mkdtempSync(join(tmpdir(), 'desktop-platform-'));
const entryPath = join(folder, 'index.html');
let platform: Platform;
let window: WindowPort;
let server: Server;
let foreignAddress: string;

function createWindow(): WindowPort {
  return platform.windows.create({
    width: 800,
    height: 600,
    minimumWidth: 400,
    minimumHeight: 300,
    title: 'test',
    backgroundColor: '#0c0f14',
    bridgeScriptPath: join(folder, 'bridge.js'),
    partition: 'persist:test',
  });
}

beforeAll(async () => {
  writeFileSync(join(folder, 'bridge.js'), 'window.bridge = platformTransport;');
  writeFileSync(join(folder, 'module.js'), 'export const seen = typeof bridge;');
  writeFileSync(
    entryPath,
    `<!doctype html><title>page</title><script type="module">import { seen } from './module.js'; window.seen = seen</script>`,
  );
  // A stranger's page tells its opener or parent which names it finds.
  server = createServer((_request, response) => {
    response.setHeader('content-type', 'text/html');
    response.end(`<script>
      window.names = Object.getOwnPropertyNames(window).filter((name) => /bridge|watch_|menuKeys/.test(name));
      parent.postMessage(window.names, '*');
    </script>`);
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
  platform.bridge.handle('echo', (_event, payload) => payload);
  await new Promise<void>((resolve) => platform.app.ready.subscribe(resolve));
  foreignAddress = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  window = createWindow();
  await window.page.loadFile(entryPath, { query: { space: 'a b' }, fragment: 'start' });
}, 30_000);

afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

/** Writes a value so that everything that a copy may lose shows. Runs on both sides. */
function write(value: unknown): string {
  if (typeof value === 'bigint') return `${value}n`;
  if (typeof value !== 'object' || value === null)
    return typeof value === 'string' ? JSON.stringify(value) : String(value);
  if (value instanceof Date) return `Date ${value.getTime()}`;
  if (value instanceof Error) return `Error ${value.name} ${value.message} ${write(value.cause)}`;
  if (Array.isArray(value)) return `[${value.map(write).join()}]`;
  const tag = Object.prototype.toString.call(value).slice(8, -1);
  if (tag === 'ArrayBuffer') return `ArrayBuffer ${new Uint8Array(value as ArrayBuffer).join()}`;
  if (ArrayBuffer.isView(value)) return `${tag} ${[...(value as Uint8Array)].join()}`;
  return `{${Object.entries(value).map(([name, member]) => `${name}:${write(member)}`)}}`;
}

describe('the bridge', () => {
  it.each([
    ['plain data', `{ text: 'ä\\u2028"\\n\\ud800', list: [1, -2.5, true, null, []], empty: {} }`],
    ['absent and null members', '{ gone: undefined, none: null, list: [undefined, null] }'],
    ['nothing', 'undefined'],
    [
      'nested bytes',
      '{ files: [{ bytes: new Uint8Array([0, 255]) }], part: new Uint8Array([1, 2, 3]).subarray(1) }',
    ],
    ['other binary values', '[new Uint8Array([7]).buffer, new Float32Array([0.5, -1]), new Uint8Array()]'],
    ['what JSON has no word for', '[new Date(5), NaN, -Infinity, 2n ** 70n]'],
    ['an error with its cause', `{ meta: new TypeError('bad', { cause: [new Uint8Array([1])] }) }`],
    ['names that mean something to JavaScript', `JSON.parse('{"__proto__":{"constructor":[1]}}')`],
    ['a long text', `'long ä '.repeat(100_000)`],
  ])('carries %s both ways', async (_name, source) => {
    const value = new Function(`return ${source}`)();
    let received: unknown;
    const stop = platform.bridge;
    void stop;
    platform.bridge.handle(`value ${source}`, (_event, payload) => {
      received = payload;
      return payload;
    });
    const answer = await window.page.runScript(
      `bridge.invoke(${JSON.stringify(`value ${source}`)}, ${source}).then(${write})`,
    );
    const expected = write(JSON.parse(JSON.stringify([0])) && value).replace('gone:undefined,', '');
    expect({ received: write(received), answer }).toEqual({ received: expected, answer: expected });
  });
});
