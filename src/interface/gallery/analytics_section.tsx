/*
 * Renders the analytics part of the gallery from fixed, computed data, so the charts look the same
 * on each load. The module constants are built once on import: a one-hour window feeds the two
 * time series charts, and a separate 24-hour window feeds the token bars. The component only lays
 * them out, with a last chart that gets no series so that its empty text shows.
 */
import { HOUR_MS } from '../../shared/durations';
import type { ChartSeries } from '../analytics/chart/chart_series';
import { TimeSeriesChart } from '../analytics/chart/time_series_chart';
import { buildTokenBars, modelTokenLegend } from '../analytics/models/token_bars';
import { TokenChart } from '../analytics/models/token_chart';
import { FigureCard, FigureGrid } from '../analytics/parts/figure_card';
import { PanelSection } from '../analytics/parts/panel_section';
import { ShareBar } from '../analytics/parts/share_bar';

/**
 * The month is zero-based, so this is 20 May 2026 at 18:00 local time; a fixed moment keeps the
 * axis labels stable.
 */
const now = new Date(2026, 4, 20, 18).getTime();
const range = { fromUnixMs: now - HOUR_MS, toUnixMs: now };

/** Moves between two values, and far up now and then. */
const wave = (low: number, high: number, phase: number, peak?: number) =>
  Array.from({ length: 360 }, (_, index) => {
    // Peaks fall on samples 60, 180 and 300, which is 10, 30 and 50 minutes into the hour.
    const isPeak = peak !== undefined && index % 120 === 60;
    // Sine plus one, halved, runs from 0 to 1, so the value stays within low and high; for 40 and
    // 200 the middle is 120.
    const value = isPeak ? peak : low + ((high - low) * (1 + Math.sin(index / 20 + phase))) / 2;
    // 360 samples 10 seconds apart fill the hour exactly; the last one lies 10 seconds before its
    // end.
    return { atUnixMs: range.fromUnixMs + index * 10_000, value, alert: isPeak };
  });

const stacked: ChartSeries[] = [
  { name: '主进程 Main', colorToken: '--c1', points: wave(2, 6, 0) },
  { name: '渲染进程 Interface', colorToken: '--c6', points: wave(4, 20, 1) },
  { name: 'GPU', colorToken: '--c5', points: wave(1, 8, 2) },
];
const lines: ChartSeries[] = [
  { name: '服务 Service', colorToken: '--c1', points: wave(40, 200, 0, 1400) },
  { name: '内存 Memory', colorToken: '--c3', axis: 'right', points: wave(200, 400, 3) },
];
/**
 * Lies between the 200 ms top of the service wave and its 1400 ms peaks, so only the peaks cross
 * it.
 */
const thresholds = [{ value: 1000, label: '慢 Slow' }];

/**
 * Gives 9000, 6000 and 3000 tokens, which add up to the 18,000 passed to the legend; change both
 * together.
 */
const ranking = ['gpt-5', 'claude', 'gemini'].map((modelId, index) => ({
  modelId,
  tokenTotal: 9000 - index * 3000,
}));
const legend = modelTokenLegend(ranking, 18_000);
const bars = buildTokenBars({
  range: '24h',
  window: { fromUnixMs: now - 24 * HOUR_MS, toUnixMs: now },
  now,
  ranking,
  legend,
  recentCalls: [],
  points: Array.from({ length: 24 }, (_, hour) => ({
    hourUnixMs: now - (24 - hour) * HOUR_MS,
    tokenTotal: 900 + 800 * Math.sin(hour / 3),
  })),
});

export function AnalyticsSection() {
  return (
    <section className="gallery-section">
      <h2>Analytics</h2>
      <div className="gallery-rows">
        <FigureGrid>
          <FigureCard label="工具调用 Tool calls" value="1,284" hint="成功 1,200 · 失败 84" />
          <FigureCard label="缓存命中 Cache hits" value="72.4%" hint="12.3K 来自缓存">
            <ShareBar label="缓存命中 Cache hits" share={0.724} tone="bg-success" />
          </FigureCard>
        </FigureGrid>
        <PanelSection title="用量 Usage">
          <TokenChart bars={bars} range="24h" />
        </PanelSection>
        <PanelSection title="堆叠 Stacked">
          <TimeSeriesChart
            series={stacked}
            range={range}
            chartType="stackedBar"
            stackedTotalLabel="合计 Total"
            unit="%"
            emptyText=""
            ariaLabel="堆叠 Stacked"
          />
        </PanelSection>
        <PanelSection title="曲线 Lines">
          <TimeSeriesChart
            series={lines}
            range={range}
            thresholds={thresholds}
            unit="ms"
            secondaryUnit="MB"
            emptyText=""
            ariaLabel="曲线 Lines"
          />
        </PanelSection>
        <TimeSeriesChart
          series={[]}
          range={range}
          unit=""
          emptyText="所选范围内没有样本 No samples"
          ariaLabel="空 Empty"
        />
      </div>
    </section>
  );
}
