import { createCssVariablesTheme, createHighlighterCore, type ThemedToken } from 'shiki/core';
import { createJavaScriptRegexEngine } from 'shiki/engine/javascript';
import { type BundledLanguage, bundledLanguages } from 'shiki/langs';

const THEME = 'tessarin-semantic';
/** Lines between two breaths, so that a long file doesn't hold up the page. */
const SLICE = 60;

const highlighter = createHighlighterCore({
  engine: createJavaScriptRegexEngine({ forgiving: true }),
  themes: [createCssVariablesTheme({ name: THEME, variablePrefix: '--' })],
});

/** Fences name it by what it shows. */
const grammarOf = (language: string) => (language === 'svg' ? 'xml' : language.toLowerCase());

const isLanguage = (name: string): name is BundledLanguage => Object.hasOwn(bundledLanguages, name);

const escapeText = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');

/** Classes in place of the theme's colours: a strict page takes no styles from markup. */
function toHtml({ content, color = '' }: ThemedToken): string {
  const role = /^var\(--token-([a-z-]+)\)$/.exec(color)?.[1];
  return role ? `<span class="code-${role}">${escapeText(content)}</span>` : escapeText(content);
}

const breathe = () => new Promise((resolve) => setTimeout(resolve));

/** The code as markup of our own; rejects a language that it doesn't know. */
export async function highlightCode(code: string, language: string): Promise<string> {
  const grammar = grammarOf(language);
  if (!isLanguage(grammar)) throw new Error(`Unknown language: ${language}`);
  const { codeToTokensBase, getLastGrammarState, loadLanguage } = await highlighter;
  await loadLanguage(bundledLanguages[grammar]);

  const lines = code.split('\n');
  const html: string[] = [];
  let grammarState: ReturnType<typeof getLastGrammarState> | undefined;
  for (let start = 0; start < lines.length; start += SLICE) {
    if (start > 0) await breathe();
    const tokens = codeToTokensBase(lines.slice(start, start + SLICE).join('\n'), {
      lang: grammar,
      theme: THEME,
      grammarState,
    });
    grammarState = getLastGrammarState(tokens);
    html.push(...tokens.map((line) => line.map(toHtml).join('')));
  }
  return html.join('\n');
}
