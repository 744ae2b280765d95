/*
 * Turns raw token counts into what the context display needs: the used share, whether the next
 * request fits, and a list of one hundred cells. The cells build on the same description as the
 * figures, so both treat missing numbers alike. Unknown values stay null in the description and
 * count as 0 when cells are worked out.
 */
import type { ContextStats } from '../../../shared/api/model_records';
import { divideWhole } from '../../../shared/divide_whole';

/**
 * The order matters: cells are filled in this order, and shares are matched to categories by
 * index.
 */
export const CONTEXT_CATEGORIES = [
  'system',
  'currentUser',
  'tools',
  'history',
  'reference',
  'other',
] as const;

export type ContextCell = (typeof CONTEXT_CATEGORIES)[number] | 'reserved' | 'remaining';

const CELL_COUNT = 100;

export interface ContextUsage {
  capacity: number | null;
  used: number | null;
  reserved: number | null;
  /** The used share of the capacity, from 0 to 1. */
  ratio: number | null;
  /** The next request is known not to fit. */
  isExceeded: boolean;
  /**
   * Null without a capacity above 0, and held at 0 when used and reserved tokens exceed it.
   */
  remaining: number | null;
}

/**
 * Estimates are left out, so a rough count can't declare a request too large.
 */
const isMeasured = ({ provenance }: ContextStats) => provenance === 'accurate' || provenance === 'measured';

export function describeContextUsage(stats: ContextStats | null): ContextUsage {
  const capacity = stats?.capacityTokens ?? null;
  const used = stats?.usedTokens ?? null;
  const reserved = stats?.reservedOutputTokens ?? null;
  const hasCapacity = capacity !== null && capacity > 0;
  return {
    capacity,
    used,
    reserved,
    ratio: hasCapacity && used !== null && used >= 0 ? Math.min(1, used / capacity) : null,
    isExceeded:
      hasCapacity && used !== null && !!stats && isMeasured(stats) && used > capacity - (reserved ?? 0),
    remaining: hasCapacity ? Math.max(0, capacity - (used ?? 0) - (reserved ?? 0)) : null,
  };
}

/** The content of each hundredth of the context window. */
export function fillContextCells(stats: ContextStats | null): ContextCell[] {
  const { capacity, used, reserved } = describeContextUsage(stats);
  const cells: ContextCell[] = [];
  const add = (cell: ContextCell, count: number) => {
    // Stops at one hundred cells whatever count is asked for, so earlier kinds win when the shares
    // add up to more.
    for (let index = 0; index < count && cells.length < CELL_COUNT; index += 1) cells.push(cell);
  };
  if (capacity !== null) {
    // A capacity of 0 can't be divided by, so the known tokens become the whole, and at least 1.
    const whole = capacity > 0 ? capacity : Math.max(1, (used ?? 0) + (reserved ?? 0));
    const cellsOf = (tokens: number | null) =>
      Math.min(CELL_COUNT, Math.max(0, Math.round((Math.max(0, tokens ?? 0) / whole) * CELL_COUNT)));
    const counts = CONTEXT_CATEGORIES.map((category) =>
      Math.max(0, stats?.breakdown?.[category]?.count ?? 0),
    );
    const usedCells = cellsOf(used);
    // Without a breakdown the used cells can't be told apart and all go to "other".
    if (counts.some((count) => count > 0)) {
      const shares = divideWhole(usedCells, counts);
      for (const [index, category] of CONTEXT_CATEGORIES.entries()) add(category, shares[index] ?? 0);
    } else add('other', usedCells);
    add('reserved', cellsOf(reserved));
  }
  // Asks for a full hundred, and the cap in add cuts that to whatever is still free.
  add('remaining', CELL_COUNT);
  return cells;
}
