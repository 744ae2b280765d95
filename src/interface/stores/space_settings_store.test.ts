/*
 * Takes stores with scripted clients through the moments when a reading and a saving cross or a
 * reading fails. Where the order matters, answers are held back and given by hand: a first answer
 * that comes late, and the readings that follow two quick savings in another window.
 */
import { expect, it, vi } from 'vitest';
import type { SpaceSettings } from '../../shared/api/space_settings';
import { DEFAULT_TOOL_POLICY } from '../data/space_settings_operations';
import { createSpaceSettingsStore } from './space_settings_store';
import { createMemoryPageStorage } from './testing/memory_storage';

const alone = () => ({ storage: createMemoryPageStorage(), events: new EventTarget() });

it('keeps what was saved while the first load was on its way', async () => {
  let answerLoad: (settings: SpaceSettings) => void = () => {};
  const sent: SpaceSettings[] = [];
  const store = createSpaceSettingsStore({
    ...alone(),
    getSpaceSettings: () => new Promise((resolve) => (answerLoad = resolve)),
    updateSpaceSettings: async (updater) => {
      sent.push(updater({ experts: {} }));
      return { experts: {}, ...sent[0] };
    },
    signs: [],
  });
  store.spaceSettings.subscribe(() => {});
  const saved = await store.setYoloModeEnabled(true);
  // This answer was asked for before the saving and would undo it if it were taken.
  answerLoad({ toolPolicy: null });
  await Promise.resolve();

  expect(sent).toEqual([{ toolPolicy: { ...DEFAULT_TOOL_POLICY, yoloModeEnabled: true } }]);
  // The very object that the saving answered, not just an equal one.
  expect(store.spaceSettings.get()).toBe(saved);
});

it('loads the settings once the daemon is there when it came after the window', async () => {
  const getSpaceSettings = vi
    .fn<() => Promise<SpaceSettings>>()
    .mockRejectedValueOnce(new Error('No daemon'))
    .mockResolvedValue({ experts: {} });
  const hooks: (() => unknown)[] = [];
  const store = createSpaceSettingsStore({
    ...alone(),
    getSpaceSettings,
    updateSpaceSettings: async () => ({}),
    signs: [
      (hook) => {
        hooks.push(hook);
        return () => {};
      },
    ],
  });
  store.spaceSettings.subscribe(() => {});
  await vi.waitFor(() => expect(getSpaceSettings).toHaveBeenCalledOnce());
  // Firing the sign stands for the daemon's arrival and must lead to a second reading, which the
  // mock answers.
  hooks[0]?.();
  await vi.waitFor(() => expect(store.spaceSettings.get()).toEqual({ experts: {} }));
});

it('shows in every window what one of them has saved, also when it saves again at once or the first reading fails', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const storage = createMemoryPageStorage();
  const events = new EventTarget();
  // One resolver for each reading, in order: answers[1] belongs to the second. If a reading never
  // began, the ?. below would pass over it, and only the final comparison would tell.
  const answers: ((answer: SpaceSettings | Promise<never>) => void)[] = [];
  const client = {
    getSpaceSettings: () => new Promise<SpaceSettings>((resolve) => answers.push(resolve)),
    updateSpaceSettings: async (updater: (current: SpaceSettings) => SpaceSettings) => updater({}),
    signs: [],
    storage,
  };
  const { spaceSettings } = createSpaceSettingsStore({ ...client, events });
  spaceSettings.subscribe(() => {});
  answers[0]?.({});
  await vi.waitFor(() => expect(spaceSettings.get()).toEqual({}));

  // Shares the storage but not the events, as another window would: the first store hears of these
  // savings through the event sent below.
  const other = createSpaceSettingsStore({ ...client, events: new EventTarget() });
  const saveElsewhere = async (isOn: boolean) => {
    await other.setYoloModeEnabled(isOn);
    const [key] = Object.keys(storage.all());
    events.dispatchEvent(Object.assign(new Event('storage'), { key }));
  };
  const yolo = (yoloModeEnabled: boolean) => ({ toolPolicy: { ...DEFAULT_TOOL_POLICY, yoloModeEnabled } });
  await saveElsewhere(true);
  // Comes while the reading for the first saving is on its way, whose answer is out of date by
  // then.
  await saveElsewhere(false);
  answers[1]?.(yolo(true));
  await vi.advanceTimersByTimeAsync(0);
  answers[2]?.(Promise.reject(new Error('Busy')));
  // Long enough for another try after the failed reading, the one that answers[3] belongs to.
  await vi.advanceTimersByTimeAsync(5000);
  answers[3]?.(yolo(false));
  await vi.advanceTimersByTimeAsync(0);
  expect(spaceSettings.get()).toEqual(yolo(false));
  vi.useRealTimers();
});
