import commonOnes from 'highlight.js/lib/common';

/** By names that the highlighter doesn't know, or takes for something else: to it, "shell" is a recorded session. */
const LANGUAGES: ReadonlyMap<string, string> = new Map([
  ['vue', 'html'],
  ['svelte', 'html'],
  ['astro', 'html'],
  ['shell', 'bash'],
  ['shellscript', 'bash'],
  ['mdx', 'markdown'],
]);

export interface HighlightQuestion {
  code: string;
  language: string;
}

/** Null for a language that nobody knows. */
export type HighlightAnswer = string | null;

async function answer({ code, language: written }: HighlightQuestion): Promise<HighlightAnswer> {
  const language = LANGUAGES.get(written.toLowerCase()) ?? written;
  // The rarer languages come together.
  const { highlight, getLanguage } = commonOnes.getLanguage(language)
    ? commonOnes
    : (await import('highlight.js')).default;
  return getLanguage(language) ? highlight(code, { language, ignoreIllegals: true }).value : null;
}

addEventListener('message', async ({ data }: MessageEvent<HighlightQuestion>) => {
  postMessage(await answer(data));
});
