/*
 * Drives the status store through a scripted bridge, where pushes arrive at once and a status
 * request stays open until the test answers it. This allows the orders that matter to be played
 * exactly: a push that overtakes an answer, repeated statuses, and retries asked for at the same
 * time.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { DaemonStatusPayload } from '../../shared/api/daemon_status';
import { getDaemonStatus, onDaemonStatusChanged, retryConnection } from '../data/daemon_status';
import { type ScriptedBridge, scriptBridge } from '../data/testing/scripted_bridge';
import { createDaemonStatusStore } from './daemon_status_store';

function statusOf(state: DaemonStatusPayload['state'], startedAtUnixMs = 1): DaemonStatusPayload {
  const daemonInfo = { daemonVersion: '1', platform: 'linux', processArchitecture: 'x64', startedAtUnixMs };
  return { state, daemonUrl: 'http://127.0.0.1:1', error: null, daemonInfo };
}

let bridge: ScriptedBridge;
/**
 * Answers the latest status request only, as each new request replaces it.
 */
let answerStatus: (status: DaemonStatusPayload) => void;
const push = (status: DaemonStatusPayload) => bridge.push('onDaemonStatusChanged', status);
const callsOf = (member: string) => bridge.calls.filter(([name]) => name === member).length;
const createStore = () =>
  createDaemonStatusStore({ getDaemonStatus, retryConnection, onDaemonStatusChanged });

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
  bridge = scriptBridge({
    getDaemonStatus: () => new Promise((resolve) => (answerStatus = resolve)),
    retryConnection: async () => statusOf('connected'),
  });
});
afterEach(() => {
  vi.useRealTimers();
});

it('keeps a pushed status when an older answer comes after it', async () => {
  const store = createStore();
  const seen: unknown[] = [];
  const remove = store.daemonStatus.subscribe((status) => seen.push(status?.state));
  push(statusOf('connected'));
  // The push came after this request began, so the answer is dropped and "connecting" is never
  // seen.
  answerStatus(statusOf('connecting'));
  const refreshed = store.refreshDaemonStatus();
  push(statusOf('error'));
  answerStatus(statusOf('connected'));

  // The refresh was overtaken too, and gives the pushed status instead of its own answer.
  expect((await refreshed)?.state).toBe('error');
  remove();
  push(statusOf('disconnected'));
  expect(seen).toEqual([undefined, 'connected', 'error']);
});

it('runs the reconnect hooks once for each reconnect', () => {
  const store = createStore();
  const hook = vi.fn(async () => {
    throw new Error('The screen is gone');
  });
  // This hook throws at once and the other one rejects later; neither may stop the other or the
  // publishing.
  store.onDaemonReconnected(() => {
    throw new Error('broken');
  });
  store.onDaemonReconnected(hook);
  store.daemonStatus.subscribe(() => {});

  // The first status has none before it, so it is no reconnect, and the second differs in nothing.
  push(statusOf('connected'));
  push(statusOf('connected'));
  expect(hook).not.toHaveBeenCalled();
  push(statusOf('reconnecting'));
  push(statusOf('connected'));
  push(statusOf('connected'));
  expect(hook).toHaveBeenCalledTimes(1);
  // Another start time means another daemon, even though the state was connected throughout.
  push(statusOf('connected', 2));
  expect(hook).toHaveBeenCalledTimes(2);
});

it('retries the connection once for all who ask meanwhile, and again for the next', async () => {
  const store = createStore();
  // Both calls come before the attempt settles, so they share it; once settled, it is forgotten
  // and the next call starts anew.
  const retries = [store.ensureDaemonStatus(), store.ensureDaemonStatus()];
  expect(await Promise.all(retries)).toEqual([statusOf('connected'), statusOf('connected')]);
  expect(callsOf('retryConnection')).toBe(1);
  await store.ensureDaemonStatus();
  expect(callsOf('retryConnection')).toBe(2);

  bridge = scriptBridge();
  await expect(store.ensureDaemonStatus()).rejects.toThrow('Desktop bridge is unavailable.');
  // A failed retry publishes nothing, so the last known status stays.
  expect(store.daemonStatus.get()).toEqual(statusOf('connected'));
});
