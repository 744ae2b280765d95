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
    onDaemonReconnected: () => () => {},
  });
  store.spaceSettings.subscribe(() => {});
  const saved = await store.setYoloModeEnabled(true);
  answerLoad({ toolPolicy: null });
  await Promise.resolve();

  expect(sent).toEqual([{ toolPolicy: { ...DEFAULT_TOOL_POLICY, yoloModeEnabled: true } }]);
  expect(store.spaceSettings.get()).toBe(saved);
});

it('loads the settings once the daemon is there when it came after the window', async () => {
  const getSpaceSettings = vi
    .fn<() => Promise<SpaceSettings>>()
    .mockRejectedValueOnce(new Error('No daemon'))
    .mockResolvedValue({ experts: {} });
  const hooks: (() => void)[] = [];
  const store = createSpaceSettingsStore({
    ...alone(),
    getSpaceSettings,
    updateSpaceSettings: async () => ({}),
    onDaemonReconnected: (hook) => {
      hooks.push(hook);
      return () => {};
    },
  });
  store.spaceSettings.subscribe(() => {});
  await vi.waitFor(() => expect(getSpaceSettings).toHaveBeenCalledOnce());
  hooks[0]?.();
  await vi.waitFor(() => expect(store.spaceSettings.get()).toEqual({ experts: {} }));
  hooks[0]?.();
  expect(getSpaceSettings).toHaveBeenCalledTimes(2);
});

it('shows in every window what one of them has saved', async () => {
  let stored: SpaceSettings = {};
  const storage = createMemoryPageStorage();
  const open = (events: EventTarget) =>
    createSpaceSettingsStore({
      getSpaceSettings: async () => stored,
      updateSpaceSettings: async (updater) => (stored = { ...stored, ...updater(stored) }),
      onDaemonReconnected: () => () => {},
      storage,
      events,
    });
  const otherEvents = new EventTarget();
  const other = open(otherEvents);
  other.spaceSettings.subscribe(() => {});
  await vi.waitFor(() => expect(other.spaceSettings.get()).toEqual({}));

  await open(new EventTarget()).setYoloModeEnabled(true);
  const [key] = Object.keys(storage.all());
  otherEvents.dispatchEvent(Object.assign(new Event('storage'), { key }));
  await vi.waitFor(() => expect(other.spaceSettings.get()?.toolPolicy?.yoloModeEnabled).toBe(true));
});
