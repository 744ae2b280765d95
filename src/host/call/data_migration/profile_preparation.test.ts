/*
 * Checks where the desktop profile ends up and which moves the daemon is asked to make for it. A
 * small script stands for the daemon: it appends its arguments to the file `runs` and answers as
 * the environment tells it. `prepare` lays out folders, goes through the whole preparation and
 * turns paths and runs into short values relative to the temporary root. Where a start must be
 * refused early, the absence of `runs` proves that the daemon was not started.
 */
import { spawn } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { prepareProfileDirectory } from './profile_preparation';

let root: string;

beforeEach(() => {
  // The temporary folder may itself lie behind a link. The partition's path is answered with its
  // links resolved, so an unresolved root would not match it.
  root = realpathSync(mkdtempSync(join(tmpdir(), 'profile-')));
  // Notes its arguments and answers the data directory, or what a test asks for instead.
  const daemon = `#!${process.execPath}
const { appendFileSync } = require('node:fs');
appendFileSync(${JSON.stringify(join(root, 'runs'))}, JSON.stringify(process.argv.slice(2)) + '\\n');
process.stdout.write(process.env.ANSWER ?? JSON.stringify({ target_root: process.env.TESSARIN_DATA_DIR }));
process.exitCode = Number(process.env.STATUS ?? 0);
`;
  writeFileSync(join(root, 'daemon'), daemon, { mode: 0o755 });
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

interface Run {
  commandLine?: string[];
  environment?: NodeJS.ProcessEnv;
  existing?: string[];
  isProduction?: boolean;
}

/** Answers the daemon's runs, without what all of them share, and the profile; folders from the root. */
async function prepare({ commandLine = [], environment = {}, existing = [], isProduction = true }: Run = {}) {
  for (const folder of existing) mkdirSync(join(root, folder), { recursive: true });
  // Serves as the application's path table: what the preparation sets lands here and is read back
  // below.
  const paths = new Map([
    ['applicationData', join(root, 'apps')],
    ['userData', join(root, 'apps/Desktop')],
  ]);
  const finish = await prepareProfileDirectory({
    app: { getPath: (name) => paths.get(name) ?? '', setPath: (name, path) => paths.set(name, path) },
    dataDir: join(root, 'data'),
    commandLine: commandLine.map((argument) => argument.replace('ROOT', root)),
    isProduction,
    // Node is the command and the script its first argument, so this works where a script's first
    // line is ignored, and `slice(2)` in the script leaves just the migration's arguments.
    resolveDaemon: () => ({ command: process.execPath, args: [join(root, 'daemon')] }),
    environment,
  });
  // Both steps are awaited here, so a test sees a failure of either as a rejection of `prepare`.
  await finish();
  // The runs are JSON, where a Windows backslash is doubled; a whole row of them becomes one
  // slash.
  const withSlashes = (text: string) => text.replace(/\\+/g, '/');
  const relative = (text: string) => withSlashes(text).replaceAll(`${withSlashes(root)}/`, '');
  const runs = readFileSync(join(root, 'runs'), 'utf8')
    .trim()
    .split('\n')
    .map((line) => relative(line));
  const shared = '["--migrate-data-only","--data-dir","data"';
  expect(runs.every((run) => run.startsWith(shared))).toBe(true);
  expect(paths.get('sessionData')).toBe(paths.get('userData'));
  // Without the three shared arguments and the option names, a run with a move leaves its source
  // and target, such as `["old","apps/tessarin"]`, and a run without one leaves `[]`.
  return {
    profile: relative(paths.get('userData') ?? ''),
    moves: runs.map((run) =>
      JSON.parse(run)
        .slice(3)
        .filter((part: string) => !part.startsWith('--')),
    ),
  };
}

/**
 * Lies below the application's first `userData` path. The last two folder names are the ones that
 * the partition check insists on.
 */
const partition = 'apps/Desktop/Partitions/yurn-desktop';

/**
 * In `moves`, `[[]]` means one run that moves nothing, while two entries mean that the partition
 * got a run of its own. Several cases lay out more sources than are used, to show which one wins.
 */
const cases: [string, Run, Awaited<ReturnType<typeof prepare>>][] = [
  ['a first start', {}, { profile: 'apps/tessarin', moves: [[]] }],
  [
    'the test environment',
    { environment: { TESSARIN_ENV: ' sit ' }, existing: ['apps/Tessarin-SIT', partition] },
    { profile: 'apps/tessarin-SIT', moves: [['apps/Tessarin-SIT', 'apps/tessarin-SIT']] },
  ],
  [
    'an earlier profile in the data directory, before one with the capitalised name',
    { existing: ['data/desktop-profile', 'apps/Tessarin', partition] },
    { profile: 'apps/tessarin', moves: [['data/desktop-profile', 'apps/tessarin']] },
  ],
  [
    'a partition of the earlier product',
    { existing: [partition] },
    { profile: 'apps/tessarin', moves: [[], [partition, 'apps/tessarin/Partitions/tessarin-desktop']] },
  ],
  [
    'the same partition outside production',
    { existing: [partition], isProduction: false },
    { profile: 'apps/tessarin', moves: [[]] },
  ],
  [
    'a profile that exists',
    { existing: ['apps/tessarin', 'apps/Tessarin', 'data/desktop-profile', partition] },
    { profile: 'apps/tessarin', moves: [[]] },
  ],
  [
    'a folder from the command line',
    { commandLine: ['--x', '--user-data-dir=ROOT/own'], existing: ['apps/Tessarin', partition] },
    { profile: 'own', moves: [[]] },
  ],
];
/** Elsewhere the capitalised name means the same folder. */
const isOther = ([, { existing = [] }]: (typeof cases)[number]) =>
  process.platform === 'linux' || !existing.some((path) => path.startsWith('apps/Tessarin'));

// Linux runs all seven cases; elsewhere the four with a capitalised folder drop out.
test.each(cases.filter(isOther))('%s', async (_name, run, expected) => {
  expect(await prepare(run)).toEqual(expected);
});

test('a named earlier profile moves even into an existing one, but never into itself', async () => {
  const existing = ['apps/tessarin'];
  const legacy = join(root, 'old');
  expect((await prepare({ existing, environment: { TESSARIN_LEGACY_USER_DATA_DIR: legacy } })).moves).toEqual(
    [['old', 'apps/tessarin']],
  );
  // The script appends, so the first run would otherwise be counted again.
  rmSync(join(root, 'runs'));
  const same = { TESSARIN_LEGACY_USER_DATA_DIR: join(root, 'apps/tessarin') };
  expect((await prepare({ existing, environment: same })).moves).toEqual([[]]);
});

// Missing, empty, and followed by another option: none of these names a folder, and the start must
// fail rather than fall back to the default profile.
test.each([[['--user-data-dir']], [['--user-data-dir=']], [['--user-data-dir', '--other']]])(
  '%s ends the start',
  async (commandLine) => {
    await expect(prepare({ commandLine })).rejects.toThrow(
      'TESSARIN_DATA_MIGRATE_FAILED: --user-data-dir requires an explicit directory',
    );
    expect(existsSync(join(root, 'runs'))).toBe(false);
  },
);

test.each([
  ['text around the answer', { ANSWER: 'done {"target_root":"/"}' }],
  ['another data directory', { ANSWER: '{"target_root":"/elsewhere"}' }],
  ['a failure', { STATUS: '3' }],
])('%s ends the start', async (_name, environment) => {
  // With status 3 the answer itself is right, so the exit code alone must be enough to fail.
  await expect(prepare({ environment })).rejects.toThrow('TESSARIN_DATA_MIGRATION: ');
});

test('a partition stays where it is while its product runs, and moves afterwards', async () => {
  const product = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)']);
  mkdirSync(join(root, partition), { recursive: true });
  // The process id is what follows the last dash, so the dash within the host name does no harm.
  // The link's target need not exist, as only its text is read.
  symlinkSync(`host-name-${product.pid}`, join(root, 'apps/Desktop/SingletonLock'));
  await expect(prepare()).rejects.toThrow('The earlier product is running');
  expect(existsSync(join(root, 'runs'))).toBe(false);
  // Listens before the kill, so the exit can't be missed. The link stays behind; with its process
  // gone it no longer blocks the move.
  const ended = new Promise((resolve) => product.once('exit', resolve));
  product.kill();
  await ended;
  expect((await prepare()).moves).toHaveLength(2);
});

test('a linked partition is refused', async () => {
  mkdirSync(join(root, 'apps/Desktop/Partitions'), { recursive: true });
  // The link leads to a real folder, so only a check of the link itself, without following it, can
  // refuse it.
  symlinkSync(root, join(root, partition));
  await expect(prepare()).rejects.toThrow('TESSARIN_DATA_MIGRATION: ');
});
