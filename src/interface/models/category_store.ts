import { atom, readonlyType } from 'nanostores';
import type {
  CategorySettings,
  CategorySettingsAnswer,
  SaveCategorySettingsInput,
} from '../../shared/api/category_settings';
import { messageOf } from '../../shared/api/failure';
import type { CategoryModelCatalog, ModelCategory } from '../../shared/api/model_records';
import type { ProviderRecord } from '../../shared/api/provider_records';
import type { SpaceSettings } from '../../shared/api/space_settings';
import { formatErrorMessage } from '../design/notify';
import { changerOf } from '../stores/change_state';
import { createRuns } from '../stores/latest_run';
import { createReadRepeats } from '../stores/read_repeats';
import type { FormatMessage } from '../texts/message_formatter';
import { isNamed, type ModelSupply } from './candidate_pool';
import {
  type CategoryContent,
  type CategoryDefaults,
  isDraft,
  readCategoryContent,
  readDefaults,
  readKeptContent,
  resolveDefaults,
  serializeGroups,
} from './model_groups';
import { isCompleteIdentity } from './model_identity';
import { getModelsTexts } from './models_texts';
import { type CategoryWrite, verifyReadBack } from './saved_settings_check';

const SAVED_SHOWS_MS = 2000;

export interface CategoryState extends CategoryContent, CategoryDefaults, ModelSupply {
  /** As stored. Nothing can be edited before it has been read: a save would replace what nobody has seen. */
  record: CategorySettings | null;
  isLoading: boolean;
  /** Something that the screen needs has never been read. */
  hasReadFailed: boolean;
  saveStatus: 'idle' | 'saving' | 'saved' | 'error';
}

export interface CategoryClient {
  getCategoryModelCatalog(input: { category: string }): Promise<CategoryModelCatalog>;
  getCategorySettings(input: { category: string }): Promise<CategorySettingsAnswer>;
  saveCategorySettings(input: SaveCategorySettingsInput): Promise<CategorySettingsAnswer>;
  getSpaceSettings(): Promise<SpaceSettings>;
  getProviderDetails(): Promise<ProviderRecord[]>;
  broadcastCategorySettingsChanged(category: string): void;
  notify: Record<'success' | 'error' | 'info', (message: string) => unknown>;
  formatMessage: FormatMessage;
}

/** The groups as the user has edited them, and those that are still stored though they were deleted here. */
function withUndeleted(groups: CategoryState['groups'], record?: CategorySettings): CategoryState['groups'] {
  return readCategoryContent(record?.primaries).groups.reduce(
    (all, stored, index) => (all.some(({ id }) => id === stored.id) ? all : all.toSpliced(index, 0, stored)),
    groups,
  );
}

/** The models of one category: reads them, and writes each change at once. */
export function createCategoryStore(category: ModelCategory, client: CategoryClient) {
  const state = atom<CategoryState>({
    record: null,
    groups: [],
    keptPrimaries: [],
    unresolvedPrimaries: [],
    defaultPrimary: null,
    defaultGroupId: null,
    catalog: [],
    providers: [],
    isLoading: false,
    hasReadFailed: false,
    saveStatus: 'idle',
  });
  const set = changerOf(state);

  const startLoad = createRuns();
  const repeats = createReadRepeats(state, () => load({ isQuiet: true }));
  let runningLoad: Promise<void> | null = null;
  let isKnown = false;
  /** Counts what makes settings outdated that are being read. */
  let changes = 0;
  let pending: CategoryWrite | null = null;
  let isWriting = false;
  let run = Promise.resolve(true);
  let savedTimer: ReturnType<typeof setTimeout> | undefined;

  async function readRecord(): Promise<CategorySettings | null> {
    const own = await client.getCategorySettings({ category }).catch(() => null);
    if (own?.categories?.[category]) return own.categories[category];
    const space = await client.getSpaceSettings().catch(() => null);
    return space?.categories?.[category] ?? (own ? {} : null);
  }

  /** The user's drafts, and names that aren't saved yet, outlive the stored settings. */
  function showRecord(record: CategorySettings): void {
    const { groups: known } = state.get();
    const content = readCategoryContent(record.primaries);
    const drafts = known.filter(
      (group) => isDraft(group) && !content.groups.some(({ id }) => id === group.id),
    );
    const stored = content.groups.map((group) => {
      const before = known.find(({ id }) => id === group.id);
      return before && before.name !== before.committedName ? { ...group, name: before.name } : group;
    });
    set({ record, ...content, groups: [...drafts, ...stored], ...readDefaults(record) });
  }

  async function read(isQuiet: boolean): Promise<void> {
    const isLatest = startLoad();
    const changesBefore = changes;
    if (!isQuiet) set({ isLoading: true, hasReadFailed: false });
    const [catalog, record, providers] = await Promise.all([
      client.getCategoryModelCatalog({ category }).catch(() => null),
      readRecord(),
      client.getProviderDetails().catch(() => null),
    ]);
    if (!isLatest()) return;
    runningLoad = null;
    const isComplete = catalog !== null && record !== null && providers !== null;
    if (isComplete) repeats.end();
    else repeats.noteFailure();
    isKnown ||= isComplete;
    set({
      // A list that couldn't be read stays as it was.
      ...(catalog && { catalog: catalog.items?.filter(isNamed) ?? [] }),
      ...(providers && { providers }),
      hasReadFailed: !isKnown,
      isLoading: false,
    });
    if (record && changes === changesBefore && !isWriting) showRecord(record);
  }

  async function write(payload: CategoryWrite): Promise<void> {
    const answer = await client.saveCategorySettings({ category, ...payload });
    changes += 1;
    const readBack = await client.getCategorySettings({ category }).catch(() => null);
    const record = readBack?.categories?.[category] ?? answer.categories?.[category];
    verifyReadBack(payload, record);
    const { groups } = state.get();
    set({
      record: record ?? null,
      ...(record?.primaries && readKeptContent(record.primaries, groups)),
      // Otherwise a newer choice already shows.
      ...(!pending && {
        defaultPrimary: record?.defaultPrimary ?? null,
        defaultGroupId: record?.defaultGroupId ?? null,
      }),
      saveStatus: pending ? 'saving' : 'saved',
    });
    client.broadcastCategorySettingsChanged(category);
  }

  /** Answers whether everything has been saved. */
  async function writePending(before: CategoryDefaults): Promise<boolean> {
    isWriting = true;
    clearTimeout(savedTimer);
    set({ saveStatus: 'saving' });
    try {
      while (pending) {
        const payload = pending;
        pending = null;
        await write(payload);
      }
    } catch (failure) {
      pending = null;
      console.error('[ModelsSection.triggerAutoSave] saveCategorySettings failed:', messageOf(failure));
      set({ saveStatus: 'error' });
      client.notify.error(
        formatErrorMessage(failure, client.formatMessage('settings.space.saveSettingsFailed')),
      );
      const stored = await client.getCategorySettings({ category }).catch(() => null);
      if (pending) return writePending(before); // Begun while the failed one was being looked into.
      const record = stored?.categories?.[category];
      const { defaultPrimary = null, defaultGroupId = null } = record ?? before;
      set({ defaultPrimary, defaultGroupId, groups: withUndeleted(state.get().groups, record) });
      isWriting = false;
      return false;
    }
    isWriting = false;
    savedTimer = setTimeout(() => set({ saveStatus: 'idle' }), SAVED_SHOWS_MS);
    return true;
  }

  /** Callers share a running load, unless what it reads may be outdated. A quiet one leaves the page as it is. */
  function load({ isFresh = false, isQuiet = false } = {}): Promise<void> {
    if (!runningLoad || isFresh) runningLoad = read(isQuiet);
    return runningLoad;
  }

  return {
    category,
    state: readonlyType(state),
    set,
    load,

    /**
     * Writes the defaults, and the groups as they show when these have changed. While a write runs the next one
     * waits, and takes in what comes after it. Answers whether everything has been saved.
     */
    async triggerAutoSave(
      defaults: CategoryDefaults,
      { withGroups, voice }: { withGroups: boolean; voice?: string },
    ): Promise<boolean> {
      if (!state.get().record) return false;
      if (defaults.defaultPrimary && !isCompleteIdentity(defaults.defaultPrimary)) {
        client.notify.error(getModelsTexts().incompleteModel);
        return false;
      }
      const { groups, keptPrimaries, defaultPrimary, defaultGroupId } = state.get();
      const primaries = serializeGroups(groups, keptPrimaries);
      const resolved = resolveDefaults(primaries, defaults);
      pending = {
        ...resolved,
        ...((withGroups || pending?.primaries) && { primaries }),
        ...((voice ?? pending?.voice) !== undefined && { voice: voice ?? pending?.voice }),
      };
      changes += 1;
      set(resolved);
      if (!isWriting) run = writePending({ defaultPrimary, defaultGroupId });
      return run;
    },

    stop(): void {
      clearTimeout(savedTimer);
    },
  };
}
