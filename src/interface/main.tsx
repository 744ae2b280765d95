import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import './design/design.css';
import './shell/shell.css';
import { AppShell } from './shell/app_shell';
import { areas } from './shell/areas';
import { waitForPaint } from './shell/first_paint';
import { createShell } from './shell/shell';
import { startLocale } from './stores/locale_store';
import { applyStoredTheme } from './stores/theme_store';

// The window shows nothing before all that is imported here has been read and run: what the first picture doesn't
// need belongs into `page_services` or the shell's `window_parts`.
const page = document.getElementById('app');
if (!page) throw new Error('The page has no element "app".');

applyStoredTheme();
startLocale();

const shell = createShell(areas);
shell.start();
// At once: left to its own schedule, React would let other work in before the first paint.
flushSync(() => createRoot(page).render(<AppShell shell={shell} />));
// Read while the picture is drawn; they run behind it.
for (const link of document.querySelectorAll<HTMLLinkElement>('link[rel="next"]')) link.rel = 'modulepreload';
void waitForPaint()
  .then(() => import('./page_services'))
  .then(({ startPageServices }) => startPageServices());
