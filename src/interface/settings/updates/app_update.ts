import { atom, readonlyType } from 'nanostores';
import type {
  AppUpdateApplyResult,
  AppUpdateAvailableEvent,
  AppUpdateCheckResult,
  AppUpdateClientInfo,
  AppUpdateDownloadedEvent,
  AppUpdateDownloadProgress,
  AppUpdateDownloadResult,
  AppUpdatePrefs,
} from '../../../shared/api/app_update_records';
import { formatErrorMessage } from '../../design/notify';
import type { BridgeEventChannel, BridgeEventRecord } from '../../stores/bridge_event_channels';
import { changerOf } from '../../stores/change_state';
import { onPossibleChange } from '../../stores/window_news';

interface AppUpdateState {
  /** None until the host has answered. */
  prefs: AppUpdatePrefs | null;
  busy: 'idle' | 'checking' | 'downloading' | 'installing';
  checkResult: AppUpdateCheckResult | null;
  downloadResult: AppUpdateDownloadResult | null;
  /** None while nothing is fetched, by whatever window. */
  percent: number | null;
  /** The version whose parts lie ready. */
  downloadedVersion: string | null;
  installFailure: string | null;
}

export interface AppUpdateSurroundings {
  getAppUpdateClientInfo(): Promise<Pick<AppUpdateClientInfo, 'available' | 'downloadedVersion'>>;
  getAppUpdatePrefs(): Promise<AppUpdatePrefs>;
  setAppUpdatePrefs(changes: Partial<AppUpdatePrefs>): Promise<AppUpdatePrefs>;
  checkAppUpdate(): Promise<AppUpdateCheckResult>;
  downloadAppUpdate(): Promise<AppUpdateDownloadResult>;
  applyAppUpdate(): Promise<AppUpdateApplyResult>;
  channels: {
    appUpdateDownloadProgress: Pick<BridgeEventChannel<AppUpdateDownloadProgress>, 'subscribe'>;
    appUpdateStartupResult: Pick<BridgeEventChannel<AppUpdateCheckResult>, 'subscribe'>;
    appUpdateDownloaded: Pick<BridgeEventChannel<AppUpdateDownloadedEvent>, 'subscribe'>;
    appUpdateAvailable: Pick<BridgeEventChannel<AppUpdateAvailableEvent>, 'subscribe'>;
    appUpdateApplied: Pick<BridgeEventChannel<AppUpdateApplyResult>, 'subscribe'>;
  };
  /** The client's version as the user reads it. */
  getCurrentVersion(): string;
}

/** Shown when the host can't read its preferences. */
const USUAL_PREFS: AppUpdatePrefs = {
  baseUrl: '',
  channel: 'stable',
  checkOnStartup: true,
  periodicCheckEnabled: true,
  autoCheckInterval: 'every_4h',
  unattendedAutoUpdate: true,
};

const NOTHING_FOUND = {
  checkResult: null,
  downloadResult: null,
  percent: null,
  downloadedVersion: null,
  installFailure: null,
} satisfies Partial<AppUpdateState>;

/** The version on offer lies ready. */
export const isReadyToInstall = ({ downloadedVersion, checkResult }: AppUpdateState): boolean =>
  downloadedVersion !== null && (checkResult?.remoteVersion ?? downloadedVersion) === downloadedVersion;

/** An update by hand: check, download, install. The host's own findings arrive as events. */
export function createAppUpdate(surroundings: AppUpdateSurroundings) {
  const state = atom<AppUpdateState>({ prefs: null, busy: 'idle', ...NOTHING_FOUND });
  const set = changerOf(state);

  const newResult = (status: AppUpdateCheckResult['status']): AppUpdateCheckResult => ({
    status,
    currentVersion: surroundings.getCurrentVersion(),
    remoteVersion: null,
    channel: (state.get().prefs ?? USUAL_PREFS).channel,
    manifestUrl: null,
    publishedAt: null,
    notes: null,
    artifact: null,
    errorCode: null,
    errorMessage: null,
  });

  const readPrefs = async () =>
    set({ prefs: await surroundings.getAppUpdatePrefs().catch(() => state.get().prefs ?? USUAL_PREFS) });

  /** The result of another version's download would read as if it were about this one. */
  function offer(checkResult: AppUpdateCheckResult): void {
    const { checkResult: earlier, downloadResult } = state.get();
    if (earlier?.remoteVersion !== checkResult.remoteVersion) set({ checkResult, downloadResult: null });
    // The host's own checks bring no notes.
    else set({ checkResult: { ...checkResult, notes: checkResult.notes ?? earlier.notes }, downloadResult });
  }

  /** The window may have opened, or loaded anew, after the news. */
  async function askWhatIsThere(): Promise<void> {
    const info = await surroundings.getAppUpdateClientInfo().catch(() => undefined);
    if (info?.available) offer(info.available);
    if (info?.downloadedVersion) set({ downloadedVersion: info.downloadedVersion });
  }

  function receiveAvailable({ version, releaseDate, ...route }: AppUpdateAvailableEvent): void {
    offer({
      ...newResult('available'),
      remoteVersion: version,
      publishedAt: releaseDate ?? null,
      ...route,
    });
  }

  return {
    state: readonlyType(state),

    start(): () => void {
      const { channels } = surroundings;
      readPrefs();
      void askWhatIsThere();
      let lastAppliedAt = 0;
      /** The channels repeat their last event, which may be about an update that is already in use. */
      const unlessApplied =
        <Payload>(receive: (payload: Payload) => void) =>
        (event: BridgeEventRecord<Payload> | null) => {
          if (event && event.at >= lastAppliedAt) receive(event.payload);
        };
      const removers = [
        onPossibleChange(readPrefs),
        channels.appUpdateApplied.subscribe((event) => {
          if (!event) return;
          lastAppliedAt = event.at;
          set(NOTHING_FOUND);
        }),
        channels.appUpdateDownloadProgress.subscribe(
          unlessApplied(({ percent, totalBytes }) => set({ percent: totalBytes > 0 ? percent : null })),
        ),
        channels.appUpdateStartupResult.subscribe(unlessApplied(offer)),
        channels.appUpdateAvailable.subscribe(unlessApplied(receiveAvailable)),
        channels.appUpdateDownloaded.subscribe(
          unlessApplied(({ version }) => set({ downloadedVersion: version, installFailure: null })),
        ),
      ];
      return () => {
        for (const remove of removers) remove();
      };
    },

    async changePrefs(changes: Partial<AppUpdatePrefs>): Promise<void> {
      try {
        const stored = await surroundings.setAppUpdatePrefs(changes);
        // The stored address may be empty, which stands for the one that shows.
        set({ prefs: { ...stored, baseUrl: state.get().prefs?.baseUrl ?? '' } });
      } catch {
        // The switches go on showing what is stored.
      }
    },

    async check(): Promise<void> {
      set({ busy: 'checking', downloadResult: null, installFailure: null });
      try {
        set({ checkResult: await surroundings.checkAppUpdate() });
      } catch (failure) {
        const errorMessage = formatErrorMessage(failure);
        set({ checkResult: { ...newResult('error'), errorCode: 'network', errorMessage } });
      }
      set({ busy: 'idle' });
    },

    async download(): Promise<void> {
      set({ busy: 'downloading', downloadResult: null, installFailure: null });
      const version = state.get().checkResult?.remoteVersion;
      try {
        const downloadResult = await surroundings.downloadAppUpdate();
        if (state.get().checkResult?.remoteVersion === version) set({ downloadResult });
      } catch (failure) {
        set({
          downloadResult: {
            status: 'error',
            filePath: null,
            sha256: null,
            bytes: null,
            revealed: false,
            errorCode: 'network',
            errorMessage: formatErrorMessage(failure),
          },
        });
      }
      set({ busy: 'idle', percent: null });
    },

    /** The window may be gone before the answer comes. */
    async install(): Promise<void> {
      set({ busy: 'installing', installFailure: null });
      try {
        const { error } = await surroundings.applyAppUpdate();
        // Without one the user goes on working, and the update lies ready.
        if (error !== undefined) failInstalling(error);
      } catch (failure) {
        failInstalling(failure);
      }
      set({ busy: 'idle' });
    },
  };

  /** A package that couldn't be installed has to be fetched again. */
  function failInstalling(failure: unknown): void {
    set({ downloadedVersion: null, downloadResult: null, installFailure: formatErrorMessage(failure) });
  }
}

export type AppUpdate = ReturnType<typeof createAppUpdate>;
