import type { ModelUsageRow, RecentModelCall, UsagePoint } from '../../../shared/api/usage_records';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../shared/durations';
import { startOfHour } from '../../../shared/start_of_hour';
import { sum } from '../../../shared/sum';
import type { UsageWindow } from '../../stores/usage_snapshot_store';
import type { Formats } from '../../texts/formats';
import type { RangePreset } from '../query/time_ranges';

const SERIES_COLORS = 6;

const midnightOf = (unixMs: number): number => new Date(unixMs).setHours(0, 0, 0, 0);

export interface ModelTokens {
  modelId: string;
  tokens: number;
  /** The place of the model's colour among those of the charts. */
  colorIndex: number;
}

export interface LegendEntry extends ModelTokens {
  share: string;
}

/** The models of a period with their tokens; one that several providers serve is listed once. */
export function modelTokenLegend(ranking: readonly ModelUsageRow[], overviewTokens: number): LegendEntry[] {
  const totals = new Map<string, number>();
  for (const { modelId = '', tokenTotal = 0, outputTokens = 0 } of ranking) {
    if (tokenTotal > 0 || outputTokens > 0) totals.set(modelId, (totals.get(modelId) ?? 0) + tokenTotal);
  }
  const whole = Math.max(1, overviewTokens);
  return [...totals].map(([modelId, tokens], index) => {
    const percent = (tokens / whole) * 100;
    const share =
      percent >= 99.9 && tokens < whole
        ? '99.9%'
        : percent > 0 && percent < 0.1
          ? '<0.1%'
          : `${percent.toFixed(1)}%`;
    return { modelId, tokens, colorIndex: index % SERIES_COLORS, share };
  });
}

interface TokenBarsInput {
  range: RangePreset;
  window: UsageWindow;
  now: number;
  ranking: readonly ModelUsageRow[];
  recentCalls: readonly RecentModelCall[];
  points: readonly UsagePoint[];
  legend: readonly ModelTokens[];
}

export interface TokenBar {
  start: number;
  end: number;
  total: number;
  /** From the bottom up. */
  segments: ModelTokens[];
}

/** The time that the chart shows: whole hours, and for "all" only the time since the first record. */
function tokenChartWindow({ range, window, now, recentCalls, points }: TokenBarsInput): UsageWindow {
  const { fromUnixMs, toUnixMs } = window;
  if (range === 'all') {
    const times = [
      ...recentCalls.map(({ timestampUnixMs }) => timestampUnixMs ?? toUnixMs),
      ...points.map(({ hourUnixMs }) => hourUnixMs),
    ];
    const first = times.reduce((earliest, time) => Math.min(earliest, time), toUnixMs);
    return { fromUnixMs: Math.max(fromUnixMs, midnightOf(first)), toUnixMs };
  }
  const isEarlyMorning = range === 'today' && fromUnixMs < midnightOf(now);
  if (range !== '24h' && !isEarlyMorning) return window;
  return {
    fromUnixMs: startOfHour(fromUnixMs),
    toUnixMs: isEarlyMorning ? Math.min(toUnixMs, startOfHour(now - 1) + HOUR_MS) : toUnixMs,
  };
}

const barLengths: Readonly<Partial<Record<RangePreset, number>>> = {
  '1h': 5 * MINUTE_MS,
  '6h': 30 * MINUTE_MS,
  today: HOUR_MS,
  '24h': HOUR_MS,
  '7d': 6 * HOUR_MS,
  '30d': DAY_MS,
};

function tokenBarBucketMs(range: RangePreset, { fromUnixMs, toUnixMs }: UsageWindow): number {
  const length = Math.max(MINUTE_MS, toUnixMs - fromUnixMs);
  if (range !== 'custom') return barLengths[range] ?? Math.ceil(length / (30 * DAY_MS)) * DAY_MS;
  if (length <= 2 * HOUR_MS) return 5 * MINUTE_MS;
  if (length <= 12 * HOUR_MS) return 30 * MINUTE_MS;
  return length <= 48 * HOUR_MS ? HOUR_MS : DAY_MS;
}

/** Bars of hours and days end when the clock on the wall says so: the first and the last one may be shorter. */
function endOfBar(start: number, barMs: number): number {
  if (barMs < HOUR_MS) return start + barMs;
  const date = new Date(start);
  const [year, month, day] = [date.getFullYear(), date.getMonth(), date.getDate()];
  if (barMs >= DAY_MS) return new Date(year, month, day + barMs / DAY_MS).getTime();
  const hours = barMs / HOUR_MS;
  return new Date(year, month, day, (Math.floor(date.getHours() / hours) + 1) * hours).getTime();
}

/**
 * The tokens of each stretch of time by model. The latest calls tell them exactly; what the hourly records know
 * beyond these is told by model, or else divided among the models as the whole period is.
 */
export function buildTokenBars(input: TokenBarsInput): TokenBar[] {
  const { range, ranking, recentCalls, points, legend } = input;
  const { fromUnixMs, toUnixMs } = tokenChartWindow(input);
  const barMs = tokenBarBucketMs(range, { fromUnixMs, toUnixMs });
  const colors = new Map(legend.map(({ modelId, colorIndex }) => [modelId, colorIndex]));
  const shares = new Map<string, number>();
  for (const { modelId = '', tokenTotal = 0 } of ranking) {
    if (tokenTotal > 0) shares.set(modelId, (shares.get(modelId) ?? 0) + tokenTotal);
  }
  const sharedTokens = sum([...shares.values()]);
  const callsWithin = (start: number, end: number) =>
    recentCalls.filter(({ timestampUnixMs = 0 }) => timestampUnixMs >= start && timestampUnixMs < end);
  const tokensOf = ({ tokenTotal = 0 }: RecentModelCall) => Math.max(0, tokenTotal);
  const nameOf = ({ modelId }: RecentModelCall) => modelId || '—';

  /** The tokens of a bar that only the hourly records know of, and none of its calls tells. */
  function unattributedWithin(start: number, end: number): [modelId: string, tokens: number][] {
    const isWithinHour = barMs < HOUR_MS;
    // The first bar may begin within an hour.
    const from = startOfHour(start);
    const to = isWithinHour ? from + HOUR_MS : end;
    const part = isWithinHour ? (end - start) / HOUR_MS : 1;
    const calls = callsWithin(from, to);
    const recorded = points.filter(({ hourUnixMs }) => hourUnixMs >= from && hourUnixMs < to);
    const told = new Map<string, number>();
    for (const { modelId, tokenTotal } of recorded.flatMap(({ byModel = [] }) => byModel))
      told.set(modelId, (told.get(modelId) ?? 0) + tokenTotal);
    if (told.size > 0) {
      return [...told].map(([modelId, tokens]) => {
        const listed = calls.filter((call) => nameOf(call) === (modelId || '—')).map(tokensOf);
        return [modelId || '—', Math.max(0, tokens - sum(listed)) * part];
      });
    }
    const rest = sum(recorded.map(({ tokenTotal }) => tokenTotal)) - sum(calls.map(tokensOf));
    return [...shares].map(([modelId, share]) => [
      modelId,
      (Math.max(0, rest) * part * share) / sharedTokens,
    ]);
  }

  const bars: TokenBar[] = [];
  for (let start = fromUnixMs, end = start; start < toUnixMs; start = end) {
    end = Math.min(endOfBar(start, barMs), toUnixMs);
    const tokens = new Map<string, number>();
    const add = (modelId: string, count: number) => tokens.set(modelId, (tokens.get(modelId) ?? 0) + count);
    for (const call of callsWithin(start, end)) add(nameOf(call), tokensOf(call));
    for (const [modelId, count] of unattributedWithin(start, end)) add(modelId, count);
    const segments = [...tokens]
      .filter(([, count]) => count > 0)
      .map(([modelId, count]) => ({ modelId, tokens: count, colorIndex: colors.get(modelId) ?? 0 }))
      .sort((left, right) => left.colorIndex - right.colorIndex);
    bars.push({ start, end, total: Math.round(sum([...tokens.values()])), segments });
  }
  return bars;
}

/** The first of the highest bars; without any figures the last bar. */
export function findPeak(bars: readonly TokenBar[]): TokenBar | undefined {
  const highest = bars.reduce((most, { total }) => Math.max(most, total), 0);
  return highest > 0 ? bars.find(({ total }) => total === highest) : bars.at(-1);
}

export function niceAxisMax(highest: number): number {
  const value = Math.max(1, highest);
  const scale = 10 ** Math.floor(Math.log10(value));
  const steps = [
    [1.2, 1.5],
    [2, 2.5],
    [3, 4],
    [5, 6],
  ] as const;
  return scale * (steps.find(([limit]) => value / scale <= limit)?.[1] ?? 10);
}

const clockRanges: readonly RangePreset[] = ['1h', '6h', 'today', '24h'];

const formatEnd = (formats: Formats, end: number, range: RangePreset): string =>
  range === 'today' && end === midnightOf(end) ? '24:00' : formats.formatClock(end);

export function formatBucketSpan(
  formats: Formats,
  { start, end }: Pick<TokenBar, 'start' | 'end'>,
  range: RangePreset,
  wholeDay: string,
): string {
  const [date, lastDate] = [formats.formatMonthDay(start), formats.formatMonthDay(end - 1)];
  if (date !== lastDate && end - start >= DAY_MS && !clockRanges.includes(range))
    return `${date}–${lastDate}`;
  const isWholeDay = start === midnightOf(start) && end === midnightOf(end);
  if (isWholeDay && !clockRanges.includes(range)) return `${date} ${wholeDay}`;
  return `${date} ${formats.formatClock(start)}–${formatEnd(formats, end, range)}`;
}

interface AxisLabel {
  /** The bar under whose middle it stands. */
  index: number;
  text: string;
}

/** As many labels as fit; the last one tells the end of the time where the others tell the hour. */
export function labelTimeAxis(
  formats: Formats,
  bars: readonly TokenBar[],
  range: RangePreset,
  width: number,
): AxisLabel[] {
  const count = Math.min(bars.length, 7, Math.max(2, Math.floor(width / 72)));
  return Array.from({ length: count }, (_, place) => {
    const index = count === 1 ? 0 : Math.round((place * (bars.length - 1)) / (count - 1));
    const bar = bars[index];
    if (!bar) return { index, text: '' };
    if (!clockRanges.includes(range)) return { index, text: formats.formatMonthDay(bar.start) };
    const isLast = place === count - 1;
    return { index, text: isLast ? formatEnd(formats, bar.end, range) : formats.formatClock(bar.start) };
  });
}
