/*
 * Checks what the interface can observe about its bridge calls, and which bridge it gets. Each
 * test puts a scripted bridge or a test page in place and then goes through `getBridge`, so that
 * the calls pass through the wrapped members and not the scripted functions themselves.
 */
import { expect, it, vi } from 'vitest';
import { getBridge } from './bridge_access';
import { type BridgeCallTiming, subscribeBridgeCallTimings } from './bridge_call_timings';
import { setPage } from './page';
import { createTestPage, scriptBridge } from './testing/scripted_bridge';
import { onUnannouncedChange } from './unannounced_changes';

it('times the calls that say something, and only while somebody listens', async () => {
  scriptBridge({
    listSessions: async () => [],
    getSessionHistory: async () => {
      throw new Error('History is gone');
    },
    listBrowserProxies: async () => ({ presets: [], defaultPresetId: null }),
    getDaemonStatus: async () => ({ state: 'connected', daemonUrl: '', error: null, daemonInfo: null }),
  });
  const bridge = getBridge();
  // Nobody listens yet, so this call must leave no entry.
  await bridge?.listSessions?.({ projectId: 'p' });

  const timings: Omit<BridgeCallTiming, 'durationMs'>[] = [];
  // Subscribed first and throwing at every call: the listener after it must still be told, and the
  // calls must still answer.
  const removeBroken = subscribeBridgeCallTimings(() => {
    throw new Error('broken');
  });
  // The duration differs from run to run and is left out of the comparison.
  const remove = subscribeBridgeCallTimings(({ durationMs, ...timing }) => timings.push(timing));
  await bridge?.listSessions?.({ projectId: 'p' });
  await expect(bridge?.getSessionHistory?.({ projectId: 'p', sessionId: 's' })).rejects.toThrow(
    'History is gone',
  );
  await bridge?.listBrowserProxies?.();
  await bridge?.getDaemonStatus?.();
  bridge?.onChatStreamEvent?.(() => {})();
  remove();
  removeBroken();
  await bridge?.listSessions?.({ projectId: 'p' });

  // `getDaemonStatus` is one of the untimed methods, members beginning with `on` are not timed
  // either, and the last `listSessions` comes after both listeners have gone.
  expect(timings).toEqual([
    { method: 'listSessions', category: 'daemon', ok: true },
    { method: 'getSessionHistory', category: 'daemon', ok: false },
    { method: 'listBrowserProxies', category: 'bridge', ok: true },
  ]);
});

it('tells of changes that the daemon has made and announces to nobody', async () => {
  let schedules = 1;
  scriptBridge({
    listTeamSchedules: async () => [],
    removeTeamSchedule: async () => {
      // The first removal brings the count from 1 to 0 and succeeds; the second brings it to -1
      // and fails.
      schedules -= 1;
      if (schedules < 0) throw new Error('The job is gone');
      return true;
    },
  });
  const listener = vi.fn();
  const remove = onUnannouncedChange(listener);
  await getBridge()?.listTeamSchedules?.('t');
  const removeSchedule = () => getBridge()?.removeTeamSchedule?.({ teamId: 't', scheduleId: 's' });
  await removeSchedule();
  await expect(removeSchedule()).rejects.toThrow('The job is gone');
  // Neither the reading nor the failed removal counts.
  expect(listener).toHaveBeenCalledTimes(1);
  remove();
});

it('prefers an override that is a bridge and keeps one record for each', () => {
  const real = { isDesktop: true, platform: 'linux' } as const;
  const override = { isDesktop: true, platform: 'macos' } as const;
  setPage(createTestPage({ reraviziVesktop: real, __desktopBridgeOverride: override }));
  const bridge = getBridge();
  expect(bridge?.platform).toBe('macos');
  expect(getBridge()).toBe(bridge);
  // Without `isDesktop` the override is passed over, and the real bridge answers.
  setPage(createTestPage({ reraviziVesktop: real, __desktopBridgeOverride: { platform: 'macos' } }));
  expect(getBridge()?.platform).toBe('linux');
  setPage(null);
  expect(getBridge()).toBeNull();
});
