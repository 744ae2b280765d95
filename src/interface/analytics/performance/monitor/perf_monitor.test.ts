/*
 * Drives the whole monitor through its public methods on a faked clock and reads back the records
 * it keeps. The tests fix when a report comes out at once, when it is held until a window of time
 * closes, and when a fault must repeat before it counts. The expected reasons are the Chinese
 * texts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ProcessMetricsEntry } from '../../../../shared/api/process_metrics';
import { PerfMonitor } from './perf_monitor';

const start = new Date(2026, 4, 20, 14).getTime();

beforeEach(() => {
  vi.useFakeTimers({ now: start });
});
afterEach(() => {
  vi.useRealTimers();
});

function createMonitor({ isVisible = true } = {}) {
  const log = vi.fn();
  const monitor = new PerfMonitor({ host: {}, isVisible: () => isVisible, log });
  return {
    monitor,
    log,
    reports: () => monitor.records.get().map(({ reason, count, value }) => `${reason} ×${count} ${value}`),
    call: (durationMs: number, ok = true, category: 'daemon' | 'bridge' = 'daemon') =>
      monitor.addCall({ method: 'getTeam', category, durationMs, ok }),
    // The pid stays the same, so that consecutive samples add to one streak.
    sample: (fields: Partial<ProcessMetricsEntry>) =>
      monitor.ingestProcessMetrics({
        sampledAtUnixMs: Date.now(),
        entries: [
          {
            pid: 7,
            type: 'Tab',
            serviceName: null,
            cpuPercent: 1,
            idleWakeupsPerSecond: 0,
            workingSetKb: 1,
            privateBytesKb: 0,
            ...fields,
          },
        ],
        eventLoopDelay: null,
        display: null,
      }),
  };
}

test('reports the first slow call at once, and those that follow together', async () => {
  const { monitor, log, reports, call } = createMonitor();
  call(999);
  expect(monitor.hasUnreadPerfDegrade.get()).toBe(false);
  call(1000);
  expect(reports()).toEqual(['最近请求 1000ms ×1 1000']);
  expect(log).toHaveBeenCalledWith(
    'perf.degrade',
    'perf_degrade category=daemon',
    expect.objectContaining({ value: 1000, detail: 'getTeam' }),
  );
  // Both fall into the window that the first report opened. They become one record with the latest
  // reason, the number of calls and the largest value.
  call(3000);
  call(1500);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(reports()[0]).toBe('最近请求 1500ms ×2 3000');
  // Once nothing is waiting, no timer may be left running.
  expect([monitor.hasUnreadPerfDegrade.get(), vi.getTimerCount()]).toEqual([true, 0]);
});

test('reports the third failure in a row', () => {
  const { reports, call } = createMonitor();
  // The success in the middle sets the streak back, so it stands at two in the end, not four.
  for (const ok of [false, false, true, false, false]) call(10, ok, 'bridge');
  expect(reports()).toEqual([]);
  call(10, false, 'bridge');
  expect(reports()).toEqual(['连续 3 次请求失败 ×1 10']);
});

test('reports a process that is busy twice in a row, and a blocked main process at once', () => {
  const { reports, sample } = createMonitor();
  // 59.9 is below the limit of 60 and breaks the streak, so the last 60 counts as a first one
  // again.
  for (const cpuPercent of [60, 59.9, 60]) sample({ cpuPercent });
  expect(reports()).toEqual([]);
  sample({ cpuPercent: 80.44 });
  sample({ type: 'Browser', eventLoopDelayMs: 200 });
  // Windows that close with nothing new in them add no record.
  vi.advanceTimersByTime(60_000);
  expect(reports()).toEqual(['主进程事件循环延迟 200ms ×1 200', '渲染进程 CPU 80.4% ×1 80']);
});

test('reports wake-ups only while nobody works in the window', () => {
  const { monitor, reports, sample } = createMonitor();
  const sampleTwice = () => {
    for (let count = 0; count < 2; count += 1) sample({ idleWakeupsPerSecond: 30 });
  };
  // Goes past the four seconds that count as use after creation, so that only noteUse can hold the
  // reports back.
  vi.advanceTimersByTime(5000);
  monitor.noteUse();
  sampleTwice();
  expect(reports()).toEqual([]);
  vi.advanceTimersByTime(5000);
  sampleTwice();
  expect(reports()).toEqual(['渲染进程 闲置唤醒 30/秒 ×1 30']);
});

test('a hidden window waits with its reports until their time is over', async () => {
  const { reports, call } = createMonitor({ isVisible: false });
  call(2000);
  expect(reports()).toEqual([]);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(reports()).toHaveLength(1);
});
