/*
 * Runs the preferences store together with the assistant's name store, as one window has them,
 * against a fake host. The storage is handed in, so a test can open window after window on it to
 * play a restart, or two at once. The host answers asynchronously, so tests wait for its effects
 * instead of expecting them right after the start.
 */
import { expect, it, vi } from 'vitest';
import type { UserPreferences } from '../../shared/api/user_preferences';
import { createAssistantNameStore } from './assistant_name_store';
import { createPageStorage } from './page_storage';
import { MemoryStorage } from './testing/memory_storage';
import { createUserPreferencesStore, type UserPreferencesClient } from './user_preferences_store';

const NAME_KEY = 'tessarin.assistant.custom_name';
const PREFERENCES_KEY = 'tessarin.user.preferences';

/** A window's two stores; several windows can share the storage. */
function openWindow(storage: MemoryStorage, client: Partial<UserPreferencesClient> = {}) {
  // Each window has events of its own. What one writes reaches another only when the test calls
  // hearOf with the key.
  const events = new EventTarget();
  const guarded = createPageStorage(() => storage);
  const assistantName = createAssistantNameStore(guarded, events);
  // A test that hands in its own setUserPreferences replaces this one in the client, and the
  // returned mock then stays uncalled.
  const setUserPreferences = vi.fn(async (_preferences: UserPreferences) => true);
  const preferences = createUserPreferencesStore({
    storage: guarded,
    events,
    assistantName,
    client: { getUserPreferences: async () => ({}), setUserPreferences, ...client },
  });
  preferences.start();
  const hearOf = (key: string) => events.dispatchEvent(Object.assign(new Event('storage'), { key }));
  return { assistantName, preferences, setUserPreferences, hearOf };
}

it('takes over the values of earlier versions and gives them to a host that has none', async () => {
  const storage = new MemoryStorage({ 'tessarin.user.nickname': 'Ada', 'tessarin.user.avatar': 'dragon' });
  const { setUserPreferences } = openWindow(storage);
  const record = { nickname: 'Ada', avatar: 'default', assistantName: '' };
  // The record is there as soon as the window has opened, before the host has answered. The
  // nickname is taken over, while the avatar dragon becomes default.
  expect(JSON.parse(storage.getItem(PREFERENCES_KEY) ?? '')).toEqual(record);
  await vi.waitFor(() => expect(setUserPreferences).toHaveBeenCalledWith(record));
});

it("prefers the host's values at start", async () => {
  const storage = new MemoryStorage({ [PREFERENCES_KEY]: '{"nickname":"Ada","avatar":"robot"}' });
  const { preferences, assistantName } = openWindow(storage, {
    getUserPreferences: async () => ({ avatar: 'dragon', assistantName: 'Tess' }),
  });
  await vi.waitFor(() => expect(assistantName.getCustomName()).toBe('Tess'));
  // The two records are merged field by field: the host names no nickname, so Ada stays, and its
  // avatar dragon doesn't replace robot.
  expect(preferences.getPreferences()).toEqual({ nickname: 'Ada', avatar: 'robot', assistantName: 'Tess' });
});

it('gives the host at the next start what it could not store', async () => {
  const storage = new MemoryStorage();
  // The host refuses the change, so Bo has to be remembered in the storage as not yet handed over.
  const { preferences } = openWindow(storage, { setUserPreferences: async () => false });
  await preferences.updatePreferences({ nickname: 'Bo' });
  const getUserPreferences = async () => ({ nickname: 'Ada' });
  const next = openWindow(storage, { getUserPreferences });
  await vi.waitFor(() => expect(next.setUserPreferences).toHaveBeenCalledOnce());
  expect(next.preferences.getPreferences().nickname).toBe('Bo');
  // The second window has handed Bo over, so nothing is waiting any more and the host's Ada counts
  // again.
  const last = openWindow(storage, { getUserPreferences });
  await vi.waitFor(() => expect(last.preferences.getPreferences().nickname).toBe('Ada'));
});

it("keeps a change made while the host's answer is on its way", async () => {
  let answer: (held: UserPreferences) => void = () => {};
  // The promise runs its callback at once, so answer is the real resolver before the window opens.
  const held = new Promise<UserPreferences>((resolve) => (answer = resolve));
  const { preferences } = openWindow(new MemoryStorage(), { getUserPreferences: () => held });
  const seen: string[] = [];
  preferences.subscribe(({ nickname }) => seen.push(nickname));
  const updated = await preferences.updatePreferences({ nickname: ' Bo ' });
  answer({ nickname: 'Ada' });
  await held;
  expect(updated).toEqual({ nickname: 'Bo', avatar: 'default', assistantName: '' });
  // The first value comes from subscribing, before any change. Ada, which arrives after Bo was
  // set, must not show up.
  expect(seen).toEqual(['Tessiby', 'Bo']);
});

it('shares the names of one window with the others', async () => {
  const storage = new MemoryStorage();
  const first = openWindow(storage);
  const second = openWindow(storage);
  // The cut at 20 code units would leave half of the last character.
  await first.preferences.updatePreferences({ assistantName: `${'a'.repeat(19)}🦊` });
  const seen: string[] = [];
  // This listener comes first and throws, to show that the one after it is called all the same.
  second.assistantName.subscribe(() => {
    throw new Error('broken');
  });
  second.assistantName.subscribe((name) => seen.push(name));
  // The name has a key of its own besides the record, so the other window hears of both. The
  // listener still sees the new name only once.
  second.hearOf(NAME_KEY);
  second.hearOf(PREFERENCES_KEY);
  await second.preferences.updatePreferences({ nickname: 'Bo' });

  const assistantName = 'a'.repeat(19);
  expect(seen).toEqual(['', assistantName]);
  // The second window changes only the nickname, but sends the whole record, with the name that
  // the first one has set.
  expect(second.setUserPreferences).toHaveBeenLastCalledWith({
    nickname: 'Bo',
    avatar: 'default',
    assistantName,
  });
  // A name of nothing but spaces counts as none: its key is removed, and the effective name is the
  // fallback handed in.
  expect(second.assistantName.setCustomName('  ')).toBe('');
  expect(storage.getItem(NAME_KEY)).toBeNull();
  expect(second.assistantName.getEffectiveName('Assistant')).toBe('Assistant');
});
