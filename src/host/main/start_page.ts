/**
 * A window's page until the interface is there: nothing but the colour of the theme, which the interface keeps in the
 * storage that all pages from files share. In any other colour each start would flash.
 */
export const START_PAGE = `<!doctype html>
<title>tessarin</title>
<script>
  const theme = localStorage.getItem('kyt.theme') ?? 'system';
  const isDark = theme === 'system' ? matchMedia('(prefers-color-scheme: dark)').matches : theme === 'dark';
  document.documentElement.style.background = isDark ? '#0c0f14' : '#f6f7f9';
</script>
`;
