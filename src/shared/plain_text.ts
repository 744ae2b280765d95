/** A value's own text; some values, such as records without a prototype, have none and would throw. */
export function plainText(value: unknown): string {
  try {
    return String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}
