/** A time in ISO 8601, or the empty text when the value is none. */
export function toIsoTime(unixMs: unknown): string {
  const date = new Date(typeof unixMs === 'number' && unixMs > 0 ? unixMs : Number.NaN);
  return Number.isNaN(date.getTime()) ? '' : date.toISOString();
}
