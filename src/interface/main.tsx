import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import './design/design.css';
import './shell/shell.css';
import { createBrowserRelayClient } from './data/browser_relay_client';
import { setBrowserRelayTransport } from './data/browser_relay_operations';
import { installRichContent } from './install_rich_content';
import { startUpdateNews } from './settings/updates/update_news';
import { refreshAppEnvironment } from './shell/app_environment';
import { AppShell } from './shell/app_shell';
import { areas } from './shell/areas';
import { waitForPaint } from './shell/first_paint';
import { createShell } from './shell/shell';
import { composerDraftStore } from './stores/composer_draft_store';
import { startLocale } from './stores/locale_store';
import { cleanupSessionStorageReferences } from './stores/session_storage_cleanup';
import { applyStoredTheme } from './stores/theme_store';
import { userPreferences } from './stores/user_preferences_store';

const page = document.getElementById('app');
if (!page) throw new Error('The page has no element "app".');

refreshAppEnvironment();
setBrowserRelayTransport(createBrowserRelayClient());
applyStoredTheme();
startLocale();
installRichContent();

const shell = createShell(areas);
shell.start();
// At once: left to its own schedule, React would let other work in before the first paint.
flushSync(() => createRoot(page).render(<AppShell shell={shell} />));
// The last words are written before a reload and a quit.
window.addEventListener('pagehide', composerDraftStore.save);
userPreferences.start();
startUpdateNews();
// It follows what all groups say, for the unread marks and whoever opens one; no first picture needs it.
void waitForPaint()
  .then(() => import('./team_store/group_live_store'))
  .then(({ groupLiveStore }) => groupLiveStore.start());
requestIdleCallback(() => cleanupSessionStorageReferences());
