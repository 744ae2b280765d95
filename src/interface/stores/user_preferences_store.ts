import { atom, readonlyType } from 'nanostores';
import { parseRecord, recordOf } from '../../shared/api/json_record';
import type { UserPreferences } from '../../shared/api/user_preferences';
import { limitText } from '../../shared/limited_text';
import { getUserPreferences, setUserPreferences } from '../data/user_preferences_operations';
import { type AssistantNameStore, assistantNameStore, MAX_NAME_LENGTH } from './assistant_name_store';
import { guardListener } from './guarded_listener';
import { onStoredElsewhere, pageEvents } from './page_events';
import { type PageStorage, pageStorage } from './page_storage';

const STORAGE_KEY = 'tessarin.user.preferences';
/** There while the host lacks what the page has stored: its record is the newer one then. */
const UNSENT_KEY = 'tessarin.user.preferences.unsent';
/** Keys of earlier versions for the same values. */
const EARLIER_NICKNAME_KEY = 'tessarin.user.nickname';
const EARLIER_AVATAR_KEY = 'tessarin.user.avatar';
const DEFAULT_NICKNAME = 'Tessiby';

export const AVATARS = ['default', 'robot', 'sparkle', 'terminal', 'coffee'] as const;
export type Avatar = (typeof AVATARS)[number];

/** The preferences as the screens see them: always complete. */
type KnownPreferences = Readonly<{ nickname: string; avatar: Avatar; assistantName: string }>;

export interface UserPreferencesClient {
  /** An empty record when the host has none. */
  getUserPreferences(): Promise<UserPreferences>;
  setUserPreferences(preferences: UserPreferences): Promise<boolean>;
}

/** The current preferences with those of the given values that are valid. */
function mergePreferences(
  current: KnownPreferences,
  given: Readonly<Record<string, unknown>>,
  toText = (text: string) => text,
): KnownPreferences {
  const pickText = (value: unknown, known: string) =>
    typeof value === 'string' ? limitText(toText(value), MAX_NAME_LENGTH) : known;
  return {
    nickname: pickText(given.nickname, current.nickname),
    avatar: AVATARS.find((avatar) => avatar === given.avatar) ?? current.avatar,
    assistantName: pickText(given.assistantName, current.assistantName),
  };
}

interface UserPreferencesSurroundings {
  storage: PageStorage;
  events: EventTarget;
  assistantName: AssistantNameStore;
  client: UserPreferencesClient;
}

/** The user's preferences, kept by the host for every window and mirrored in the page's storage. */
export function createUserPreferencesStore({
  storage,
  events,
  assistantName,
  client,
}: UserPreferencesSurroundings) {
  const writeStored = (record: KnownPreferences) => storage.write(STORAGE_KEY, JSON.stringify(record));

  function readStored(): KnownPreferences {
    const defaults: KnownPreferences = {
      nickname: DEFAULT_NICKNAME,
      avatar: 'default',
      assistantName: assistantName.getCustomName(),
    };
    const stored = storage.read(STORAGE_KEY);
    if (stored !== null) return mergePreferences(defaults, recordOf(parseRecord(stored)));
    const earlier = mergePreferences(defaults, {
      nickname: storage.read(EARLIER_NICKNAME_KEY),
      avatar: storage.read(EARLIER_AVATAR_KEY),
    });
    writeStored(earlier);
    return earlier;
  }

  const preferences = atom(readStored());

  /** Sends the record to the host; one that it can't store goes out again with the next change or start. */
  async function send(record: KnownPreferences): Promise<void> {
    const isStored = await client.setUserPreferences(record).catch(() => false);
    if (isStored) storage.remove(UNSENT_KEY);
    else storage.write(UNSENT_KEY, 'true');
  }

  /** Exchanges the records once; a change made while the host's answer is on its way wins over it. */
  async function exchangeWithHost(): Promise<void> {
    const atStart = preferences.get();
    const held = await client.getUserPreferences();
    if (preferences.get() !== atStart) return;
    if (Object.keys(held).length === 0 || storage.read(UNSENT_KEY) !== null) {
      await send(atStart);
      return;
    }
    const merged = mergePreferences(atStart, held);
    writeStored(merged);
    preferences.set(merged);
    if (merged.assistantName !== assistantName.getCustomName()) {
      assistantName.setCustomName(merged.assistantName);
    }
  }

  // Each window sends whole records to the host, so an old one here would undo what another window changed.
  onStoredElsewhere(events, STORAGE_KEY, () => {
    const stored = parseRecord(storage.read(STORAGE_KEY) ?? '');
    if (stored) preferences.set(mergePreferences(preferences.get(), stored));
  });
  return {
    /** For components. */
    preferences: readonlyType(preferences),

    /** Brings page and host together; without the host, what the page itself has stored stays in force. */
    start(): void {
      exchangeWithHost().catch(() => {});
    },

    getPreferences: (): KnownPreferences => ({ ...preferences.get() }),

    async updatePreferences(changes: Partial<KnownPreferences>): Promise<KnownPreferences> {
      const updated = mergePreferences(preferences.get(), changes, (text) => text.trim());
      writeStored(updated);
      if (changes.assistantName !== undefined) assistantName.setCustomName(updated.assistantName);
      const sent = send(updated);
      preferences.set(updated);
      await sent;
      return { ...updated };
    },

    /** Calls the listener at once and at each change. */
    subscribe(listener: (preferences: KnownPreferences) => void): () => void {
      const guarded = guardListener(listener);
      return preferences.subscribe((value) => guarded({ ...value }));
    },

    notify: () => preferences.notify(),
  };
}

export const userPreferences = createUserPreferencesStore({
  storage: pageStorage,
  events: pageEvents,
  assistantName: assistantNameStore,
  client: { getUserPreferences, setUserPreferences },
});
if (typeof window !== 'undefined') Object.assign(window, { __userPreferencesStore: userPreferences });
