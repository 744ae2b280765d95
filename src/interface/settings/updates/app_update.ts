import { atom, readonlyType } from 'nanostores';
import type {
  AppUpdateAvailableEvent,
  AppUpdateCheckResult,
  AppUpdateDownloadedEvent,
  AppUpdateDownloadProgress,
  AppUpdateDownloadResult,
  AppUpdatePrefs,
} from '../../../shared/api/app_update_records';
import { formatErrorMessage } from '../../design/notify';
import type { BridgeEventChannel } from '../../stores/bridge_event_channels';

export interface AppUpdateState {
  /** None until the host has answered. */
  prefs: AppUpdatePrefs | null;
  busy: 'idle' | 'checking' | 'downloading' | 'installing';
  checkResult: AppUpdateCheckResult | null;
  downloadResult: AppUpdateDownloadResult | null;
  percent: number | null;
  available: AppUpdateAvailableEvent | null;
  isDownloaded: boolean;
}

export interface AppUpdateSurroundings {
  getAppUpdatePrefs(): Promise<AppUpdatePrefs>;
  setAppUpdatePrefs(changes: Partial<AppUpdatePrefs>): Promise<AppUpdatePrefs>;
  checkAppUpdate(): Promise<AppUpdateCheckResult>;
  downloadAppUpdate(): Promise<AppUpdateDownloadResult>;
  installAppUpdate(): Promise<void>;
  channels: {
    appUpdateDownloadProgress: Pick<BridgeEventChannel<AppUpdateDownloadProgress>, 'subscribe'>;
    appUpdateStartupResult: Pick<BridgeEventChannel<AppUpdateCheckResult>, 'subscribe'>;
    appUpdateDownloaded: Pick<BridgeEventChannel<AppUpdateDownloadedEvent>, 'subscribe'>;
    appUpdateAvailable: Pick<BridgeEventChannel<AppUpdateAvailableEvent>, 'subscribe'>;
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

/** One manual update: check, download, install. What the host finds by itself arrives as events. */
export function createAppUpdate(surroundings: AppUpdateSurroundings) {
  const state = atom<AppUpdateState>({
    prefs: null,
    busy: 'idle',
    checkResult: null,
    downloadResult: null,
    percent: null,
    available: null,
    isDownloaded: false,
  });
  const set = (changes: Partial<AppUpdateState>) => state.set({ ...state.get(), ...changes });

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
    set({ prefs: await surroundings.getAppUpdatePrefs().catch(() => USUAL_PREFS) });

  function receiveAvailable(available: AppUpdateAvailableEvent): void {
    const { version, mode, deltaSize, deltaComponents, releaseDate } = available;
    const known = state.get().checkResult;
    set({
      available,
      checkResult: {
        ...(known ?? { ...newResult('available'), publishedAt: releaseDate ?? null }),
        status: 'available',
        remoteVersion: version,
        mode,
        ...(deltaSize !== undefined && { deltaSize }),
        ...(deltaComponents && { deltaComponents }),
      },
    });
  }

  return {
    state: readonlyType(state),

    start(): () => void {
      const { channels } = surroundings;
      readPrefs();
      const removers = [
        channels.appUpdateDownloadProgress.subscribe((event) => {
          if (event) set({ percent: event.payload.percent });
        }),
        channels.appUpdateStartupResult.subscribe((event) => {
          if (event) set({ checkResult: event.payload });
        }),
        channels.appUpdateDownloaded.subscribe((event) => {
          if (!event) return;
          const { busy } = state.get();
          set({ isDownloaded: true, percent: 100, busy: busy === 'downloading' ? 'idle' : busy });
        }),
        channels.appUpdateAvailable.subscribe((event) => {
          if (event) receiveAvailable(event.payload);
        }),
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
      set({ busy: 'checking', downloadResult: null });
      try {
        set({ checkResult: await surroundings.checkAppUpdate() });
      } catch (failure) {
        const errorMessage = formatErrorMessage(failure);
        set({ checkResult: { ...newResult('error'), errorCode: 'network', errorMessage } });
      }
      set({ busy: 'idle' });
    },

    async download(): Promise<void> {
      set({ busy: 'downloading', percent: 0 });
      try {
        set({ downloadResult: await surroundings.downloadAppUpdate() });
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
      set({ busy: 'idle' });
    },

    async install(): Promise<void> {
      set({ busy: 'installing' });
      await surroundings.installAppUpdate().catch(() => {}); // The button then offers it again.
      set({ busy: 'idle' });
    },
  };
}

export type AppUpdate = ReturnType<typeof createAppUpdate>;
