/**
 * A window's page until the interface is there: nothing but the colour of the theme that the user has chosen. In any
 * other colour each start would flash. It may not look into the storage itself: in a document's first moment the browser
 * can give it an empty one, which the interface behind it would then keep.
 */
export function buildStartPage(theme: unknown): string {
  const darkMedia = theme === 'dark' ? 'all' : theme === 'light' ? 'not all' : '(prefers-color-scheme: dark)';
  return `<!doctype html>
<title>tessarin</title>
<style>
  html { background: #f6f7f9; }
  @media ${darkMedia} { html { background: #0c0f14; } }
</style>
`;
}
