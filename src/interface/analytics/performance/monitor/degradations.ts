import type { FrameTier } from '../../../../shared/api/perf_history';

const WINDOW_MS = 10_000;
const PROCESS_WINDOW_MS = 60_000;
const COOLDOWN_MS = 60_000;
const MAX_PROCESS_WINDOWS = 32;

export type DegradeCategory = 'renderer' | 'daemon' | 'bridge' | 'process';

/** Figures that only some categories have. */
interface DegradeFigures {
  dropRatio?: number;
  avgFps?: number;
  maxFrameMs?: number;
  frameTier?: FrameTier;
  processType?: string;
  pid?: number;
  cpuPercent?: number;
  idleWakeupsPerSecond?: number;
  eventLoopDelayMs?: number;
}

export interface Degradation {
  category: DegradeCategory;
  value: number;
  unit: 'ms' | 'percent' | 'per_second';
  detail: string;
  reason: string;
  figures?: DegradeFigures;
}

/** The degradations of one cause in a stretch of time: the largest value, the rest as it was last. */
export interface DegradeReport extends DegradeFigures, Omit<Degradation, 'figures'> {
  count: number;
}

interface DegradeWindow {
  startedAtMs: number;
  count: number;
  value: number;
  latest: Degradation;
}

const lengthOf = ({ latest }: DegradeWindow): number =>
  latest.category === 'process' ? PROCESS_WINDOW_MS : WINDOW_MS;

/**
 * Gathers degradations, so that a slow minute doesn't fill the log: the first one of its category is reported at
 * once while someone looks, the others together when their time is over.
 */
export class DegradeWindows {
  private readonly open = new Map<string, DegradeWindow>();
  private readonly cooldowns = new Map<DegradeCategory, number>();

  constructor(private readonly report: (report: DegradeReport) => void) {}

  record(degradation: Degradation, now: number, isVisible: boolean): void {
    const { category, value, unit, figures } = degradation;
    const key = category === 'process' ? `process:${figures?.pid}` : category;
    const open = this.open.get(key);
    if (open && (now - open.startedAtMs >= lengthOf(open) || open.latest.unit !== unit)) this.close(key);
    const known = this.open.get(key);
    this.open.set(key, {
      startedAtMs: known?.startedAtMs ?? now,
      count: (known?.count ?? 0) + 1,
      value: Math.max(known?.value ?? 0, value),
      latest: degradation,
    });
    if (isVisible && now >= (this.cooldowns.get(category) ?? 0)) {
      this.cooldowns.set(category, now + COOLDOWN_MS);
      this.close(key);
    }
    const processKeys = [...this.open.keys()].filter((candidate) => candidate.startsWith('process:'));
    if (processKeys.length > MAX_PROCESS_WINDOWS && processKeys[0]) this.close(processKeys[0]);
  }

  /** When the next one is due; nothing when none is open. */
  nextDueAt(): number | undefined {
    const times = [...this.open.values()].map((window) => window.startedAtMs + lengthOf(window));
    return times.length > 0 ? Math.min(...times) : undefined;
  }

  closeDue(now: number): void {
    for (const [key, window] of [...this.open]) {
      if (now - window.startedAtMs >= lengthOf(window)) this.close(key);
    }
  }

  closeAll(): void {
    for (const key of [...this.open.keys()]) this.close(key);
  }

  private close(key: string): void {
    const window = this.open.get(key);
    if (!window) return;
    this.open.delete(key);
    const { figures, ...latest } = window.latest;
    this.report({ ...latest, ...figures, value: Math.round(window.value), count: window.count });
  }
}
