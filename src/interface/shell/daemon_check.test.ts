import { atom } from 'nanostores';
import { expect, it, vi } from 'vitest';
import type { DaemonConnectionState, DaemonStatusPayload } from '../../shared/api/daemon_status';
import { Failure, hostFailures } from '../../shared/api/failure';
import { createDaemonCheck } from './daemon_check';

const statusOf = (state: DaemonConnectionState): DaemonStatusPayload => ({
  state,
  daemonUrl: '',
  error: null,
  daemonInfo: null,
});

it('reads the status of a connected daemon again, and has another one reconnected', async () => {
  const daemonStatus = atom<DaemonStatusPayload | null>(statusOf('connected'));
  const refreshDaemonStatus = vi.fn(async () => {});
  const ensureDaemonStatus = vi.fn(() => Promise.reject(new Error('no daemon')));
  const getCompanionStatus = vi.fn(async () => ({ pairedDeviceCount: 2 }));
  const daemonCheck = createDaemonCheck({
    daemonStatus,
    refreshDaemonStatus,
    ensureDaemonStatus,
    getDaemonInfo: async () => ({}),
    restartDaemon: async () => true,
    getCompanionStatus,
  });

  await Promise.all([daemonCheck.check(), daemonCheck.check()]);
  expect(refreshDaemonStatus).toHaveBeenCalledOnce();
  expect([daemonCheck.hasFailed.get(), daemonCheck.companion.get()]).toEqual([
    false,
    { pairedDeviceCount: 2 },
  ]);

  daemonStatus.set(statusOf('disconnected'));
  await daemonCheck.check();
  expect([daemonCheck.hasFailed.get(), daemonCheck.isChecking.get()]).toEqual([true, false]);
  expect(getCompanionStatus).toHaveBeenCalledOnce();
});

it('finds out that a connected daemon hangs, until a restart has replaced it', async () => {
  const silence = new Failure('GetDaemonInfoAsync: no answer', { code: hostFailures.notAnswering });
  const getDaemonInfo = vi.fn(() => Promise.reject(silence));
  const restartDaemon = vi.fn(async () => false);
  const daemonCheck = createDaemonCheck({
    daemonStatus: atom<DaemonStatusPayload | null>(statusOf('connected')),
    refreshDaemonStatus: async () => {},
    ensureDaemonStatus: async () => {},
    getDaemonInfo,
    restartDaemon,
    getCompanionStatus: () => new Promise(() => {}),
  });
  const state = () => [daemonCheck.isSilent.get(), daemonCheck.hasFailed.get(), daemonCheck.isChecking.get()];
  const stop = daemonCheck.start();
  await vi.waitFor(() => expect(state()).toEqual([true, false, false]));
  await daemonCheck.check();
  expect(state()).toEqual([true, true, false]);
  await daemonCheck.restart();
  expect(state()).toEqual([true, true, false]);
  restartDaemon.mockResolvedValue(true);
  await daemonCheck.restart();
  expect(state()).toEqual([false, false, false]);
  stop();
});
