/*
 * Drives ProcessSampler with fake timers, fake windows and a made-up delay histogram, so that each
 * sample falls at a known time. One test follows what goes into a snapshot; the other lets the
 * metrics and an observer fail and checks that sampling goes on until it is stopped.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ProcessMetrics } from '../../../platform/app_port';
import { FakeWindow, FakeWindows } from '../../../platform/testing/fake_window';
import type { ProcessMetricsSnapshot } from '../../../shared/api/process_metrics';
import { ProcessSampler } from './process_sampler';

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const empty = { sampledAtUnixMs: 0, entries: [], eventLoopDelay: null, display: null };
/**
 * 1.005 comes out as 1 and not 1.01, because 1.005 * 100 is slightly less than 100.5 in floating
 * point and rounds to 100.
 */
const figures = { cpuPercent: 1.005, idleWakeupsPerSecond: 2.126, workingSetKb: 3.6, privateBytesKb: 2.4 };
const rounded = { cpuPercent: 1, idleWakeupsPerSecond: 2.13, workingSetKb: 4, privateBytesKb: 2 };

function openSampler(readMetrics: () => ProcessMetrics[]) {
  const windows = new FakeWindows();
  // 712.5e6 ns are 712.5 ms, and without the 500 ms between two measurements 212.5 remain. A NaN
  // mean must come out as 0.
  const histogram = { max: 712.5e6, mean: Number.NaN, enable: vi.fn(), disable: vi.fn(), reset: vi.fn() };
  const sampler = new ProcessSampler({
    app: { getProcessMetrics: async () => readMetrics() },
    windows,
    createDelayHistogram: () => histogram,
  });
  return { sampler, windows, histogram };
}

test('a snapshot tells of the processes, the delay of the host and the display in view', async () => {
  const { sampler, windows } = openSampler(() => [
    { ...figures, pid: 1, type: 'Browser' },
    { ...figures, pid: 2, type: '', serviceName: '', privateBytesKb: undefined },
    { ...figures, pid: 3, type: 'Tab', workingSetKb: undefined },
  ]);
  const hidden = Object.assign(new FakeWindow(), { isVisible: false, display: { id: 1, refreshRateHz: 60 } });
  const shown = Object.assign(new FakeWindow(), { display: { id: 2, refreshRateHz: 59.94 } });
  windows.created.push(hidden, shown);
  expect(sampler.readLatestProcessSnapshot()).toEqual(empty);
  sampler.startProcessSampler();
  // Advancing by 0 only lets the awaited metrics arrive: the first sample needs no interval to
  // pass.
  await vi.advanceTimersByTimeAsync(0);
  expect(sampler.readLatestProcessSnapshot()).toEqual({
    sampledAtUnixMs: 1_000_000,
    entries: [
      { ...rounded, pid: 1, type: 'Browser', serviceName: null, eventLoopDelayMs: 212.5 },
      { ...rounded, pid: 2, type: 'Unknown', serviceName: null, privateBytesKb: 0 },
    ],
    eventLoopDelay: { maxMs: 212.5, meanMs: 0 },
    display: { id: 2, refreshRateHz: 60 },
  });
  // Focus counts before visibility, so the hidden window's display is read now; its 23.9 Hz lie
  // below the lowest accepted rate of 24.
  hidden.isFocused = true;
  hidden.display.refreshRateHz = 23.9;
  windows.displayChanged.emit();
  await vi.advanceTimersByTimeAsync(0);
  expect(sampler.readLatestProcessSnapshot().display).toEqual({ id: 1, refreshRateHz: null });
});

test('failures stop neither the samples nor the other observers; a stop ends both', async () => {
  const { sampler, histogram } = openSampler(() => {
    throw new Error('no metrics');
  });
  const seen: ProcessMetricsSnapshot[] = [];
  sampler.observeProcessMetrics(() => {
    throw new Error('a bad observer');
  });
  sampler.observeProcessMetrics((snapshot) => seen.push(snapshot));
  // The returned function is called at once, so this observer is gone before the first sample and
  // adds nothing to the list.
  sampler.observeProcessMetrics(() => seen.push(empty))();
  // The second start must change nothing, or the samples would double.
  sampler.startProcessSampler();
  sampler.startProcessSampler();
  // 4000 ms hold three samples: at the start, after 2000 and after 4000. A failed read counts as
  // an empty list.
  await vi.advanceTimersByTimeAsync(4000);
  expect(seen.map(({ sampledAtUnixMs, entries }) => [sampledAtUnixMs, entries])).toEqual([
    [1_000_000, []],
    [1_002_000, []],
    [1_004_000, []],
  ]);
  sampler.stopProcessSampler();
  await vi.advanceTimersByTimeAsync(4000);
  expect(seen).toHaveLength(3);
  expect(sampler.readLatestProcessSnapshot()).toEqual(empty);
  expect(histogram.enable).toHaveBeenCalledTimes(1);
  expect(histogram.disable).toHaveBeenCalledTimes(1);
});
