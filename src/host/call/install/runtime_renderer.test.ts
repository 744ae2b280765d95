/*
 * Checks which interface page a window is given, which addresses count as installed pages, and how
 * the bundles move to a browser's folder. Each test gets a fresh temporary root with two equal
 * pages, one below the renderer folder of the data directory and one outside, so that only their
 * place tells them apart.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, beforeEach, expect, test } from 'vitest';
import {
  isRuntimeRendererUrl,
  moveRuntimeRenderers,
  resolveActiveDistIndexPath,
  resolveActiveRendererMetaPath,
  writeActiveRuntimeRenderer,
} from './runtime_renderer';

let root: string;
let dataDir: string;

beforeEach(() => {
  // The temporary folder may itself lie behind a link, as on macOS. The page found comes back as a
  // canonical path, and relative() needs both in the same form.
  root = realpathSync(mkdtempSync(join(tmpdir(), 'renderer-')));
  dataDir = join(root, 'data');
  for (const folder of ['data/runtime/renderer/0.1.2', 'outside']) {
    mkdirSync(join(root, folder), { recursive: true });
    writeFileSync(join(root, folder, 'index.html'), '');
  }
});

const makeLink = () =>
  symlinkSync(join(dataDir, 'runtime/renderer/0.1.2'), join(dataDir, 'runtime/renderer/linked'), 'junction');

afterEach(() => rmSync(root, { recursive: true, force: true }));

const own = 'data/runtime/renderer/0.1.2/index.html';
const shipped = 'application/dist/interface/index.html';

// After the name come the application's version, changes to the record, the expected page and
// whether the record stays. It goes only when the application is newer than the bundle (0.1.3 over
// 0.1.2) or than the build that installed it (0.1.1 over 0.1.0). A record from the newer build
// 0.1.2 is passed over but kept.
test.each([
  ['fits', '0.1.1', {}, own, true],
  ['was overtaken', '0.1.3', { baseAppVersion: '0.1.3' }, shipped, false],
  ['comes from an older build', '0.1.1', { baseAppVersion: '0.1.0' }, shipped, false],
  ['comes from a newer build', '0.1.1', { baseAppVersion: '0.1.2' }, shipped, true],
  ['was made for another host', '0.1.1', { mainProcessHash: 'b' }, shipped, true],
  ['lies outside', '0.1.1', { dir: 'outside' }, shipped, true],
  ['is a link', '0.1.1', { dir: 'data/runtime/renderer/linked' }, shipped, true],
  ['was changed afterwards', '0.1.1', {}, shipped, true],
  ['is gone', '0.1.1', { dir: 'data/runtime/renderer/0.1.0' }, shipped, true],
])('an installed interface that %s', (name, appVersion, changes, expected, isKept) => {
  if (name === 'is a link') makeLink();
  const applicationPath = join(root, 'application');
  mkdirSync(join(applicationPath, 'dist'), { recursive: true });
  writeFileSync(
    join(applicationPath, 'dist/build-meta.json'),
    JSON.stringify({ appVersion, mainProcessHash: 'a' }),
  );
  const meta = { version: '0.1.2', baseAppVersion: '0.1.1', mainProcessHash: 'a', rendererSha256: '' };
  const folder = 'dir' in changes ? changes.dir : 'data/runtime/renderer/0.1.2';
  writeActiveRuntimeRenderer(dataDir, { ...meta, installedAt: '', ...changes, dir: join(root, folder) });
  // Has to come after the record is written, so that the folder no longer matches the digest
  // stored there.
  if (name === 'was changed afterwards') writeFileSync(join(root, own), '<script src="//evil.example">');
  const app = { applicationPath, resourcesPath: root, isPackaged: false, version: '1', runtimeVersion: '1' };
  expect(relative(root, resolveActiveDistIndexPath(app, dataDir)).replaceAll('\\', '/')).toBe(expected);
  expect(existsSync(resolveActiveRendererMetaPath(dataDir))).toBe(isKept);
});

test('only files below the installed interfaces count as their pages', () => {
  makeLink();
  const addressOf = (path: string) => pathToFileURL(join(root, path)).href;
  // The renderer folder is not below itself, and a link is refused even though it leads to an
  // installed bundle. 'nonsense' makes the URL constructor throw, which counts as a no.
  const verdicts = [
    `${addressOf(own)}?spaceId=1#browser`,
    addressOf('data/runtime/renderer'),
    addressOf('data/runtime/renderer/linked'),
    addressOf('outside/index.html'),
    `http://127.0.0.1/${own}`,
    'nonsense',
  ].map((url) => isRuntimeRendererUrl(url, dataDir));
  expect(verdicts).toEqual([true, false, false, false, false, false]);
  expect(isRuntimeRendererUrl(addressOf(own), ' ')).toBe(false);
});

test.skipIf(process.platform === 'win32')('the installed interfaces move to where the browser reads', () => {
  const folder = join(root, 'browser');
  // The second call copies the bundle out of the first folder through the link. The third has to
  // return early: going on would empty the very place to which the link leads.
  for (const browser of [join(root, 'earlier'), folder, folder]) moveRuntimeRenderers(dataDir, browser);
  const moved = realpathSync(join(root, own));
  expect([
    relative(folder, moved).startsWith('interface-'),
    isRuntimeRendererUrl(`${pathToFileURL(moved)}`, dataDir),
  ]).toEqual([true, true]);
  // The browser has gone, and its folder with it.
  rmSync(folder, { recursive: true });
  // Without a folder the call only makes the link's target again, empty. existsSync follows the
  // link and would answer false if it still led nowhere.
  moveRuntimeRenderers(dataDir, undefined);
  expect(existsSync(join(dataDir, 'runtime/renderer'))).toBe(true);
});
