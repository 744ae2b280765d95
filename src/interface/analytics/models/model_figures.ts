/*
 * Turns the figures of a model or of one call into the texts for cache rate and speed. Both
 * functions are pure, take the wording and formats from the caller, and have a text for a missing
 * figure.
 */
import type { ModelUsageRow, RecentModelCall } from '../../../shared/api/usage_records';
import type { Formats } from '../../texts/formats';
import type { ModelsTexts } from './models_texts';

type Figures = ModelUsageRow | RecentModelCall;

interface CacheRateText {
  text: string;
  title?: string;
  isAnomalous: boolean;
}

export function describeCacheRate(row: Figures, texts: ModelsTexts, formats: Formats): CacheRateText {
  // The two row types name the rate differently. A rate of 0 counts as known; only null and
  // undefined read as not reported.
  const rate = 'cacheRate' in row ? row.cacheRate : row.cacheHitRate;
  const isKnown = rate !== null && rate !== undefined;
  const isAnomalous = isKnown && row.cacheRateAnomaly === true;
  const steps = row.cacheReportedRequestCount ?? 0;
  // These form the tooltip; with none, the empty join becomes undefined.
  const notes = [
    ...(isKnown ? [] : [texts.nothingReported]),
    ...(steps > 0 ? [texts.reportedSteps(formats.formatCount(steps))] : []),
    ...(isAnomalous ? [texts.cacheAnomaly] : []),
  ];
  return {
    text: isKnown ? formats.formatPercent(rate) : texts.notReported,
    title: notes.join(' · ') || undefined,
    isAnomalous,
  };
}

/** Output tokens a second: as measured by the daemon, else over the whole time that the calls took. */
export function formatThroughput(formats: Formats, row: Figures, durationMs: number | undefined): string {
  const { tps = 0, outputTokens = 0 } = row;
  const seconds = (durationMs ?? 0) / 1000;
  // With no tps above 0, 500 tokens in 2,000 ms give 250 tok/s. Zero tokens or no time give a
  // dash.
  const speed = tps > 0 ? tps : outputTokens > 0 && seconds > 0 ? outputTokens / seconds : null;
  return speed === null ? '—' : `${formats.formatDecimal(speed)} tok/s`;
}
