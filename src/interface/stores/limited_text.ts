/** The first code units of a text, without the half of a character that the cut would leave. */
export function limitText(text: string, maxLength: number): string {
  return text.slice(0, maxLength).replace(/[\uD800-\uDBFF]$/, '');
}
