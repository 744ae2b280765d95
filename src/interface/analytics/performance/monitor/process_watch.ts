/*
 * Judges samples of all processes and answers with the faults found. A check builds new streaks
 * from those of the sample before, matched by pid, and describeFaults turns an entry and its
 * streaks into texts and figures. High CPU use and wake-ups need two samples in a row, while a
 * blocked event loop counts at once.
 */
import type { ProcessMetricsEntry } from '../../../../shared/api/process_metrics';
import type { Degradation } from './degradations';
import { roundTo } from './frame_baseline';
import { getMonitorTexts } from './monitor_texts';
import { PERF_THRESHOLDS } from './perf_thresholds';
import { processKindOf } from './process_kinds';

interface Streaks {
  cpu: number;
  wakeups: number;
}

/** Finds the processes that take too much for longer than a moment. */
export class ProcessWatch {
  private streaks = new Map<number, Streaks>();

  /** Takes one sample of all processes; answers what is wrong with them. Work wakes them up, too. */
  check(entries: readonly ProcessMetricsEntry[], isIdle: boolean): Degradation[] {
    const previous = this.streaks;
    // Starting a new map forgets processes that have ended; a pid missing from one sample begins
    // again at zero.
    this.streaks = new Map();
    return entries.flatMap((entry) => {
      const { cpu, wakeups } = previous.get(entry.pid) ?? { cpu: 0, wakeups: 0 };
      const isRestless = entry.idleWakeupsPerSecond >= PERF_THRESHOLDS.processIdleWakeupsPerSecond;
      // CPU values of 60, 59.9 and 60 give streaks of 1, 0 and 1. A fault does not reset its
      // streak, so a process that stays busy is named again in each further sample.
      const streaks = {
        cpu: entry.cpuPercent >= PERF_THRESHOLDS.processCpuPercent ? cpu + 1 : 0,
        wakeups: isIdle && isRestless ? wakeups + 1 : 0,
      };
      this.streaks.set(entry.pid, streaks);
      return describeFaults(entry, streaks);
    });
  }
}

function describeFaults(entry: ProcessMetricsEntry, streaks: Streaks): Degradation[] {
  const { processStreakSamples, mainEventLoopDelayMs } = PERF_THRESHOLDS;
  const texts = getMonitorTexts();
  const process = texts.processKinds[processKindOf(entry.type, entry.serviceName)];
  const cpuPercent = roundTo(entry.cpuPercent, 1);
  const idleWakeupsPerSecond = roundTo(entry.idleWakeupsPerSecond, 1);
  // The limit is compared with this rounded delay, so 199.96 counts as 200, whereas the CPU streak
  // uses the unrounded percentage.
  const eventLoopDelayMs =
    entry.eventLoopDelayMs === undefined ? undefined : roundTo(entry.eventLoopDelayMs, 1);
  const figures = {
    processType: entry.type,
    pid: entry.pid,
    cpuPercent,
    idleWakeupsPerSecond,
    ...(eventLoopDelayMs !== undefined && { eventLoopDelayMs }),
  };
  // The reason usually joins process and fault; the event loop passes its own, whose text already
  // names the main process.
  const describe = (
    value: number,
    unit: Degradation['unit'],
    fault: string,
    reason = `${process} ${fault}`,
  ): Degradation => ({
    category: 'process',
    value,
    unit,
    detail: `${process} · ${fault}`,
    reason,
    figures,
  });
  // One entry can yield several faults at once, all sharing the same figures.
  return [
    ...(streaks.cpu >= processStreakSamples ? [describe(cpuPercent, 'percent', texts.cpu(cpuPercent))] : []),
    ...(streaks.wakeups >= processStreakSamples
      ? [describe(idleWakeupsPerSecond, 'per_second', texts.wakeups(idleWakeupsPerSecond))]
      : []),
    ...(eventLoopDelayMs !== undefined && eventLoopDelayMs >= mainEventLoopDelayMs
      ? [
          describe(
            eventLoopDelayMs,
            'ms',
            texts.eventLoop(eventLoopDelayMs),
            texts.mainBlocked(eventLoopDelayMs),
          ),
        ]
      : []),
  ];
}
