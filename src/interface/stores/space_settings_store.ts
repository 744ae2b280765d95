import { computed } from 'nanostores';
import type { Expert, SpaceSettings } from '../../shared/api/space_settings';
import {
  DEFAULT_TOOL_POLICY,
  getSpaceSettings,
  updateSpaceSettings,
} from '../data/space_settings_operations';
import { createLiveRead, type Sign, usualSigns } from './live_read';
import { onStoredElsewhere, pageEvents } from './page_events';
import { type PageStorage, pageStorage } from './page_storage';

/** Changes with each saving, so that the other windows hear of it. */
const SAVED_KEY = 'tessarin.space_settings_saved';

interface SpaceSettingsClient {
  getSpaceSettings(): Promise<SpaceSettings>;
  updateSpaceSettings(updater: (current: SpaceSettings) => SpaceSettings): Promise<SpaceSettings>;
  signs: readonly Sign[];
  storage: PageStorage;
  events: EventTarget;
}

export function createSpaceSettingsStore(client: SpaceSettingsClient) {
  // Whether tools run unasked, above all, must not differ from one window to the next.
  const onSavedElsewhere = (listener: () => void) => onStoredElsewhere(client.events, SAVED_KEY, listener);
  const settings = createLiveRead<SpaceSettings>(
    { zh: '空间设置', en: 'the settings of the space' },
    client.getSpaceSettings,
    [...client.signs, onSavedElsewhere],
  );

  /** Saves what the updater makes of the current settings and answers all settings as saved. */
  async function patchSpaceSettings(
    updater: (current: SpaceSettings) => SpaceSettings,
  ): Promise<SpaceSettings> {
    const saved = await client.updateSpaceSettings(updater);
    settings.set(saved);
    client.storage.write(SAVED_KEY, String(Date.now()));
    return saved;
  }

  const setYoloModeEnabled = (yoloModeEnabled: boolean): Promise<SpaceSettings> =>
    patchSpaceSettings(({ toolPolicy }) => ({
      toolPolicy: { ...(toolPolicy ?? DEFAULT_TOOL_POLICY), yoloModeEnabled },
    }));

  return {
    spaceSettingsRead: settings,
    spaceSettings: computed(settings.live, ({ value }) => value),
    patchSpaceSettings,
    setYoloModeEnabled,
  };
}

export const { spaceSettingsRead, spaceSettings, patchSpaceSettings, setYoloModeEnabled } =
  createSpaceSettingsStore({
    getSpaceSettings,
    updateSpaceSettings,
    signs: usualSigns,
    storage: pageStorage,
    events: pageEvents,
  });

const NO_EXPERTS: Readonly<Record<string, Expert>> = {};

/** The experts of the space, as any screen has read them. */
export const spaceExperts = computed(spaceSettingsRead.known, ({ value }) => value?.experts ?? NO_EXPERTS);

/** They have been saved. */
export function showExperts(experts: Record<string, Expert>): void {
  const { value } = spaceSettingsRead.known.get();
  if (value) spaceSettingsRead.set({ ...value, experts });
  else void spaceSettingsRead.read();
}
