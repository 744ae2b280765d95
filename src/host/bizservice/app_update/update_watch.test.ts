import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { FakeWindow } from '../../../platform/testing/fake_window';
import { DAEMON_FILE_NAME } from '../../call/daemon_proc/daemon_path_resolver';
import { UpdateTrial } from '../../call/install/update_trial';
import { replaceFileSync } from '../../common/replace_file';
import { UpdateWatch } from './update_watch';

const build = { appVersion: '1.0.0', electronBaseVersion: '22', mainProcessHash: 'host', rendererHash: '' };
const FILES = ['runtime/renderer/active.json', `bin/${DAEMON_FILE_NAME}`, 'bin/reraviziv.meta.json'];

let dataDir: string;

/** Each file says whose it is. */
const write = (files: string[], installedAt: string, folder = dataDir) => {
  const text = JSON.stringify({ version: installedAt === 'new' ? '2.0.0' : '1.1.0', installedAt });
  for (const file of files) replaceFileSync(join(folder, file), text);
};
const readOwner = (file: string) => {
  const path = join(dataDir, file);
  return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')).installedAt : 'shipped';
};
const read = () => [...new Set(FILES.map(readOwner))].join(' and ');

beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), 'trial-'));
  for (const folder of ['runtime/renderer', 'bin']) mkdirSync(join(dataDir, folder), { recursive: true });
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  write(FILES, 'former');
  const { trial } = start();
  for (const part of ['renderer', 'daemon'] as const) trial.prove(part);
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(dataDir, { recursive: true, force: true });
});

/** A start of the application, which only ends in order when it is told to. */
function start(appVersion = build.appVersion) {
  const trial = new UpdateTrial(dataDir);
  const watch = new UpdateWatch({
    trial,
    readBuild: () => ({ ...build, appVersion }),
    unsavedWork: { isAnswering: async () => true, mayReload: async () => true },
    listWindows: () => [],
    usesInstalled: () => true,
    reloadWindows() {},
    isDaemonRunning: () => false,
    restartDaemon: async () => true,
    onGone() {},
  });
  watch.start();
  const prepare = () => {
    write(FILES, 'new', trial.nextDir);
    trial.keepNext('2.0.0', build, ['renderer', 'daemon']);
  };
  const install = () => {
    prepare();
    trial.install(build);
  };
  const openWindow = () => void watch.followLoad(new FakeWindow(), () => new Promise(() => {}));
  return { trial, watch, prepare, install, openWindow };
}

it.each<[what: string, happens: () => void, serves: string, hasFailed: boolean]>([
  [
    'the power went while its files were put into place',
    () => {
      start().install();
      const record = join(dataDir, 'runtime/update-trial.json');
      const { trial, ...others } = JSON.parse(readFileSync(record, 'utf8'));
      replaceFileSync(record, JSON.stringify({ ...others, trial: { ...trial, isInstalled: false } }));
      write(FILES.slice(1), 'former');
    },
    'former',
    false,
  ],
  [
    'one file had been lost before it was put into place',
    () => {
      const { trial, prepare } = start();
      prepare();
      rmSync(join(trial.nextDir, FILES[2] ?? ''));
      expect(() => trial.install(build)).toThrow();
    },
    'former',
    false,
  ],
  ['the windows were in use', () => start().prepare(), 'new', false],
  [
    'the whole application was replaced while it waited',
    () => {
      start().prepare();
      start('1.1.0');
    },
    'former',
    false,
  ],
  [
    'the power went while its first window loaded',
    () => {
      start().install();
      start().openWindow();
    },
    'former',
    false,
  ],
  [
    'that happened again when it was installed once more',
    () => {
      start().install();
      start().openWindow();
      start().install();
      start().openWindow();
    },
    'former',
    true,
  ],
  [
    'the daemon worked both times, and the windows hung',
    () => {
      for (let times = 0; times < 2; times += 1) {
        const { watch, install, openWindow } = start();
        const answer = () => {
          watch.onDaemonStarted();
          watch.onDaemonAnswered();
        };
        answer();
        install();
        openWindow();
        answer();
      }
    },
    'former',
    true,
  ],
  [
    'the user logged off while its first window loaded',
    () => {
      start().install();
      const { watch, openWindow } = start();
      openWindow();
      watch.end();
    },
    'new',
    false,
  ],
  [
    'the user quit twice while it was applied',
    () => {
      for (let times = 0; times < 2; times += 1) {
        const { watch, install, openWindow } = start();
        install();
        watch.end();
        openWindow();
        watch.onDaemonStarted();
      }
    },
    'new',
    false,
  ],
  [
    'the whole application was replaced',
    () => {
      start().install();
      start('1.1.0');
    },
    'former',
    false,
  ],
  [
    'its daemon ended before it answered',
    () => {
      const { watch, install } = start();
      install();
      watch.onDaemonStarted();
      watch.onDaemonLost();
    },
    'former',
    true,
  ],
  [
    'nobody kept a record, and its daemon doesn’t start',
    () => {
      write(FILES, 'new');
      start().watch.replaceFailedDaemon('failed');
    },
    'shipped',
    true,
  ],
  [
    'a full disk kept its daemon from starting',
    () => {
      const { watch, install } = start();
      install();
      watch.replaceFailedDaemon('unused');
    },
    'new',
    false,
  ],
])('an update of which %s', (_what, happens, serves, hasFailed) => {
  happens();
  const { trial } = start();
  expect([read(), trial.hasFailed('2.0.0')]).toEqual([serves, hasFailed]);
});

it('a disk without room keeps neither a daemon that works from serving nor the version before from coming back', () => {
  const { trial, watch, install } = start();
  install();
  rmSync(join(dataDir, 'runtime/update-trial.json'));
  mkdirSync(join(dataDir, 'runtime/update-trial.json/full'), { recursive: true });
  watch.onDaemonStarted();
  watch.onDaemonLost();
  expect([read(), trial.hasFailed('2.0.0')]).toEqual(['former', true]);
});

it('a daemon that runs on proves nothing of the one that is to follow', () => {
  const { trial, watch, install } = start();
  install();
  watch.onDaemonAnswered();
  trial.prove('renderer');
  watch.onDaemonStarted();
  watch.onDaemonLost();
  expect([read(), trial.hasFailed('2.0.0')]).toEqual(['former', true]);
});

it('one that has worked stays, and nothing is kept of the version before', () => {
  const { trial, watch, install } = start();
  install();
  watch.onDaemonStarted();
  watch.onDaemonAnswered();
  trial.prove('renderer');
  watch.onDaemonLost();
  start();
  expect([
    read(),
    readdirSync(join(dataDir, 'runtime/renderer')).length + readdirSync(join(dataDir, 'bin')).length,
  ]).toEqual(['new', FILES.length]);
});
