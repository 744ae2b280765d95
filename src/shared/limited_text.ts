/** The first code units of a text, without the half of a character that the cut would leave. */
export function limitText(text: string, maxLength: number): string {
  return text.length <= maxLength ? text : text.slice(0, maxLength).replace(/[\uD800-\uDBFF]$/, '');
}

/** More than a line comes from. What it is made of may be a whole document. */
const READ_LENGTH = 2000;

/** As much of a text as a line that is made from it can come from. Its end says that more follows, also after blanks. */
export function beginningOf(text: string): string {
  const whole = text.trim();
  return whole.length > READ_LENGTH ? `${limitText(whole, READ_LENGTH)}…` : whole;
}
