/** The text that an encoded one stands for; a stray percent sign leaves it as it is. */
export function decodePercent(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
