/*
 * Checks how usage records become the bars, labels and legend of the token chart. Nearly all cases
 * go through one helper, which resolves a range at a fixed moment and builds the bars from a small
 * ranking, so each test states only the records it adds. Times are built from local date parts,
 * because bars follow the clock on the wall. The expected figures can be worked out by hand from
 * the ranking and the half hour at which the fixed moment lies.
 */
import { expect, test, vi } from 'vitest';
import { HOUR_MS } from '../../../shared/durations';
import { formatsOf } from '../../texts/formats';
import { type RangePreset, resolveRangeWindow } from '../query/time_ranges';
import { buildTokenBars, formatBucketSpan, labelTimeAxis, modelTokenLegend, niceAxisMax } from './token_bars';

/**
 * Months count from zero, so this is 20 May, 14:30 local time. Half past leaves the current hour
 * unfinished, which the bar counts below depend on.
 */
const now = new Date(2026, 4, 20, 14, 30).getTime();
/**
 * Half an hour back is exactly 14:00, the start of the running hour, as hourly records need it.
 */
const thisHour = now - HOUR_MS / 2;
const ranking = [
  { providerName: 'one', modelId: 'large', tokenTotal: 500, requestCount: 3 },
  { providerName: 'two', modelId: 'large', tokenTotal: 100, requestCount: 2 },
  { providerName: 'one', modelId: 'small', tokenTotal: 200, requestCount: 1 },
];
/**
 * The three rows add up to 800, so the shares come to 100 percent.
 */
const legend = modelTokenLegend(ranking, 800);

/**
 * The figures are spread last and so replace the empty defaults. The same time goes to the window
 * and to the builder; if they differed, the rules for the early morning would judge another day.
 */
function barsOf(range: RangePreset, figures: Partial<Parameters<typeof buildTokenBars>[0]> = {}, time = now) {
  const window = resolveRangeWindow(range, time);
  return buildTokenBars({
    range,
    window,
    now: time,
    ranking,
    legend,
    recentCalls: [],
    points: [],
    ...figures,
  });
}

test.each([
  ['1h', 12],
  ['6h', 12],
  ['24h', 25],
  ['today', 24],
  ['7d', 29],
  ['30d', 31],
] as const)('%s has %i bars', (range, count) => {
  // Ranges that begin at half past gain a bar: 24 hours touch 25 clock hours, 7 days touch 28 + 1
  // stretches of six hours, and 30 days touch 31 dates.
  expect(barsOf(range)).toHaveLength(count);
});

test('takes the latest calls as they are and divides the rest of the hour as all models share it', () => {
  const calls = [{ id: 'c1', modelId: 'new', tokenTotal: 80, timestampUnixMs: now - 1 }];
  const points = [{ hourUnixMs: thisHour, tokenTotal: 480 }];
  // Bars of today start at midnight, so index 14 is the hour from 14:00.
  const bar = barsOf('today', { recentCalls: calls, points })[14];
  // The call accounts for 80 of 480. The remaining 400 are split 600 to 200 between the ranked
  // models, giving 300 and 100. The model missing from the legend falls back to colour 0.
  expect(bar).toMatchObject({
    total: 480,
    segments: [
      { modelId: 'new', tokens: 80, colorIndex: 0 },
      { modelId: 'large', tokens: 300, colorIndex: 0 },
      { modelId: 'small', tokens: 100, colorIndex: 1 },
    ],
  });
  // Five minutes are a twelfth of the hour.
  expect(barsOf('1h', { points })[11]?.total).toBe(40);
});

test('shows the models of each hour where the daemon tells them', () => {
  const calls = [{ id: 'c1', modelId: 'small', tokenTotal: 20, timestampUnixMs: now - 1 }];
  const byModel = [{ modelId: 'small', tokenTotal: 70 }];
  const points = [
    { hourUnixMs: thisHour - 48 * HOUR_MS, tokenTotal: 5, byModel: [{ modelId: 'large', tokenTotal: 5 }] },
    { hourUnixMs: thisHour, tokenTotal: 70, byModel },
  ];
  // The call's 20 tokens are already part of the 70 recorded for its model, so only 50 are added
  // to them and the bar stays at 70.
  const used = barsOf('30d', { recentCalls: calls, points }).filter(({ total }) => total > 0);
  expect(used.map(({ segments }) => segments)).toEqual([
    [{ modelId: 'large', tokens: 5, colorIndex: 0 }],
    [{ modelId: 'small', tokens: 70, colorIndex: 1 }],
  ]);
});

test('shows all time from the first record on', () => {
  const points = [{ hourUnixMs: thisHour - 72 * HOUR_MS, tokenTotal: 5 }];
  // The record lies on 17 May at 14:00. The chart starts at that day's midnight, which makes four
  // daily bars up to the 20th.
  expect(barsOf('all', { points }).map(({ total }) => total)).toEqual([5, 0, 0, 0]);
});

test('ends today at midnight, and before six o’clock at the next hour', () => {
  const formats = formatsOf('en-US');
  const early = new Date(2026, 4, 20, 5, 30).getTime();
  const endsOf = (time: number) =>
    labelTimeAxis(formats, barsOf('today', {}, time), 'today', 900).at(-1)?.text;
  expect([endsOf(now), endsOf(early)]).toEqual(['24:00', '06:00']);
});

test('bars of days hold what was used between two midnights, and say which', () => {
  const day = (count: number) => new Date(2026, 4, 20 - count).getTime();
  const points = [
    { hourUnixMs: day(100) + HOUR_MS, tokenTotal: 1 },
    { hourUnixMs: day(1) + 23 * HOUR_MS, tokenTotal: 2 },
    { hourUnixMs: day(0) + HOUR_MS, tokenTotal: 4 },
  ];
  const latestOf = (range: RangePreset) =>
    barsOf(range, { points })
      .slice(-2)
      .map((bar) => [formatBucketSpan(formatsOf('en-US'), bar, range, 'whole day'), bar.total]);
  expect(latestOf('30d')).toEqual([
    ['05/19 whole day', 2],
    ['05/20 00:00–14:30', 4],
  ]);
  // From midnight a hundred days back the span is a little over 100 days, which makes bars of four
  // days. Twenty-five of them end at midnight on the 20th, and the unfinished day gets a bar of
  // its own.
  expect(latestOf('all')).toEqual([
    ['05/16–05/19', 2],
    ['05/20 00:00–14:30', 4],
  ]);
});

test.each(['Asia/Kolkata', 'Asia/Kathmandu', 'America/St_Johns'])(
  'an hour begins with the clock in %s',
  (zone) => {
    // The zone has to be set before the dates below are built. These zones are off UTC by a
    // fraction of an hour, so rounding to hours of UTC would miss the local full hour.
    vi.stubEnv('TZ', zone);
    const time = new Date(2026, 4, 20, 5, 20).getTime();
    const points = [{ hourUnixMs: new Date(2026, 4, 20, 4).getTime(), tokenTotal: 7 }];
    const bars = barsOf('today', { points }, time);
    const used = bars.filter(({ total }) => total > 0);
    expect(used.map(({ start, end }) => [start, end].map((edge) => new Date(edge).getMinutes()))).toEqual([
      [0, 0],
    ]);
    vi.unstubAllEnvs();
  },
);

test('lists each model once, with its share', () => {
  // Two providers serve "large": 500 + 100 = 600 of 800, hence 75 percent.
  expect(legend).toMatchObject([
    { modelId: 'large', tokens: 600, share: '75.0%' },
    { modelId: 'small', tokens: 200, share: '25.0%' },
  ]);
  // Zero is raised to 1 first. 1900 is 1.9 thousands and goes to 2.5; 51 000 is 5.1 ten-thousands,
  // above the last step, and goes to 10.
  expect([0, 1.2, 1900, 4100, 51_000].map(niceAxisMax)).toEqual([1.5, 1.5, 2500, 6000, 100_000]);
});
