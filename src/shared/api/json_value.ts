export function isText(value: unknown): value is string {
  return typeof value === 'string';
}

export function isNonBlankText(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '';
}

/** The trimmed text; empty when the value is none. */
export function trimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}

/** The same in small letters, to compare names by. */
export function lowered(value: unknown): string {
  return trimmed(value).toLowerCase();
}

/** Texts to look others up in, whatever their letters and blanks. */
export const normalizedSet = (texts: readonly (string | null | undefined)[]): ReadonlySet<string> =>
  new Set(texts.filter(isNonBlankText).map(lowered));

/** The trimmed text; null when nothing is left of it. */
export function optionalTrimmed(value: unknown): string | null {
  return (typeof value === 'string' && value.trim()) || null;
}

export function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}

export function textOrUndefined(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

export function textOrEmpty(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

export function booleanOrNull(value: unknown): boolean | null {
  return typeof value === 'boolean' ? value : null;
}

export function numberOrNull(value: unknown): number | null {
  return typeof value === 'number' ? value : null;
}

export function finiteOrNull(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? value : null;
}

/** A text as it stands, anything else as compact JSON; null when there is no value. */
export function textOrJson(value: unknown): string | null {
  if (value === undefined || value === null) return null;
  return typeof value === 'string' ? value : JSON.stringify(value);
}
