import type { Expert, SpaceSettings, ToolPolicy } from '../../shared/api/space_settings';
import { inLocale } from '../texts/bilingual_text';
import { isDesktopBridgeAvailable, plainSnapshot } from './bridge_access';
import { bridgeUnavailable, refusal, requireRequest } from './bridge_operation';
import { withOwnChanges } from './own_changes';
import { getPage } from './page';
import { changeOf, createFlights, withSingleFlightTimeout } from './shared_reads';

/** For a space that has no policy of its own yet. */
export const DEFAULT_TOOL_POLICY: Readonly<ToolPolicy> = {
  yoloModeEnabled: false,
  disabledTools: [],
  webSearchBackendPriority: ['codex', 'grok', 'kimi', 'tavily', 'exa'],
};

const settingsReads = createFlights<SpaceSettings>();

export async function getSpaceSettings(): Promise<SpaceSettings> {
  return withSingleFlightTimeout(settingsReads, 'getSpaceSettings', () =>
    requireRequest('getSpaceSettings')(),
  );
}

/** Takes only the members that change; answers all settings as saved. */
export async function saveSpaceSettings(patch: SpaceSettings): Promise<SpaceSettings> {
  if (!isDesktopBridgeAvailable()) return bridgeUnavailable('saveSpaceSettings');
  const save = requireRequest(
    'saveSpaceSettings',
    refusal('saveSpaceSettings is not implemented by current bridge.'),
  );
  return changeOf(settingsReads, save(plainSnapshot(patch)));
}

let lastUpdate: Promise<unknown> = Promise.resolve();

/** The windows share their locks: between the read and the save of one, no other changes anything. */
const withoutOtherWindows = <Answer>(change: () => Promise<Answer>): Promise<Answer> =>
  getPage()
    ?.navigator.locks?.request('tessarin.space-settings', change)
    .catch((error) => {
      // Pages that may store nothing get no locks, either.
      if (error instanceof DOMException && error.name === 'SecurityError') return change();
      throw error;
    }) ?? change();

/** Changes the settings on the ground of what they are; one update waits for the other. */
export function updateSpaceSettings(
  updater: (current: SpaceSettings) => SpaceSettings,
): Promise<SpaceSettings> {
  const update = lastUpdate.then(() =>
    withoutOtherWindows(async () => {
      const current = await requireRequest('getSpaceSettings')();
      return saveSpaceSettings(updater(current));
    }),
  );
  lastUpdate = update.catch(() => {});
  return update;
}

export async function getExperts(): Promise<Record<string, Expert>> {
  return (await getSpaceSettings()).experts ?? {};
}

/** Answers every expert of the space. Of one that was opened for editing, only what has changed since is saved. */
export async function saveExpert(
  expertId: string,
  expert: Expert,
  opened?: Expert,
): Promise<Record<string, Expert>> {
  const name = expert.name.trim();
  if (name === '') throw new Error(inLocale({ zh: '专家名称不能为空。', en: 'The expert needs a name.' }));
  const own = { name, duty: expert.duty };
  const saved = await updateSpaceSettings(({ experts }) => {
    const latest = experts?.[expertId];
    return {
      experts: { ...experts, [expertId]: latest && opened ? withOwnChanges(latest, opened, own) : own },
    };
  });
  return saved.experts ?? {};
}
