import { getAppUpdateClientInfo } from '../../data/app_update_operations';
import { notify } from '../../design/notify';
import { bridgeEventChannels } from '../../stores/bridge_event_channels';
import { type PageStorage, pageStorage } from '../../stores/page_storage';
import { createScreenTexts } from '../../texts/screen_texts';

const SEEN_VERSION_KEY = 'tessarin.seenVersion';
/** By then a window that moves to a new interface has gone, and tells of the version from there. */
const MOVING_MS = 2000;

const { getTexts } = createScreenTexts({
  'zh-CN': { updated: (version: string) => `tessarin 现已运行版本 ${version}。` },
  'en-US': { updated: (version: string) => `tessarin now runs version ${version}.` },
});

/** Says once that there is another version than the last time. */
export async function tellOfNewVersion(
  storage: PageStorage = pageStorage,
  getClientInfo: () => Promise<{ version: string }> = getAppUpdateClientInfo,
): Promise<void> {
  const info = await getClientInfo().catch(() => undefined);
  const seen = storage.read(SEEN_VERSION_KEY);
  if (!info || info.version === seen) return;
  storage.write(SEEN_VERSION_KEY, info.version);
  if (seen) notify.success(getTexts().updated(info.version));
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
