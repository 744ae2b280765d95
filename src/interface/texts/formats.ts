import { useStore } from '@nanostores/react';
import { useSyncExternalStore } from 'react';
import type { AppLocale } from '../../shared/api/locale';
import { appLocale } from './active_locale';

type Figure = number | null | undefined;

/** Stands in place of a figure that nobody knows. */
const NO_FIGURE = '—';

const isKnown = (value: Figure): value is number => typeof value === 'number' && !Number.isNaN(value);
/** Formatting a time beyond the calendar throws, and would take the page with it. */
const isTime = (unixMs: Figure): unixMs is number => isKnown(unixMs) && Math.abs(unixMs) <= 8.64e15;

const tokenScales = [
  [1e3, 'K'],
  [1e6, 'M'],
  [1e9, 'B'],
] as const;

const minute: Intl.DateTimeFormatOptions = { hour: '2-digit', minute: '2-digit' };
const day: Intl.DateTimeFormatOptions = { month: '2-digit', day: '2-digit' };

function createFormats(locale: AppLocale) {
  const whole = new Intl.NumberFormat(locale, { maximumFractionDigits: 0 });
  const short = new Intl.NumberFormat(locale, { maximumFractionDigits: 1 });
  const moment = new Intl.DateTimeFormat(locale, { ...day, ...minute, hourCycle: 'h23' });
  const earlierMoment = new Intl.DateTimeFormat(locale, {
    year: 'numeric',
    ...day,
    ...minute,
    hourCycle: 'h23',
  });
  const isOfThisYear = (unixMs: number) => new Date(unixMs).getFullYear() === new Date().getFullYear();
  const callTime = new Intl.DateTimeFormat(locale, {
    ...day,
    ...minute,
    second: '2-digit',
    hourCycle: 'h23',
  });
  const monthDay = new Intl.DateTimeFormat(locale, day);
  const clock = new Intl.DateTimeFormat(locale, { ...minute, hourCycle: 'h23' });

  return {
    locale,
    formatCount: (value: Figure): string => (isKnown(value) ? whole.format(value) : NO_FIGURE),
    formatDecimal: (value: Figure): string => (isKnown(value) ? short.format(value) : NO_FIGURE),
    /** A fraction of 1. */
    formatPercent: (value: Figure): string => (isKnown(value) ? `${short.format(value * 100)}%` : NO_FIGURE),

    formatCompactCount(value: Figure): string {
      if (!isKnown(value)) return NO_FIGURE;
      const count = Math.max(0, value);
      if (Math.round(count) < 1000) return whole.format(Math.round(count));
      const tenths = (scale: number) => Math.round((count / scale) * 10) / 10;
      const [scale, letter] = tokenScales.find(([candidate]) => tenths(candidate) < 1000) ?? [1e9, 'B'];
      return `${short.format(tenths(scale))}${letter}`;
    },

    /** Month, day, hour and minute, of other years the year too; always on the 24-hour clock. */
    formatMoment: (unixMs: Figure): string =>
      unixMs && isTime(unixMs) ? (isOfThisYear(unixMs) ? moment : earlierMoment).format(unixMs) : NO_FIGURE,
    /** The same with seconds, for what happens often. */
    formatCallTime: (unixMs: Figure): string =>
      unixMs && isTime(unixMs) ? callTime.format(unixMs) : NO_FIGURE,
    formatCallSpan: (fromUnixMs: number, toUnixMs: number): string =>
      isTime(fromUnixMs) && isTime(toUnixMs) ? callTime.formatRange(fromUnixMs, toUnixMs) : NO_FIGURE,
    formatMonthDay: (unixMs: number): string => (isTime(unixMs) ? monthDay.format(unixMs) : NO_FIGURE),
    formatClock: (unixMs: number): string => (isTime(unixMs) ? clock.format(unixMs) : NO_FIGURE),
  };
}

export type Formats = ReturnType<typeof createFormats>;

const madeFormats = new Map<string, Formats>();

/** Tells time zones apart by summer and winter: to ask for their names is dear, too. */
const zoneNow = (): string => [0, 6].map((month) => new Date(2027, month).getTimezoneOffset()).join();

/** Formatters are dear to make, and a table asks for them in every cell. Each keeps the time zone of its first moment. */
export function formatsOf(locale: AppLocale): Formats {
  const key = `${locale} ${zoneNow()}`;
  const known = madeFormats.get(key) ?? createFormats(locale);
  madeFormats.set(key, known);
  return known;
}

function onReturn(look: () => void): () => void {
  window.addEventListener('focus', look);
  return () => window.removeEventListener('focus', look);
}

/** For components: drawn anew when the locale changes, or the time zone while the user was away. */
export function useFormats(): Formats {
  const locale = useStore(appLocale);
  return useSyncExternalStore(onReturn, () => formatsOf(locale));
}

/** For texts that are written once, not drawn. */
export const formatCount = (value: Figure): string => formatsOf(appLocale.get()).formatCount(value);

/** "128K": what a model can take. */
export function formatContextSize(tokens: number): string {
  if (tokens >= 1_000_000) return `${Math.round(tokens / 1_000_000)}M`;
  return tokens >= 1000 ? `${Math.round(tokens / 1000)}K` : String(tokens);
}

/** "12.3k": what a conversation holds. */
export function formatTokenCount(count: number): string {
  return count >= 1000 ? `${(count / 1000).toFixed(1).replace(/\.0$/, '')}k` : String(count);
}

/** "1.5 KB", always in steps of 1,024. */
export function formatBytes(bytes: Figure, unknown = ''): string {
  if (!isKnown(bytes) || !Number.isFinite(bytes) || bytes < 0) return unknown;
  if (bytes < 1024) return `${Math.round(bytes)} B`;
  const units = ['KB', 'MB', 'GB', 'TB'];
  let size = bytes / 1024;
  while (Math.round(size * 10) >= 10_240 && units.length > 1) {
    size /= 1024;
    units.shift();
  }
  return `${size.toFixed(1)} ${units[0]}`;
}

/** A duration as it stands in lists, where figures are below each other: "1.0s", "2m 5s". */
export function formatDuration(durationMs: Figure): string {
  if (!isKnown(durationMs) || !Number.isFinite(durationMs) || durationMs < 0) return NO_FIGURE;
  const milliseconds = Math.round(durationMs);
  if (milliseconds < 1000) return `${milliseconds}ms`;
  if (milliseconds < 60_000) return `${(milliseconds / 1000).toFixed(1)}s`;
  const seconds = Math.round(milliseconds / 1000);
  return `${Math.floor(seconds / 60)}m ${seconds % 60}s`;
}

/** The duration of a conversation's step; empty for no time at all. */
export function formatDurationMs(durationMs: number): string {
  if (!Number.isFinite(durationMs) || durationMs <= 0) return '';
  if (durationMs < 1000) return `${Math.max(1, Math.round(durationMs))}ms`;
  return `${Math.round(durationMs / 100) / 10}s`;
}

/** How long something has been going on. */
export function formatElapsedSeconds(elapsedMs: number): string {
  return `${Number.isFinite(elapsedMs) && elapsedMs > 0 ? Math.floor(elapsedMs / 1000) : 0}s`;
}
