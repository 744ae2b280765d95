import { readFileSync } from 'node:fs';
import type { CDPSession } from 'puppeteer-core';
import type { ProcessMetrics } from '../../app_port';
import { runProgram } from './system_program';

/** The pause between two looks at the memory, where a program has to be asked for it. */
const MEMORY_REFRESH_MS = 30_000;
/** The systems count processor time in steps of 10 ms, so a shorter time tells nothing. */
const SHORTEST_TIME_MS = 500;

interface Reading {
  atMs: number;
  cpuSeconds: number;
  wakeups: number;
}

type SystemFigures = Pick<ProcessMetrics, 'workingSetKb' | 'privateBytesKb'> & { wakeups: number };

function describe(type: string): Pick<ProcessMetrics, 'type' | 'serviceName'> {
  if (type === 'renderer') return { type: 'Tab' };
  // The browser's other processes are named after the service that they run.
  return type === 'GPU' ? { type } : { type: 'Utility', serviceName: type };
}

function readLinuxFigures(pid: number): SystemFigures | undefined {
  let status: string;
  try {
    // Comes from memory, so that waiting for it would cost more than it takes.
    status = readFileSync(`/proc/${pid}/status`, 'latin1');
  } catch {
    return undefined; // It has just ended.
  }
  const read = (name: string) => Number(new RegExp(`^${name}:\\s+(\\d+)`, 'm').exec(status)?.[1] ?? 0);
  return {
    workingSetKb: read('VmRSS'),
    privateBytesKb: read('RssAnon'),
    wakeups: read('voluntary_ctxt_switches'),
  };
}

async function listMemory(pids: number[]): Promise<Map<number, number>> {
  const isWindows = process.platform === 'win32';
  const { output } = isWindows
    ? await runProgram('tasklist', ['/FO', 'CSV', '/NH'])
    : await runProgram('ps', ['-o', 'pid=,rss=', '-p', pids.join()]);
  const rows = output.split('\n').map((line) => {
    // "name","pid","session","number","123,456 K"
    const columns = isWindows ? line.split('","') : line.trim().split(/\s+/);
    const [pid, memory] = isWindows ? [columns[1], columns[4]] : columns;
    return [Number(pid), Number(memory?.replace(/\D/g, ''))] as const;
  });
  return new Map(rows);
}

/** Reads what the host and the browser's processes use. Each reading tells of the time since the last one. */
export class ProcessMeter {
  private earlier = new Map<number, Reading>();
  private latest: ProcessMetrics[] = [];
  private latestAtMs = Number.NEGATIVE_INFINITY;
  private memory = new Map<number, number>();
  private memoryReadAtMs = 0;

  constructor(private readonly getRoots: () => Promise<CDPSession[]>) {}

  async measure(): Promise<ProcessMetrics[]> {
    if (performance.now() - this.latestAtMs < SHORTEST_TIME_MS) return this.latest;
    const answers = (await this.getRoots()).map((root) => root.send('SystemInfo.getProcessInfo'));
    const processInfo = (await Promise.all(answers)).flatMap((answer) => answer.processInfo);
    const { user, system } = process.cpuUsage();
    const processes = [
      { pid: process.pid, cpuSeconds: (user + system) / 1e6, type: 'Browser' },
      ...processInfo.map(({ id, cpuTime, type }) => ({ pid: id, cpuSeconds: cpuTime, ...describe(type) })),
    ];
    const figures = await this.readFigures(processes.map(({ pid }) => pid));
    const atMs = performance.now();
    const readings = new Map<number, Reading>();
    this.latest = processes.map(({ cpuSeconds, ...known }, index): ProcessMetrics => {
      const { wakeups = 0, ...memory } = figures[index] ?? {};
      const earlier = this.earlier.get(known.pid) ?? { atMs: 0, cpuSeconds, wakeups };
      readings.set(known.pid, { atMs, cpuSeconds, wakeups });
      const seconds = (atMs - earlier.atMs) / 1000;
      return {
        ...known,
        ...memory,
        cpuPercent: ((cpuSeconds - earlier.cpuSeconds) / seconds) * 100,
        idleWakeupsPerSecond: (wakeups - earlier.wakeups) / seconds,
      };
    });
    this.earlier = readings;
    this.latestAtMs = atMs;
    return this.latest;
  }

  private async readFigures(pids: number[]): Promise<(SystemFigures | undefined)[]> {
    if (process.platform === 'linux') return pids.map(readLinuxFigures);
    const isDue = performance.now() - this.memoryReadAtMs > MEMORY_REFRESH_MS;
    if (isDue || pids.some((pid) => !this.memory.has(pid))) {
      this.memory = await listMemory(pids);
      this.memoryReadAtMs = performance.now();
    }
    return pids.map((pid) => ({ workingSetKb: this.memory.get(pid), wakeups: 0 }));
  }
}
