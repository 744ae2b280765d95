import { join, resolve } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { AppPort } from '../../../platform/app_port';
import type { WindowsPort } from '../../../platform/window_port';
import type {
  AppUpdateApplyResult,
  AppUpdateCheckResult,
  AppUpdateClientInfo,
  AppUpdateDownloadResult,
  AppUpdatePrefs,
} from '../../../shared/api/app_update_records';
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import type { ListenerEntry } from '../../../shared/api/bridge/table_entry';
import { messageOf } from '../../../shared/api/failure';
import { OFFICIAL_UPDATE_BASE_URL } from '../../../shared/api/update_source';
import { findDaemonFile } from '../../call/daemon_proc/daemon_path_resolver';
import {
  type InstalledApp,
  readBundledBuildMeta,
  readNearbyPackageVersion,
} from '../../call/install/build_meta';
import { digestFile } from '../../call/install/file_digest';
import { resolveActiveRuntimeRenderer } from '../../call/install/runtime_renderer';
import type { UpdateTrial } from '../../call/install/update_trial';
import type { UserPrefsStorage } from '../../call/storage/user_prefs_storage';
import { pickClientVersion } from '../../common/client_version';
import { isNewerVersion } from '../../common/semver';
import { updateTexts } from '../../common/texts/update_texts';
import { pushToPage } from '../window/window_push';
import { checkForDelta, type DeltaUpdate } from './delta_check';
import { prepareDelta, resolveApplicationArchive, type StagedDelta } from './delta_deployment';
import type { ComponentType } from './delta_manifest';
import { DamagedComponentError, stageDelta } from './delta_staging';
import { checkForClientUpdate } from './package_check';
import { downloadAndVerify, failedDownload } from './package_download';
import { applyAppUpdatePrefsPatch, parseAppUpdatePrefs } from './update_prefs';
import { describeRequestFailure } from './update_request';

/** The parts that an update ends for a moment. */
interface EndingParts {
  application?: boolean;
  pages?: boolean;
  daemon?: boolean;
}

interface AppUpdateServiceOptions {
  app: InstalledApp & Pick<AppPort, 'getPath' | 'relaunch' | 'notify'>;
  windows: Pick<WindowsPort, 'getAll'>;
  storage: UserPrefsStorage;
  dataDir: string;
  /** The record of how installed updates have done. */
  trial: UpdateTrial;
  environment?: NodeJS.ProcessEnv;
  showItemInFolder(path: string): void;
  restartDaemon(): Promise<boolean>;
  /**
   * Whether nobody would lose anything with them. `requestedAtMs` is when the user has asked for it; without it, nobody
   * may even notice.
   */
  mayEnd(parts: EndingParts, requestedAtMs?: number): Promise<boolean>;
  /** Ends the application without a further question. */
  quit(): void;
  /** Moves every window onto the active interface. */
  reloadWindows(): void;
}

/**
 * Brings the client up to date: by its changed parts where they fit, else by a package that the user installs.
 * Finding, fetching and applying are steps of their own; what each found is kept for the next.
 */
export class AppUpdateService {
  private lastCheckResult: AppUpdateCheckResult | undefined;
  private pending: DeltaUpdate | undefined;
  private staged: StagedDelta | undefined;
  private runningDownload: Promise<AppUpdateDownloadResult> | undefined;
  /** The version that an update made of this run of the host. */
  private appliedVersion: string | undefined;
  private readonly environment: NodeJS.ProcessEnv;

  constructor(private readonly options: AppUpdateServiceOptions) {
    this.environment = options.environment ?? process.env;
  }

  getClientInfo(): AppUpdateClientInfo {
    const { app, trial } = this.options;
    const { version: ownVersion, source } = pickClientVersion(
      readNearbyPackageVersion(app),
      app.version,
      app.runtimeVersion,
    );
    const version = this.appliedVersion ?? this.readActiveRenderer()?.version ?? ownVersion;
    const { lastFailedVersion } = trial;
    return {
      version,
      versionSource: source,
      platform: process.platform,
      arch: process.arch,
      packageKey: `${process.platform}-${process.arch}`,
      failedVersion:
        lastFailedVersion && isNewerVersion(lastFailedVersion, version) ? lastFailedVersion : undefined,
      available: this.lastCheckResult?.status === 'available' ? this.lastCheckResult : undefined,
      downloadedVersion: this.staged?.delta.version,
    };
  }

  /** With the address that updates come from, which no preference changes. */
  getPrefs(): AppUpdatePrefs {
    const prefs = parseAppUpdatePrefs(this.options.storage.read());
    const named = this.environment.TESSARIN_UPDATE_BASE_URL?.trim();
    return { ...prefs, baseUrl: (named || OFFICIAL_UPDATE_BASE_URL).replace(/\/+$/, '') };
  }

  /** Answers the preferences as they are stored now. */
  async setPrefs(patch: unknown): Promise<AppUpdatePrefs> {
    const { storage } = this.options;
    await storage.update((document) => applyAppUpdatePrefsPatch(document, patch));
    return parseAppUpdatePrefs(storage.read());
  }

  async check(): Promise<AppUpdateCheckResult> {
    const { channel, baseUrl } = this.getPrefs();
    const source = { baseUrl, channel, client: this.getClientInfo() };
    const { app, trial } = this.options;
    const build = readBundledBuildMeta(app);
    const readLocalDigest = (type: ComponentType) => this.readLocalDigest(type);
    const finding = baseUrl ? await checkForDelta({ ...source, build, readLocalDigest }) : undefined;
    let result = finding?.result;
    // For a whole package, the channel knows the one for this very system.
    if (!result || (result.status === 'available' && !finding?.delta)) {
      const offer = await checkForClientUpdate(source);
      if (!result || offer.status === 'available') result = offer;
    }
    if (result.status === 'available' && result.remoteVersion && trial.hasFailed(result.remoteVersion)) {
      const errorMessage = updateTexts().didNotStart(result.remoteVersion);
      result = { ...result, status: 'error', artifact: null, errorMessage };
    }
    this.lastCheckResult = result;
    if (result.status === 'available' && result.remoteVersion) {
      const delta = finding?.delta;
      this.pending = delta;
      // Parts from an earlier check would bring another version than the one on offer.
      if (!isDeepStrictEqual(this.staged?.delta, delta)) this.staged = undefined;
      const { mode, deltaSize, deltaComponents, restartRequired, applyStrategy } = result;
      this.broadcast(pushesBridge.onAppUpdateAvailable, {
        version: result.remoteVersion,
        mode,
        ...(delta && { deltaSize, deltaComponents }),
        restartRequired,
        applyStrategy,
        releaseDate: result.publishedAt ?? undefined,
      });
    }
    return result;
  }

  /** Fetches what the last check found. Whoever asks during a download gets its outcome. */
  download(): Promise<AppUpdateDownloadResult> {
    this.runningDownload ??= (
      this.pending ? this.downloadDelta(this.pending) : this.downloadPackage()
    ).finally(() => {
      this.runningDownload = undefined;
      // Windows that only look on would show the last progress for ever.
      const progress = { bytesDownloaded: 0, totalBytes: 0, percent: 0 };
      this.broadcast(pushesBridge.onAppUpdateDownloadProgress, progress);
    });
    return this.runningDownload;
  }

  /**
   * Puts the fetched parts to use. Nothing is applied that hasn't been fetched whole. Where somebody would rather go on
   * working it waits for the next start, which is no error. What comes by itself never ends the application.
   */
  async applyUpdate({ simulate = false, isUnattended = false } = {}): Promise<AppUpdateApplyResult> {
    const requestedAtMs = isUnattended ? undefined : performance.now();
    if (simulate) {
      const version =
        this.pending?.version ?? this.lastCheckResult?.remoteVersion ?? this.getClientInfo().version;
      const result = { success: true, restarted: false, version, strategy: 'hot_reload' } as const;
      if (!(await this.options.mayEnd({ pages: true }, requestedAtMs))) return { ...result, success: false };
      this.announceApplied(result);
      this.options.reloadWindows();
      return result;
    }
    const { staged } = this;
    if (!staged) {
      const { version } = this.getClientInfo();
      const error = 'No update has been downloaded.';
      return { success: false, restarted: false, version, strategy: 'hot_reload', error };
    }
    const { version, restartRequired, applyStrategy, components } = staged.delta;
    const result: AppUpdateApplyResult = {
      success: true,
      restarted: restartRequired,
      version,
      strategy: restartRequired ? 'full_restart' : applyStrategy,
    };
    const reloadsWindows = applyStrategy === 'hot_reload' || components.some(({ type }) => type !== 'daemon');
    const restartsDaemon =
      applyStrategy === 'daemon_reload' || components.some(({ type }) => type === 'daemon');
    const ending = {
      application: restartRequired,
      pages: reloadsWindows,
      daemon: restartRequired || restartsDaemon,
    };
    const { app, trial, mayEnd } = this.options;
    const build = readBundledBuildMeta(app);
    const isNews = !staged.preparation || !isUnattended;
    try {
      staged.preparation ??= prepareDelta(staged, this.options.dataDir, build, trial);
      await staged.preparation;
      const isAllowed = !(isUnattended && restartRequired) && (await mayEnd(ending, requestedAtMs));
      // Another request may have been faster.
      if (trial.nextVersion !== version) return { ...result, success: false, restarted: false };
      if (!isAllowed) {
        if (isNews) this.notify(updateTexts().readyForRestart(version));
        return { ...result, success: false, restarted: false };
      }
      if (restartRequired) {
        app.relaunch();
        this.options.quit();
        return result;
      }
      trial.install(build);
    } catch (error) {
      // Whatever is wrong with the files, they have to be fetched again.
      this.staged = undefined;
      return { ...result, success: false, error: messageOf(error) };
    }
    const hasFoundAnother = !isDeepStrictEqual(this.pending, staged.delta);
    this.pending = undefined;
    this.staged = undefined;
    this.announceApplied(result);
    if (restartsDaemon) {
      this.options
        .restartDaemon()
        .catch((error: unknown) =>
          console.warn('[app_update_service] daemon rolling restart failed:', error),
        );
    }
    if (reloadsWindows) this.options.reloadWindows();
    if (isUnattended) this.notify(updateTexts().applied(version));
    // Found while this one was fetched. What it changes here has to be found out anew.
    if (hasFoundAnother)
      this.check().catch((error: unknown) => console.warn('[app_update_service] check failed:', error));
    return result;
  }

  /** A version that was installed has gone again, and the one before is back. What was found since was for that one. */
  forgetVersion(version: string, hasFailed: boolean): void {
    if (this.appliedVersion === version) this.appliedVersion = undefined;
    this.pending = undefined;
    this.staged = undefined;
    this.lastCheckResult = undefined;
    if (!hasFailed) return;
    const error = updateTexts().didNotStart(version);
    const result = { success: false, restarted: false, version, strategy: 'hot_reload', error } as const;
    this.broadcast(pushesBridge.onAppUpdateApplied, result);
  }

  private notify(body: string): void {
    this.options.app.notify({ title: updateTexts().notificationTitle, body });
  }

  private announceApplied(result: AppUpdateApplyResult): void {
    this.appliedVersion = result.version;
    this.lastCheckResult = undefined;
    this.broadcast(pushesBridge.onAppUpdateApplied, result);
  }

  private async downloadDelta(delta: DeltaUpdate): Promise<AppUpdateDownloadResult> {
    const folder = join(this.options.dataDir, 'update-staging', delta.version);
    let bytes = 0;
    if (!isDeepStrictEqual(this.staged?.delta, delta)) {
      try {
        bytes = await stageDelta(delta, folder, (progress) =>
          this.broadcast(pushesBridge.onAppUpdateDownloadProgress, progress),
        );
      } catch (error) {
        return error instanceof DamagedComponentError
          ? failedDownload('checksum-mismatch', error.message)
          : failedDownload('network', updateTexts().downloadFailed(describeRequestFailure(error)));
      }
      this.staged = { delta, folder };
    }
    // Also when nothing was left to fetch: the window that asks may be younger than the download.
    const { version } = delta;
    this.broadcast(pushesBridge.onAppUpdateDownloaded, { version, mode: 'delta', stagingDir: folder });
    return {
      status: 'ok',
      filePath: folder,
      sha256: null,
      bytes,
      revealed: false,
      errorCode: null,
      errorMessage: null,
    };
  }

  private async downloadPackage(): Promise<AppUpdateDownloadResult> {
    const { status, artifact, remoteVersion } = this.lastCheckResult ?? {};
    if (status !== 'available' || !artifact || !remoteVersion)
      return failedDownload('invalid-manifest', updateTexts().nothingToDownload);
    const { app, showItemInFolder } = this.options;
    const { TESSARIN_UPDATE_DOWNLOAD_DIR: named, TESSARIN_UPDATE_REVEAL: reveals } = this.environment;
    return downloadAndVerify({
      artifact,
      version: remoteVersion,
      folder: named?.trim() ? resolve(named.trim()) : app.getPath('downloads'),
      client: this.getClientInfo(),
      reveal: reveals === '0' ? undefined : showItemInFolder,
      onProgress: (progress) => this.broadcast(pushesBridge.onAppUpdateDownloadProgress, progress),
    });
  }

  private readActiveRenderer() {
    return resolveActiveRuntimeRenderer(this.options.dataDir, readBundledBuildMeta(this.options.app));
  }

  private async readLocalDigest(type: ComponentType): Promise<string> {
    const { app, dataDir } = this.options;
    switch (type) {
      case 'renderer':
        return this.readActiveRenderer()?.rendererSha256 || readBundledBuildMeta(app).rendererHash;
      case 'asar':
        return (
          (await digestFile(resolveApplicationArchive(dataDir))) ||
          digestFile(join(app.resourcesPath, 'app.asar'))
        );
      case 'daemon':
        return digestFile(findDaemonFile(app, { dataDir, environment: this.environment }));
    }
  }

  private broadcast<Value>(entry: ListenerEntry<Value>, value: Value): void {
    for (const window of this.options.windows.getAll()) pushToPage(window, entry, value);
  }
}
