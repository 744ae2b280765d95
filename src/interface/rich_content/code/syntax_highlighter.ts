import highlighter from 'highlight.js/lib/common';

/** More than this would hold up the page. */
const MAX_LENGTH = 60_000;
/** By names that the highlighter doesn't know, or takes for something else: to it, "shell" is a recorded session. */
const LANGUAGES: ReadonlyMap<string, string> = new Map([
  ['vue', 'html'],
  ['svelte', 'html'],
  ['astro', 'html'],
  ['shell', 'bash'],
  ['shellscript', 'bash'],
  ['mdx', 'markdown'],
]);

/** The code as the highlighter's own markup around escaped text; rejects a language that nobody knows. */
export async function highlightCode(code: string, writtenLanguage: string): Promise<string> {
  const language = LANGUAGES.get(writtenLanguage.toLowerCase()) ?? writtenLanguage;
  if (code.length > MAX_LENGTH) throw new Error('The code is too long.');
  // The rarer languages come together, and register themselves.
  if (!highlighter.getLanguage(language)) await import('highlight.js');
  if (!highlighter.getLanguage(language)) throw new Error(`Unknown language: ${language}`);
  return highlighter.highlight(code, { language, ignoreIllegals: true }).value;
}
