import { limitText } from '../../../shared/limited_text';

/** What the browser edits in one piece without anybody noticing. */
export const EDITED_AT_ONCE = 50_000;
const PARAGRAPH = 4000;

/** Parts a long text at its line feeds; only a line that is long itself is cut. */
export function divideIntoParagraphs(text: string): readonly string[] {
  if (text.length <= 2 * PARAGRAPH) return [text];
  const paragraphs: string[] = [];
  for (let start = 0; start < text.length; start += paragraphs.at(-1)?.length ?? 0) {
    const lineEnd = text.indexOf('\n', start + PARAGRAPH) + 1 || text.length;
    paragraphs.push(limitText(text.slice(start, lineEnd), EDITED_AT_ONCE));
  }
  return paragraphs;
}
