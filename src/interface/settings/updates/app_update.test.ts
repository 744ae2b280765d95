/*
 * Drives createAppUpdate with stub operations and a scripted bridge. The open helper builds and
 * starts an update, and what a test pushes into the bridge reaches it over the shared event
 * channels. Tests that open an update end with stop, so that it no longer listens while the next
 * one runs. The remaining tests cover the version toasts and the result texts, which need no
 * update object.
 */
import { describe, expect, it } from 'vitest';
import type {
  AppUpdateApplyResult,
  AppUpdateCheckResult,
  AppUpdateDownloadResult,
  AppUpdatePrefs,
} from '../../../shared/api/app_update_records';
import { scriptBridge } from '../../data/testing/scripted_bridge';
import { notify } from '../../design/notify';
import { bridgeEventChannels } from '../../stores/bridge_event_channels';
import { formatMessage } from '../../texts/message_formatter';
import { type AppUpdateSurroundings, createAppUpdate, isReadyToInstall } from './app_update';
import { tellOfNewVersion } from './update_news';
import { downloadResultText, pickUpdateNotes, updateCheckResultText } from './update_result_texts';

const prefs: AppUpdatePrefs = {
  baseUrl: 'https://updates.example.com',
  channel: 'beta',
  checkOnStartup: false,
  periodicCheckEnabled: true,
  autoCheckInterval: 'daily',
  unattendedAutoUpdate: false,
};
/**
 * The defaults match what a failed check yields with the prefs above, so a test names just the
 * fields that differ.
 */
const result = (changes: Partial<AppUpdateCheckResult>): AppUpdateCheckResult => ({
  status: 'error',
  currentVersion: '1.0',
  remoteVersion: null,
  channel: 'beta',
  manifestUrl: null,
  publishedAt: null,
  notes: null,
  artifact: null,
  errorCode: null,
  errorMessage: null,
  ...changes,
});
const fetched: AppUpdateDownloadResult = {
  status: 'ok',
  filePath: null,
  sha256: null,
  bytes: 1,
  revealed: false,
  errorCode: null,
  errorMessage: null,
};
/**
 * Stands for an unreachable host: the default for check, download and apply, and later a version
 * query that fails.
 */
const refuse = () => Promise.reject(new Error('offline'));

async function open(members: Partial<AppUpdateSurroundings> = {}) {
  const bridge = scriptBridge();
  const update = createAppUpdate({
    getAppUpdateClientInfo: async () => ({}),
    getAppUpdatePrefs: async () => prefs,
    // The answer differs from the request: checkOnStartup stays false whatever is asked, which
    // lets a test tell stored values from requested ones.
    setAppUpdatePrefs: async (changes) => ({ ...prefs, ...changes, baseUrl: '', checkOnStartup: false }),
    checkAppUpdate: refuse,
    downloadAppUpdate: refuse,
    applyAppUpdate: refuse,
    channels: bridgeEventChannels,
    getCurrentVersion: () => '1.0',
    ...members,
  });
  const stop = update.start();
  // Gives the reads that start has begun a turn of the microtask queue before the test goes on.
  await Promise.resolve();
  return { update, stop, bridge };
}

describe('updates', () => {
  it('show what is stored after each change', async () => {
    const { update, stop } = await open();
    await update.changePrefs({ checkOnStartup: true, channel: 'stable' });
    // checkOnStartup was requested as true but stored as false, so false shows. The address is
    // still the one first read, because changePrefs keeps the shown address over the returned one.
    expect(update.state.get().prefs).toEqual({ ...prefs, channel: 'stable' });
    stop();
  });

  it('go from the found version to its use', async () => {
    let answer: Partial<AppUpdateApplyResult> = { success: false, error: 'disk full' };
    const applied = { success: true, restarted: false, version: '2.0', strategy: 'daemon_reload' } as const;
    // The download stub reads this at each call, so the same update first fails to fetch and later
    // succeeds.
    let isReachable = false;
    const { update, stop, bridge } = await open({
      applyAppUpdate: async () => ({ ...applied, ...answer }),
      downloadAppUpdate: async () => (isReachable ? fetched : refuse()),
    });
    await update.check();
    // A rejected check becomes a result instead of an exception. Its channel is 'beta' because the
    // prefs had been read by then; without them it would be 'stable'.
    expect(update.state.get().checkResult).toEqual(result({ errorCode: 'network', errorMessage: 'offline' }));
    bridge.push('onAppUpdateAvailable', { version: '2.0', mode: 'delta', deltaSize: 5 });
    expect(update.state.get().checkResult).toMatchObject({
      status: 'available',
      remoteVersion: '2.0',
      deltaSize: 5,
    });
    await update.download();
    expect(update.state.get()).toMatchObject({ busy: 'idle', downloadResult: { errorMessage: 'offline' } });
    bridge.push('onAppUpdateDownloadProgress', { bytesDownloaded: 1, totalBytes: 8, percent: 12.5 });
    expect(update.state.get().percent).toBe(12.5);
    // The host's word that nobody downloads any more, as all windows hear it.
    bridge.push('onAppUpdateDownloadProgress', { bytesDownloaded: 0, totalBytes: 0, percent: 0 });
    // A total of 0 bytes maps to null, not to 0 percent, so the state says that no download is
    // running.
    expect(update.state.get().percent).toBe(null);
    const downloaded = { version: '2.0', mode: 'delta', stagingDir: '/a' } as const;
    bridge.push('onAppUpdateDownloaded', downloaded);
    // Ready because the fetched version and the offered one are both 2.0.
    expect(isReadyToInstall(update.state.get())).toBe(true);
    await update.install();
    expect(update.state.get()).toMatchObject({ installFailure: 'disk full', busy: 'idle' });
    // The failed install cleared downloadedVersion, so the package has to be fetched again.
    expect(isReadyToInstall(update.state.get())).toBe(false);

    isReachable = true;
    await update.download();
    expect(update.state.get().downloadResult?.status).toBe('ok');
    bridge.push('onAppUpdateDownloaded', downloaded);
    // Not awaited yet: version 3.0 has to be announced while the download for 2.0 is still under
    // way.
    const download = update.download();
    bridge.push('onAppUpdateAvailable', { version: '3.0' });
    await download;
    // 2.0 lies ready but 3.0 is on offer, so there is nothing to install, and the late result for
    // 2.0 is dropped.
    expect(isReadyToInstall(update.state.get())).toBe(false);
    expect(update.state.get().downloadResult).toBe(null);
    // With no error in the answer, install changes nothing but busy and installFailure; it is the
    // applied event that empties the state.
    answer = {};
    await update.install();
    bridge.push('onAppUpdateApplied', applied);
    expect(update.state.get()).toMatchObject({ checkResult: null, downloadedVersion: null });
    stop();
  });

  it('that another window has fetched only have to be installed', async () => {
    const available = result({ status: 'available', remoteVersion: '2.0' });
    const { update, stop } = await open({
      getAppUpdateClientInfo: async () => ({ available, downloadedVersion: '2.0' }),
    });
    // No event announces this version. It comes from the client info that start asks for, hence
    // the polling.
    await expect.poll(() => isReadyToInstall(update.state.get())).toBe(true);
    stop();
  });

  it('are told of once, by the first window with the new version', async () => {
    const stored = new Map<string, string>();
    const storage = {
      read: (key: string) => stored.get(key) ?? null,
      write: (key: string, text: string) => void stored.set(key, text),
      remove: (key: string) => void stored.delete(key),
    };
    // A toast without a title yields false and stays in the list, so an unexpected one would break
    // the comparisons.
    const titles = () => notify.raw.getToasts().map((toast) => 'title' in toast && toast.title);
    await tellOfNewVersion(storage, async () => ({ version: '1.0' }));
    expect(titles()).toEqual([]);
    // The same storage serves each call, as it would for several windows: the second 2.0 must add
    // no toast, and neither must the failing query after it.
    for (const version of ['2.0', '2.0']) await tellOfNewVersion(storage, async () => ({ version }));
    await tellOfNewVersion(storage, refuse);
    for (const _window of [1, 2])
      await tellOfNewVersion(storage, async () => ({ version: '1.0', failedVersion: '2.0' }));
    expect(titles()).toEqual([
      'tessarin 现已运行版本 2.0。',
      '版本 2.0 未能启动，tessarin 已恢复到版本 1.0。该更新不会再次安装。',
    ]);
  });

  // An available result without a version reads as a failed check. The code 'no-platform' has a
  // text of its own that wins over the message 'x', while 'http' shows its message.
  it.each<[Partial<AppUpdateCheckResult>, string]>([
    [{ status: 'up-to-date' }, '已是最新'],
    [{ status: 'available', remoteVersion: '2.0' }, '发现新版本 2.0'],
    [{ status: 'available' }, '检查更新失败'],
    [{ errorCode: 'no-platform', errorMessage: 'x' }, '无适用于本机的包'],
    [{ errorCode: 'http', errorMessage: 'HTTP 404' }, 'HTTP 404'],
  ])('tell of %j', (changes, text) =>
    expect(updateCheckResultText(result(changes), formatMessage)).toBe(text),
  );

  it('tell where a package is and what is new, in either language', () => {
    expect([
      downloadResultText(fetched, formatMessage),
      downloadResultText({ ...fetched, filePath: '/a' }, formatMessage),
      downloadResultText({ ...fetched, status: 'error', errorCode: 'checksum-mismatch' }, formatMessage),
    ]).toEqual([null, '安装包已保存到 /a', '安装包校验失败，已删除临时文件']);
    // With English notes alone, a Chinese reader gets those rather than none.
    const notes = { en: 'Faster' };
    expect(pickUpdateNotes(result({ notes }), 'zh-CN')).toBe('Faster');
  });
});
