import { atom } from 'nanostores';
import { expect, it, vi } from 'vitest';
import type { DaemonConnectionState, DaemonStatusPayload } from '../../shared/api/daemon_status';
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
  // Rejects, so the check of a disconnected daemon has to end as failed.
  const ensureDaemonStatus = vi.fn(() => Promise.reject(new Error('no daemon')));
  const getCompanionStatus = vi.fn(async () => ({ pairedDeviceCount: 2 }));
  const daemonCheck = createDaemonCheck({
    daemonStatus,
    refreshDaemonStatus,
    ensureDaemonStatus,
    askDaemon: async () => ({}),
    restartDaemon: async () => true,
    getCompanionStatus,
  });

  // The first call sets isChecking before it waits for anything, so the second returns at once and
  // only one refresh is made.
  await Promise.all([daemonCheck.check(), daemonCheck.check()]);
  expect(refreshDaemonStatus).toHaveBeenCalledOnce();
  expect([daemonCheck.hasFailed.get(), daemonCheck.companion.get()]).toEqual([
    false,
    { pairedDeviceCount: 2 },
  ]);

  daemonStatus.set(statusOf('disconnected'));
  await daemonCheck.check();
  expect([daemonCheck.hasFailed.get(), daemonCheck.isChecking.get()]).toEqual([true, false]);
  // Still the one call of the first check: a failed reconnect ends the check before the
  // companion's status is asked for.
  expect(getCompanionStatus).toHaveBeenCalledOnce();
});

it('fails for a connected daemon that hangs, until a restart has replaced it', async () => {
  const restartDaemon = vi.fn(async () => false);
  const daemonCheck = createDaemonCheck({
    daemonStatus: atom<DaemonStatusPayload | null>(statusOf('connected')),
    refreshDaemonStatus: async () => {},
    ensureDaemonStatus: async () => {},
    // The refresh above succeeds, so this missing answer alone makes the check fail.
    askDaemon: () => Promise.reject(new Error('no answer')),
    restartDaemon,
    getCompanionStatus: async () => ({}),
  });
  const state = () => [daemonCheck.hasFailed.get(), daemonCheck.isChecking.get()];
  await daemonCheck.check();
  expect(state()).toEqual([true, false]);
  await daemonCheck.restart();
  expect(state()).toEqual([true, false]);
  restartDaemon.mockResolvedValue(true);
  // The failure goes away only because the restart now answers true: hasFailed becomes the
  // opposite of that answer.
  await daemonCheck.restart();
  expect(state()).toEqual([false, false]);
});
