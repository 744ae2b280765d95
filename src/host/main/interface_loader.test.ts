/*
 * Checks which page ends up in a window and which addresses count as the application's own. An
 * empty index.html in a temporary folder serves as the build, and a test server as the development
 * server. The loader runs against both with a fake window whose page address shows the outcome.
 * The address check is then tried by itself on a list of addresses.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { FakeWindow } from '../../platform/testing/fake_window';
import { FileServer } from '../openservice/testing/file_server';
import { InterfaceLoader } from './interface_loader';
import { createTrustedAddressCheck } from './trusted_address';

const folder = mkdtempSync(join(tmpdir(), 'loader-'));
const index = join(folder, 'index.html');
const built = pathToFileURL(index).href;
const server = new FileServer();
/**
 * Known only once beforeAll has run, which is after the table of cases below is built. The rows
 * therefore hold functions that read it during the test.
 */
let serverUrl: string;

beforeAll(async () => {
  writeFileSync(index, '');
  serverUrl = await server.start();
});
afterAll(() => {
  server.stop();
  rmSync(folder, { recursive: true });
});
beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => void vi.restoreAllMocks());

const loaderFor = (environment: NodeJS.ProcessEnv, path = index) =>
  new InterfaceLoader({
    environment,
    // The path can be replaced, so a test can name a build that does not exist.
    resolveActiveIndexPath: () => path,
    followLoad: (_window, load) => load(),
  });

// The server answers 404 for everything, which still shows that it is there.
it.each<[name: string, environment: () => NodeJS.ProcessEnv, address: () => string]>([
  [
    'a development server',
    () => ({ TESSARIN_ENV: ' DEV ', TESSARIN_DEV_SERVER_URL: serverUrl }),
    () => `${serverUrl}/?spaceId=s1`,
  ],
  [
    'the built pages without a server there',
    () => ({ TESSARIN_DEV_SERVER: '1', TESSARIN_DEV_SERVER_URL: 'http://127.0.0.1:1' }),
    () => `${built}?spaceId=s1`,
  ],
  [
    'the built pages for an address that is no page’s',
    () => ({ TESSARIN_ENV: 'dev', TESSARIN_DEV_SERVER_URL: 'ftp://127.0.0.1' }),
    () => `${built}?spaceId=s1`,
  ],
  [
    'the built pages outside development',
    () => ({ TESSARIN_DEV_SERVER_URL: serverUrl }),
    () => `${built}?spaceId=s1`,
  ],
])('a window loads %s, and only an address in use is trusted', async (_name, environment, address) => {
  // A fresh loader starts without origins, so what the set holds afterwards comes from this one
  // load. In the row without a server the origin is added for the attempt and must be gone again.
  const loader = loaderFor(environment());
  const window = new FakeWindow();
  await loader.loadAppEntry(window, 's1');
  expect(window.page.url).toBe(address());
  expect([...loader.activeDevServerOrigins]).toEqual(address().startsWith('http') ? [serverUrl] : []);
});

it('a missing build is explained in the window, in plain text', async () => {
  const window = new FakeWindow();
  // The angle brackets in the path show that the message is escaped before it becomes part of the
  // page.
  await loaderFor({}, '/a<b>/index.html').loadAppEntry(window, undefined);
  const page = decodeURIComponent(window.page.url);
  expect(page).toMatch(/^data:text\/html;charset=utf-8,<!doctype html>/);
  expect(page).toContain(
    'Production bundle not found at /a&lt;b&gt;/index.html. Run &quot;npm run build&quot;',
  );
});

it('after an update every window moves to the new pages and keeps its place', () => {
  const [own, developed] = [new FakeWindow(), new FakeWindow()];
  // The part after # holds a question mark of its own. It has to stay in the fragment and must not
  // be mixed with the real query.
  own.page.url = 'file:///old/index.html?spaceId=s1#work?teamId=t';
  developed.page.url = 'http://localhost:5173/#work';
  loaderFor({}).reloadAllWindowsToActiveBundle([own, developed]);
  expect([own.page.url, developed.page.url]).toEqual([
    `${built}?spaceId=s1#work?teamId=t`,
    'http://localhost:5173/#work',
  ]);
});

/**
 * resolve adds the drive on Windows, so the addresses match absolute paths there, too.
 */
const [app, installed] = ['/app', '/installed'].map((path) => pathToFileURL(resolve(path)).href);

// The row with /sub/../ is accepted because parsing an address removes such steps. A file address
// with a host name is another place, and a different port makes a different origin.
it.each([
  [`${app}/index.html?spaceId=s#browser`, true],
  [`${app}/other.html`, false],
  [`${app}/sub/../index.html`, true],
  ['file://server/app/index.html', false],
  [`${installed}/1/index.html`, true],
  ['http://localhost:5173/any', true],
  ['http://localhost:5174/', false],
  ['data:text/html,hi', false],
  ['nonsense', false],
])('%s belongs to the application: %s', (url, isTrusted) => {
  const check = createTrustedAddressCheck({
    activeDevServerOrigins: new Set(['http://localhost:5173']),
    bundledIndexPath: '/app/index.html',
    // The slash at the end keeps a folder whose name merely begins the same from matching.
    isRuntimeRendererUrl: (address) => address.startsWith(`${installed}/`),
  });
  expect(check(url)).toBe(isTrusted);
});
