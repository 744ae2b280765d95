/*
 * Checks which daemon file the search prefers and what happens to an installed copy on the way.
 * Each test lays empty files in a fresh temporary folder, `search` runs the real resolver over
 * them, and the answer comes back relative to that folder with forward slashes, so that it
 * compares with the constants below. The environment is handed in, so the machine's own daemon
 * variables have no influence.
 */
import { chmodSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { DAEMON_FILE_NAME, resolveDaemonExecutable } from './daemon_path_resolver';

const name = DAEMON_FILE_NAME;
const packaged = `resources/daemon/${name}`;
const built = `application/dist/daemon/${name}`;
const below = `cwd/dist/daemon/${name}`;
const installed = `data/bin/${name}`;
const meta = 'data/bin/reraviziv.meta.json';

let root: string;

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'discovery-'));
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

function put(path: string, content = '', mode = 0o755) {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), content);
  // Sets the bits exactly; a mode given to the write would be narrowed by the umask and ignored
  // for an existing file.
  chmodSync(join(root, path), mode);
}

/** The found path, from the root of the tree. */
function search({ named, isPackaged = false }: { named?: string; isPackaged?: boolean } = {}): string {
  // Installed copies are measured against this version, not the 9.9.9 below: 0.1.2 counts as
  // newer.
  put('application/dist/build-meta.json', JSON.stringify({ appVersion: '0.1.1' }));
  const app = {
    applicationPath: join(root, 'application'),
    resourcesPath: join(root, 'resources'),
    isPackaged,
    version: '9.9.9',
    runtimeVersion: '1',
  };
  const { command, args } = resolveDaemonExecutable(app, {
    cwd: join(root, 'cwd'),
    environment: { TESSARIN_DAEMON_PATH: named, TESSARIN_DATA_DIR: join(root, 'data') },
  });
  expect(args).toEqual([]);
  return relative(root, command).replaceAll('\\', '/');
}

test('each place gives way to the one before it', () => {
  // From weakest to strongest. The files pile up, so each round must prefer the one just added;
  // `own` is named throughout but exists only in the last round.
  const places = [below, built, packaged, installed, 'cwd/own'];
  expect(search()).toBe(built);
  const found = places.map((place) => {
    put(place);
    if (place === installed) put(meta, JSON.stringify({ version: '0.1.0', baseAppVersion: '0.1.1' }));
    return search({ named: ' own ' });
  });
  expect(found).toEqual(places);
  expect(search({ named: 'missing' })).toBe(installed);
});

test('an installed application runs nothing from a build or the working directory', () => {
  put(built);
  put(below);
  expect(search({ isPackaged: true })).toBe(packaged);
});

/**
 * The last member tells whether executable and record both remain. A copy 0.1.1 with base 0.1.0
 * goes: its base isn't 0.1.1, and 0.1.1 isn't newer than itself.
 */
const installedCopies: [string, object | undefined, number, string, boolean][] = [
  ['of this application', { version: '0.1.0', baseAppVersion: '0.1.1' }, 0o755, installed, true],
  ['newer than the application', { version: '0.1.2', baseAppVersion: '0.1.0' }, 0o755, installed, true],
  ['overtaken by the application', { version: '0.1.1', baseAppVersion: '0.1.0' }, 0o755, packaged, false],
  ['without a base version', { version: '0.1.2' }, 0o755, packaged, false],
  ['without a record', undefined, 0o755, packaged, false],
];
// Windows has no such bit to check. Elsewhere the copy is passed over but stays on disk.
if (process.platform !== 'win32') {
  installedCopies.push([
    'not executable',
    { version: '0.1.2', baseAppVersion: '0.1.1' },
    0o644,
    packaged,
    true,
  ]);
}

test.each(installedCopies)('an installed copy %s', (_name, record, mode, expected, isKept) => {
  put(packaged);
  put(installed, '', mode);
  if (record) put(meta, JSON.stringify(record));
  expect(search()).toBe(expected);
  expect([existsSync(join(root, installed)), existsSync(join(root, meta))]).toEqual([isKept, isKept]);
});

test('a record without its executable goes', () => {
  put(meta, '{}');
  search();
  expect(existsSync(join(root, meta))).toBe(false);
});
