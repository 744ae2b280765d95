import { atom, computed, readonlyType } from 'nanostores';
import { formatRelayPairingText, validateRelayPort } from '../../../shared/api/browser_relay_address';
import {
  type BrowserRelayConfig,
  type BrowserRelayExportResult,
  type BrowserRelayStatus,
  DEFAULT_RELAY_PORT,
} from '../../../shared/api/browser_relay_records';
import { createRelayStatus } from '../../browser/relay/relay_status';
import { formatRelaySetting as t } from '../../browser/relay/relay_texts';
import {
  copyRelayText,
  exportBrowserRelayExtension,
  getBrowserRelayConfig,
  getBrowserRelayPairingInfo,
  revealBrowserRelayExtension,
  revealBrowserRelayToken,
  rotateBrowserRelayToken,
  updateBrowserRelayPort,
} from '../../data/browser_relay_operations';
import { notify, toastError } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import { createScreenTexts } from '../../texts/screen_texts';

/** Controls that a running request holds back. */
type BusyPart = 'status' | 'token' | 'port' | 'export';

interface RelaySettingsState {
  readonly config: BrowserRelayConfig | null;
  readonly port: string;
  /** Until another one is typed. */
  readonly isPortSaved: boolean;
  readonly exportFolder: string;
  /** Only while the user wants to see it. */
  readonly revealedToken: string | null;
  readonly exported: BrowserRelayExportResult | null;
  readonly busyParts: readonly BusyPart[];
}

/** The typed folder, else the one of the last export, else the usual one. */
export const findExportFolder = ({ exportFolder, config }: RelaySettingsState): string =>
  exportFolder.trim() || config?.lastExportDir || config?.defaultExportDir || '';

/** A relay that nobody has set up has no errors, whatever the daemon says of it. */
function withoutIdleErrors(status: BrowserRelayStatus, { config }: RelaySettingsState): BrowserRelayStatus {
  const isUsed = config?.lastExportedAt !== null || status.connectedBrowsers.length > 0;
  if (isUsed) return status;
  return { ...status, state: status.state === 'error' ? 'offline' : status.state, lastError: null };
}

const { getTexts: getFolderMissingText } = createScreenTexts({
  'zh-CN': '目录还不存在，请先导出扩展',
  'en-US': 'There is no such folder yet. Export the extension first.',
});

/** Sets up the relay to the user's own browsers. */
export function createRelaySettings() {
  const relay = createRelayStatus();
  const state = atom<RelaySettingsState>({
    config: null,
    port: String(DEFAULT_RELAY_PORT),
    isPortSaved: false,
    exportFolder: '',
    revealedToken: null,
    exported: null,
    busyParts: ['status'],
  });
  const change = changerOf(state);

  async function run(part: BusyPart, work: () => Promise<void>, failureText = t('toastBridgeUnavailable')) {
    change({ busyParts: [...state.get().busyParts, part] });
    try {
      await work();
    } catch (failure) {
      toastError(failure, failureText);
    } finally {
      change({ busyParts: state.get().busyParts.filter((busyPart) => busyPart !== part) });
    }
  }

  const load = () =>
    run('status', async () => {
      const [config] = await Promise.all([getBrowserRelayConfig(), relay.refresh()]);
      if (!config) return;
      change({ config, port: String(config.port) });
      change({ exportFolder: findExportFolder(state.get()) });
    });

  /** The token that stands on the screen, else the stored one, which then stays hidden. */
  async function readToken(): Promise<string> {
    const token = state.get().revealedToken ?? (await revealBrowserRelayToken())?.pairToken;
    if (!token) throw new Error(t('toastBridgeUnavailable'));
    return token;
  }

  async function readPairingText(): Promise<string> {
    const pairing = await getBrowserRelayPairingInfo();
    if (pairing?.pairingText) return pairing.pairingText;
    const { host, port, wsUrl } = relay.status.get();
    return formatRelayPairingText({ host, port, wsUrl, pairToken: await readToken() });
  }

  return {
    state: readonlyType(state),
    status: computed([relay.status, state], withoutIdleErrors),

    start(): () => void {
      const stop = relay.follow();
      void load();
      return () => {
        stop();
        change({ revealedToken: null });
      };
    },

    load,
    typePort: (port: string) => change({ port, isPortSaved: false }),
    typeExportFolder: (exportFolder: string) => change({ exportFolder }),

    toggleToken: () =>
      state.get().revealedToken
        ? change({ revealedToken: null })
        : run('token', async () => change({ revealedToken: await readToken() })),

    copyToken: () =>
      run('token', async () => {
        await copyRelayText(await readToken());
        notify.success(t('toastCopyToken'));
      }),

    copyPairing: () =>
      run('token', async () => {
        await copyRelayText(await readPairingText());
        notify.success(t('toastCopyPairing'));
      }),

    rotateToken: () =>
      run('token', async () => {
        change({ config: await rotateBrowserRelayToken(), revealedToken: null });
        notify.success(t('toastRotateSuccess'));
      }),

    async savePort(): Promise<void> {
      const text = state.get().port.trim();
      const port = text === '' ? Number.NaN : Number(text);
      if (!validateRelayPort(port)) {
        notify.error(t('toastPortInvalid'));
        return;
      }
      await run('port', async () => {
        const config = await updateBrowserRelayPort(port);
        change({ config, port: String(config.port), isPortSaved: true });
        relay.assume({ port: config.port, wsUrl: config.wsUrl });
      });
    },

    /** Without a folder the extension goes where it always went. */
    exportExtension: () =>
      run(
        'export',
        async () => {
          const targetDir = state.get().exportFolder.trim();
          const exported = await exportBrowserRelayExtension(targetDir ? { targetDir } : {});
          change({ exported });
          if (!exported.ok) throw new Error(exported.error ?? '');
          const { config } = state.get();
          change({
            exportFolder: exported.targetDir,
            config: config && {
              ...config,
              lastExportDir: exported.targetDir,
              lastExportedAt: exported.exportedAt,
            },
          });
          notify.success(t('toastExportSuccess'), exported.targetDir);
        },
        t('toastExportError'),
      ),

    revealExportFolder: () =>
      run('export', async () => {
        const isShown = await revealBrowserRelayExtension(findExportFolder(state.get()));
        if (!isShown) throw new Error(getFolderMissingText());
      }),
  };
}

export type RelaySettings = ReturnType<typeof createRelaySettings>;
