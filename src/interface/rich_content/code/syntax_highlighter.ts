import highlighter from 'highlight.js/lib/common';

/** More than this would hold up the page. */
const MAX_LENGTH = 60_000;
/** Languages that mix others as HTML does. */
const LIKE_HTML = new Set(['vue', 'svelte', 'astro']);

/** The code as the highlighter's own markup around escaped text; rejects a language that nobody knows. */
export async function highlightCode(code: string, writtenLanguage: string): Promise<string> {
  const language = LIKE_HTML.has(writtenLanguage.toLowerCase()) ? 'html' : writtenLanguage;
  if (code.length > MAX_LENGTH) throw new Error('The code is too long.');
  // The rarer languages come together, and register themselves.
  if (!highlighter.getLanguage(language)) await import('highlight.js');
  if (!highlighter.getLanguage(language)) throw new Error(`Unknown language: ${language}`);
  return highlighter.highlight(code, { language, ignoreIllegals: true }).value;
}
