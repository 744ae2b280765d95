import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import type { ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { FakeWindows } from '../../../platform/testing/fake_window';
import { AppUpdateService } from '../../bizservice/app_update/app_update_service';
import { UpdateSchedule } from '../../bizservice/app_update/update_schedule';
import { DAEMON_FILE_NAME } from '../../call/daemon_proc/daemon_path_resolver';
import { UpdateTrial } from '../../call/install/update_trial';
import { UserPrefsStorage } from '../../call/storage/user_prefs_storage';
import { FileServer } from '../testing/file_server';
import { createTestBinding, createTestGate } from '../testing/test_binding';
import { registerAppUpdateIpc } from './app_update.ipc';

const build = { appVersion: '0.1.0', electronBaseVersion: '20.1.0', mainProcessHash: 'aa' };
const packageKey = `${process.platform}-${process.arch}`;
const sha256 = (content: string | Buffer) => createHash('sha256').update(content).digest('hex');

let folder: string;
let server: FileServer;
let baseUrl: string;
let bundle: Buffer;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'update-'));
  put('app/package.json', '{"version":"0.1.0"}');
  put('app/dist/build-meta.json', JSON.stringify(build));
  put('app/dist/daemon/reraviziv', 'old daemon');
  put('bundle/index.html', 'new interface');
  execFileSync('tar', ['-czf', join(folder, 'bundle.tgz'), '-C', join(folder, 'bundle'), '.']);
  bundle = readFileSync(join(folder, 'bundle.tgz'));
  server = new FileServer();
  baseUrl = await server.start();
  server.files.set('/bundle.tgz', bundle).set('/daemon', 'new daemon');
});
afterEach(() => {
  server.stop();
  rmSync(folder, { recursive: true, force: true });
});

function put(path: string, content: string) {
  mkdirSync(dirname(join(folder, path)), { recursive: true });
  writeFileSync(join(folder, path), content);
}

const component = (name: string, content: string | Buffer, changes = {}) => ({
  name,
  url: `${baseUrl}/${name}`,
  sha256: sha256(content).toUpperCase(),
  size: content.length,
  ...changes,
});

function publishDelta(manifest: object) {
  const text = JSON.stringify({
    version: '0.2.0',
    channel: 'stable',
    releaseDate: '2026-01-01',
    ...manifest,
  });
  server.files.set('/client/latest-delta.json', text);
}

function publishPackage(manifest: object) {
  const platforms = { [packageKey]: component('My%20Setup%20(1).exe', 'package') };
  const offer = { schemaVersion: 1, channel: 'stable', version: '0.3.0', publishedAt: 'now', platforms };
  server.files.set('/stable/latest-client.json', JSON.stringify({ ...offer, ...manifest }));
}

const prepared = 'tessarin 已在后台准备好底层更新，重启后将升级至新版本 v0.2.0';

function startClient(changes = {}) {
  const calls: string[] = [];
  const call = (name: string) => () => void calls.push(name);
  const app = {
    applicationPath: join(folder, 'app'),
    resourcesPath: join(folder, 'app/resources'),
    isPackaged: false,
    version: '0.1.0',
    runtimeVersion: '156',
    getPath: () => join(folder, 'downloads'),
    relaunch: call('relaunch'),
    notify: ({ body }: { body: string }) => void calls.push(body),
    ...changes,
  };
  const windows = new FakeWindows();
  const window = windows.create({
    width: 1,
    height: 1,
    minimumWidth: 1,
    minimumHeight: 1,
    title: '',
    backgroundColor: '',
    bridgeScriptPath: '',
    partition: '',
  });
  const dataDir = join(folder, 'data');
  const trial = new UpdateTrial(dataDir);
  trial.install({ ...build, rendererHash: '' });
  const appUpdateService = new AppUpdateService({
    app,
    windows,
    storage: new UserPrefsStorage(dataDir, {}),
    dataDir,
    trial,
    environment: { TESSARIN_UPDATE_BASE_URL: ` ${baseUrl}// ` },
    showItemInFolder: (path) => void calls.push(`show ${path}`),
    restartDaemon: async () => calls.push('restart daemon') > 0,
    reloadWindows: call('reload windows'),
    mayEnd: async () => mayLeave,
    quit: call('quit'),
  });
  let mayLeave = true;
  const updateSchedule = new UpdateSchedule({ updates: appUpdateService });
  const gate = createTestGate();
  registerAppUpdateIpc({ gate, appUpdateService, updateSchedule });
  const request = (name: string, payload?: unknown) =>
    gate.request(createTestBinding({ window }), `desktop:app-update-${name}`, payload);
  return {
    calls,
    request,
    /** As a start of the application does. */
    start: () => updateSchedule.maybeStartupCheck(window),
    keepWindows: (isWanted: boolean) => {
      mayLeave = !isWanted;
    },
    version: async () => ((await request('get-client-info')) as { version: string }).version,
    pushes: () => window.page.sent.map(([channel]) => channel.replace('desktop:app-update-', '')),
  };
}

const installed = (path: string) => readFileSync(join(folder, 'data', path), 'utf8');

test('changed parts are found, fetched, checked and put to use', async () => {
  publishDelta({
    components: { renderer: component('bundle.tgz', bundle), daemon: component('daemon', 'new daemon') },
  });
  const { request, version, calls, pushes } = startClient();
  const deltaSize = bundle.length + 10;
  expect(await request('check')).toEqual({
    status: 'available',
    currentVersion: '0.1.0',
    remoteVersion: '0.2.0',
    channel: 'stable',
    manifestUrl: `${baseUrl}/client/latest-delta.json`,
    publishedAt: '2026-01-01',
    notes: null,
    artifact: {
      url: `${baseUrl}/client/latest-delta.json`,
      sha256: sha256(bundle).toUpperCase(),
      size: deltaSize,
    },
    errorCode: null,
    errorMessage: null,
    mode: 'delta',
    deltaSize,
    deltaComponents: { renderer: true, asar: false, daemon: true },
    restartRequired: false,
    applyStrategy: 'hot_reload',
  });
  expect(await request('download')).toMatchObject({ status: 'ok', bytes: deltaSize });
  expect(calls).toEqual([]);

  const applied = { success: true, restarted: false, version: '0.2.0', strategy: 'hot_reload' };
  expect(await request('apply')).toEqual(applied);
  expect(calls).toEqual(['restart daemon', 'reload windows']);
  expect(new Set(pushes())).toEqual(new Set(['available', 'download-progress', 'downloaded', 'applied']));
  expect(installed('runtime/renderer/0.2.0/index.html')).toBe('new interface');
  expect(JSON.parse(installed('runtime/renderer/active.json'))).toMatchObject({
    version: '0.2.0',
    baseAppVersion: '0.1.0',
    mainProcessHash: 'aa',
    rendererSha256: sha256(bundle),
  });
  expect(installed(`bin/${DAEMON_FILE_NAME}`)).toBe('new daemon');
  expect(JSON.parse(installed('bin/reraviziv.meta.json'))).toMatchObject({ sha256: sha256('new daemon') });
  expect(readdirSync(join(folder, 'data/bin'))).toEqual([DAEMON_FILE_NAME, 'reraviziv.meta.json']);

  // So it is after a restart too.
  expect(await startClient().version()).toBe('0.2.0');
  expect(await version()).toBe('0.2.0');
  expect(await request('check')).toMatchObject({ status: 'up-to-date', currentVersion: '0.2.0' });
});

test.each([
  ['other content', { sha256: sha256('else') }, 'checksum-mismatch'],
  ['another length', { size: 1 }, 'checksum-mismatch'],
  ['more than it was to have', { url: 'endless', size: 1000 }, 'checksum-mismatch'],
  ['a name that leads elsewhere', { name: '../daemon' }, 'network'],
  ['the name of another part', { name: 'bundle.tgz' }, 'network'],
  ['nothing behind its address', { url: 'missing' }, 'network'],
  ['an address on this machine', { url: 'file:///etc/hostname' }, 'network'],
  ['a transfer that breaks off', { url: 'broken' }, 'network', '下载失败：连接已中断'],
])(
  'a part with %s is refused, and all stays as it was',
  async (_name, changes, errorCode, errorMessage = expect.any(String)) => {
    server.files.set('/endless', (response) => {
      const timer = setInterval(() => response.write(Buffer.alloc(1000)), 10);
      response.once('close', () => clearInterval(timer));
    });
    server.files.set('/broken', (response) => {
      response.writeHead(200, { 'content-length': 10 });
      response.write('new', () => response.destroy());
    });
    const url = 'url' in changes && !changes.url.includes(':') ? { url: `${baseUrl}/${changes.url}` } : {};
    const daemon = component('daemon', 'new daemon', { ...changes, ...url });
    publishDelta({ components: { renderer: component('bundle.tgz', bundle), daemon } });
    const { request, version, calls } = startClient();
    await request('check');
    expect(await request('download')).toMatchObject({ status: 'error', errorCode, errorMessage });
    expect(await request('apply')).toMatchObject({ success: false, error: 'No update has been downloaded.' });
    expect([await version(), calls]).toEqual(['0.1.0', []]);
    const data = join(folder, 'data');
    const left = existsSync(data) ? readdirSync(data, { recursive: true, encoding: 'utf8' }) : [];
    const isExpected = (path: string) => path.startsWith('update-staging') && !path.endsWith('.part');
    expect(left.filter((path) => !isExpected(path))).toEqual([]);
  },
);

test('a version that was found while an older one was fetched is on offer after that one', async () => {
  publishDelta({ components: { daemon: component('daemon', 'new daemon') } });
  const { request, pushes } = startClient();
  await request('check');
  const isAsked = new Promise<ServerResponse>((resolve) => server.files.set('/daemon', resolve));
  const download = request('download');
  const response = await isAsked;
  publishDelta({ version: '0.3.0', components: { daemon: component('daemon', 'newest daemon') } });
  await request('check');
  response.end('new daemon');
  await download;

  expect(await request('apply')).toMatchObject({ success: true, version: '0.2.0' });
  await vi.waitFor(() => expect(pushes().at(-1)).toBe('available'));
  server.files.set('/daemon', 'newest daemon');
  await request('download');
  expect(await request('apply')).toMatchObject({ success: true, version: '0.3.0' });
});

test('parts that cannot be installed leave the client as it was, and are fetched again', async () => {
  server.files.set('/bundle.tgz', 'no archive');
  publishDelta({ components: { renderer: component('bundle.tgz', 'no archive') } });
  const { request, version, calls } = startClient();
  await request('check');
  await request('download');
  expect(await request('apply')).toMatchObject({ success: false, version: '0.2.0' });
  expect([await version(), calls]).toEqual(['0.1.0', []]);
  expect(await request('download')).toMatchObject({ status: 'ok', bytes: 10 });
});

describe('a delta manifest', () => {
  const old = () => component('daemon', 'old daemon');
  const renderer = () => component('bundle.tgz', bundle);
  const whole = () => ({ zipUrl: `${baseUrl}/whole.zip`, sha256: sha256('whole') });
  test.each([
    [
      'of the own version',
      () => ({ version: '0.1.0', channel: 'beta' }),
      ['up-to-date', 'stable', undefined, 'hot_reload'],
    ],
    [
      'with the daemon that is there',
      () => ({ components: { daemon: old() }, channel: 'beta' }),
      ['up-to-date', 'beta', undefined, 'hot_reload'],
    ],
    [
      'with a new daemon',
      () => ({ components: { daemon: component('daemon', 'new') } }),
      ['available', 'stable', 'delta', 'daemon_reload'],
    ],
    [
      'that asks for a restart',
      () => ({ components: { renderer: renderer() }, restartRequired: true }),
      ['available', 'stable', 'delta', 'full_restart'],
    ],
    [
      'for another host',
      () => ({ mainProcessHash: 'bb', components: { renderer: renderer() }, fullPackage: whole() }),
      ['available', 'stable', 'blockmap', 'full_restart'],
    ],
    [
      'for another runtime',
      () => ({ electronBaseVersion: '21.0.0', fullPackage: whole() }),
      ['available', 'stable', 'blockmap', 'full_restart'],
    ],
    [
      'for another host, without a package for this one',
      () => ({ mainProcessHash: 'bb', components: { renderer: renderer() } }),
      ['error', 'stable', undefined, undefined],
    ],
    [
      'of no version',
      () => ({ version: 'next', components: { renderer: renderer() } }),
      ['error', 'stable', undefined, undefined],
    ],
    [
      'that makes no sense',
      () => ({ components: { renderer: { name: 'x' } } }),
      ['error', 'stable', undefined, undefined],
    ],
  ])('%s', async (_name, manifest, expected) => {
    publishDelta(manifest());
    const result = (await startClient().request('check')) as Record<string, unknown>;
    expect([result.status, result.channel, result.mode, result.applyStrategy]).toEqual(expected);
  });
});

test('an update that needs a restart is installed first', async () => {
  publishDelta({ components: { renderer: component('bundle.tgz', bundle) }, restartRequired: true });
  const { request, calls, pushes, keepWindows } = startClient();
  await request('check');
  await request('download');
  keepWindows(true);
  // No failure: the user only goes on working.
  const kept = { success: false, restarted: false, version: '0.2.0', strategy: 'full_restart' };
  expect(await request('apply')).toEqual(kept);
  keepWindows(false);
  await request('install');
  await expect.poll(() => calls).toEqual([prepared, 'relaunch', 'quit']);
  expect(await startClient().version()).toBe('0.2.0');
  expect(pushes()).not.toContain('applied');
});

describe('a whole package', () => {
  test('is checked, saved under a free name and shown', async () => {
    publishPackage({ notes: { en: 'better', fr: 'mieux' } });
    server.files.set('/My%20Setup%20(1).exe', (response) => {
      response.writeHead(302, { location: '/package' }).end();
    });
    server.files.set('/package', 'package');
    put('downloads/My_Setup__1_.exe', 'another');
    const { request, calls } = startClient();
    expect(await request('check')).toMatchObject({ status: 'available', notes: { en: 'better' } });
    const filePath = join(folder, 'downloads/My_Setup__1_-1.exe');
    expect(await request('download')).toEqual({
      status: 'ok',
      filePath,
      sha256: sha256('package'),
      bytes: 7,
      revealed: true,
      errorCode: null,
      errorMessage: null,
    });
    expect(calls).toEqual([`show ${filePath}`]);

    server.files.set('/package', 'damaged');
    expect(await request('download')).toMatchObject({ errorCode: 'checksum-mismatch', filePath: null });
    expect(readdirSync(join(folder, 'downloads'))).toHaveLength(2);
  });

  test.each([
    [{ version: '0.1.0' }, 'up-to-date', null, null],
    [{ channel: 'beta' }, 'error', 'invalid-manifest', '清单 channel=beta 与请求通道 stable 不一致'],
    [
      { schemaVersion: '1' },
      'error',
      'invalid-manifest',
      '更新清单格式无效：缺少或非法 schemaVersion（需要 1）',
    ],
    [{ notes: { en: 1 } }, 'error', 'invalid-manifest', '更新清单格式无效：notes.en 必须是字符串'],
    [
      { platforms: { a: { url: 'https://a.test', sha256: 'a'.repeat(64), size: 1.5 } } },
      'error',
      'invalid-manifest',
      '更新清单格式无效：platforms.a.size 必须是非负整数',
    ],
    [{ platforms: {} }, 'error', 'no-platform', `无适用于本机的包（需要 ${packageKey}）`],
  ])('offered with %j', async (changes, status, errorCode, errorMessage) => {
    publishPackage(changes);
    expect(await startClient().request('check')).toMatchObject({ status, errorCode, errorMessage });
  });

  test('for this very system comes before one that is named for all', async () => {
    const fullPackage = { dmgUrl: `${baseUrl}/a.dmg`, sha256: sha256('x'), size: 1 };
    publishDelta({ electronBaseVersion: '21.0.0', fullPackage });
    const { request } = startClient();
    const offered = process.platform === 'darwin' ? 'available' : 'error';
    expect(await request('check')).toMatchObject({ status: offered });
    publishPackage({});
    expect(await request('check')).toMatchObject({
      remoteVersion: '0.3.0',
      artifact: { sha256: sha256('package') },
    });
  });

  test('takes the place of the parts that were found earlier', async () => {
    publishDelta({ components: { daemon: component('daemon', 'new daemon') } });
    server.files.set('/My%20Setup%20(1).exe', 'package');
    const { request } = startClient();
    await request('check');
    await request('download');
    server.files.delete('/client/latest-delta.json');
    publishPackage({});
    expect(await request('check')).toMatchObject({ status: 'available', remoteVersion: '0.3.0' });
    expect(await request('apply')).toMatchObject({ success: false });
    expect(await request('download')).toMatchObject({ sha256: sha256('package') });
  });

  test('that nobody offers', async () => {
    const { request } = startClient();
    const message = `检查更新失败（HTTP 404）：GET ${baseUrl}/stable/latest-client.json`;
    expect(await request('check')).toMatchObject({ errorCode: 'http', errorMessage: message });
    expect(await request('download')).toMatchObject({ errorMessage: '没有可下载的更新，请先检查更新' });
  });
});

describe('without the user', () => {
  beforeEach(() => publishDelta({ components: { renderer: component('bundle.tgz', bundle) } }));
  const done = 'tessarin 已在后台自动完成免重启热更，当前已升级至新版本 v0.2.0';

  test('an update leaves windows in use alone until they are free, or until the next start', async () => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
    const { start, keepWindows, calls, request, version } = startClient();
    await request('set-prefs', { autoCheckInterval: 'hourly' });
    keepWindows(true);
    await start();
    await start();
    expect([calls, await version()]).toEqual([[prepared], '0.1.0']);
    expect(await request('get-client-info')).toMatchObject({ downloadedVersion: '0.2.0' });
    keepWindows(false);
    vi.advanceTimersByTime(3_600_000);
    vi.useRealTimers();
    await expect.poll(() => calls).toEqual([prepared, 'reload windows', done]);
    expect(await version()).toBe('0.2.0');
  });

  test('an update that needs a restart waits for it', async () => {
    publishDelta({ components: { renderer: component('bundle.tgz', bundle) }, restartRequired: true });
    const { start, calls } = startClient();
    await start();
    expect(calls).toEqual([prepared]);
    expect(await startClient().version()).toBe('0.2.0');
  });

  test('only what the preferences allow happens', async () => {
    const { start, request, pushes, calls } = startClient();
    await request('set-prefs', { unattendedAutoUpdate: false });
    await start();
    expect([pushes(), calls]).toEqual([['available', 'startup-result'], []]);
    await request('set-prefs', { periodicCheckEnabled: false });
    server.requests.length = 0;
    await start();
    expect(server.requests).toEqual([]);
  });
});

test('the client is as new as its newest part', async () => {
  const read = async (version: string) => {
    const info = await startClient({ version }).request('get-client-info');
    return Object.values(info as object).slice(0, 2);
  };
  expect(await read('0.0.9')).toEqual(['0.1.0', 'package.json']);
  rmSync(join(folder, 'app/package.json'));
  expect(await read('0.0.9')).toEqual(['0.0.9', 'application']);
  expect(await read('')).toEqual(['156', 'application']);
});

test('the preferences keep to what they know and leave the rest of the document alone', async () => {
  put('data/core/user.json', '{"nickname":"Anna","channel":"beta","appUpdate":5}');
  const { request } = startClient();
  const change = {
    baseUrl: ' https://a.test ',
    channel: 'nightly',
    checkOnStartup: true,
    autoCheckInterval: 'daily',
  };
  const stored = {
    baseUrl: 'https://a.test',
    channel: 'beta',
    checkOnStartup: false,
    periodicCheckEnabled: true,
    autoCheckInterval: 'daily',
    unattendedAutoUpdate: true,
  };
  expect(await request('set-prefs', change)).toEqual(stored);
  expect(JSON.parse(installed('core/user.json'))).toEqual({
    nickname: 'Anna',
    channel: 'beta',
    appUpdate: stored,
  });
});
