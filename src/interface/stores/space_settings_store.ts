import { atom, readonlyType } from 'nanostores';
import type { SpaceSettings } from '../../shared/api/space_settings';
import {
  DEFAULT_TOOL_POLICY,
  getSpaceSettings,
  updateSpaceSettings,
} from '../data/space_settings_operations';
import { onDaemonReconnected } from './daemon_status_store';
import { warnInDebugMode } from './debug_mode';
import { createRuns } from './latest_run';
import { createLazyStore } from './lazy_store';
import { onStoredElsewhere, pageEvents } from './page_events';
import { type PageStorage, pageStorage } from './page_storage';
import { createReadRepeats } from './read_repeats';

/** Changes with each saving, so that the other windows hear of it. */
const SAVED_KEY = 'tessarin.space_settings_saved';

interface SpaceSettingsClient {
  getSpaceSettings(): Promise<SpaceSettings>;
  updateSpaceSettings(updater: (current: SpaceSettings) => SpaceSettings): Promise<SpaceSettings>;
  onDaemonReconnected(hook: () => void): () => void;
  storage: PageStorage;
  events: EventTarget;
}

export function createSpaceSettingsStore(client: SpaceSettingsClient) {
  const startLoad = createRuns();

  async function load(): Promise<void> {
    const isLatest = startLoad();
    try {
      const settings = await client.getSpaceSettings();
      if (!isLatest()) return;
      repeats.end();
      spaceSettings.set(settings);
    } catch (error) {
      warnInDebugMode('[app] space settings load failed', error);
      if (isLatest()) repeats.noteFailure();
    }
  }

  const loadFirst = () => {
    if (spaceSettings.get() === null) load();
  };

  const spaceSettings = createLazyStore(atom<SpaceSettings | null>(null), () => {
    load();
    // The daemon may start later than the window.
    return client.onDaemonReconnected(loadFirst);
  });
  const repeats = createReadRepeats(spaceSettings, load);

  // Whether tools run unasked, above all, must not differ from one window to the next.
  onStoredElsewhere(client.events, SAVED_KEY, () => {
    if (spaceSettings.get() !== null) load();
  });

  /** Saves what the updater makes of the current settings and answers all settings as saved. */
  async function patchSpaceSettings(
    updater: (current: SpaceSettings) => SpaceSettings,
  ): Promise<SpaceSettings> {
    const saved = await client.updateSpaceSettings(updater);
    // What is still being read is older.
    startLoad();
    repeats.end();
    spaceSettings.set(saved);
    client.storage.write(SAVED_KEY, String(Date.now()));
    return saved;
  }

  const setYoloModeEnabled = (yoloModeEnabled: boolean): Promise<SpaceSettings> =>
    patchSpaceSettings(({ toolPolicy }) => ({
      toolPolicy: { ...(toolPolicy ?? DEFAULT_TOOL_POLICY), yoloModeEnabled },
    }));

  return { spaceSettings: readonlyType(spaceSettings), patchSpaceSettings, setYoloModeEnabled };
}

export const { spaceSettings, patchSpaceSettings, setYoloModeEnabled } = createSpaceSettingsStore({
  getSpaceSettings,
  updateSpaceSettings,
  onDaemonReconnected,
  storage: pageStorage,
  events: pageEvents,
});
