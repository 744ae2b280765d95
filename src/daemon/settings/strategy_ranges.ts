import { isRecord } from '../../shared/api/json_record';

/** A full window at nothing would have every message begin with a summary. */
const LEAST: Readonly<Record<string, number>> = {
  hardWatermarkTokens: 1000,
  defaultContextWindowTokens: 1000,
};

function intoRange(name: string, value: number): number {
  if (name.endsWith('Percent')) return Math.min(Math.max(value, 1), 100);
  if (name.endsWith('Ratio')) return Math.min(Math.max(value, 0), 1);
  return Math.max(value, LEAST[name] ?? 0);
}

/** How contexts are compacted, with every number of it at the nearest one that makes sense. */
export function keepWithinRanges(strategy: unknown): unknown {
  if (Array.isArray(strategy)) return strategy.map(keepWithinRanges);
  if (!isRecord(strategy)) return strategy;
  const entries = Object.entries(strategy).map(([name, value]) => [
    name,
    typeof value === 'number' ? intoRange(name, value) : keepWithinRanges(value),
  ]);
  return Object.fromEntries(entries);
}
