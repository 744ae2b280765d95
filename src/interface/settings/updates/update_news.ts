import type { AppUpdateClientInfo } from '../../../shared/api/app_update_records';
import { getAppUpdateClientInfo } from '../../data/app_update_operations';
import { notify } from '../../design/notify';
import { bridgeEventChannels } from '../../stores/bridge_event_channels';
import { type PageStorage, pageStorage } from '../../stores/page_storage';
import { createScreenTexts } from '../../texts/screen_texts';

const SEEN_VERSION_KEY = 'tessarin.seenVersion';
const SEEN_FAILED_VERSION_KEY = 'tessarin.seenFailedVersion';
/** By then a window that moves to a new interface has gone, and tells of the version from there. */
const MOVING_MS = 2000;

const { getTexts } = createScreenTexts({
  'zh-CN': {
    updated: (version: string) => `tessarin 现已运行版本 ${version}。`,
    wentBack: (failed: string, version: string) =>
      `版本 ${failed} 未能启动，tessarin 已恢复到版本 ${version}。该更新不会再次安装。`,
  },
  'en-US': {
    updated: (version: string) => `tessarin now runs version ${version}.`,
    wentBack: (failed: string, version: string) =>
      `Version ${failed} didn’t start, so tessarin went back to version ${version}. That update won’t be installed again.`,
  },
});

/** Says once that there is another version than the last time, or that one didn't start. */
export async function tellOfNewVersion(
  storage: PageStorage = pageStorage,
  getClientInfo: () => Promise<
    Pick<AppUpdateClientInfo, 'version' | 'failedVersion'>
  > = getAppUpdateClientInfo,
): Promise<void> {
  const info = await getClientInfo().catch(() => undefined);
  if (!info) return;
  const { version, failedVersion } = info;
  const seen = storage.read(SEEN_VERSION_KEY);
  if (version !== seen) storage.write(SEEN_VERSION_KEY, version);
  if (failedVersion && failedVersion !== storage.read(SEEN_FAILED_VERSION_KEY)) {
    storage.write(SEEN_FAILED_VERSION_KEY, failedVersion);
    notify.lasting(getTexts().wentBack(failedVersion, version));
  } else if (seen && version !== seen) notify.success(getTexts().updated(version));
}

/** For as long as the window lives. */
export function startUpdateNews(): void {
  const channels = bridgeEventChannels;
  // A channel keeps its last event only while somebody listens, and the settings may open much later.
  for (const channel of [
    channels.appUpdateStartupResult,
    channels.appUpdateAvailable,
    channels.appUpdateDownloaded,
  ])
    channel.subscribe(() => {});
  channels.appUpdateApplied.on(() => setTimeout(tellOfNewVersion, MOVING_MS));
  void tellOfNewVersion();
}
