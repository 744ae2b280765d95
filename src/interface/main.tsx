import { createRoot } from 'react-dom/client';
import './design/design.css';
import './shell/shell.css';
import { refreshAppEnvironment } from './shell/app_environment';
import { AppShell } from './shell/app_shell';
import { areas } from './shell/areas';
import { createShell } from './shell/shell';
import { applyStoredTheme } from './stores/theme_store';

const page = document.getElementById('app');
if (!page) throw new Error('The page has no element "app".');

refreshAppEnvironment();
applyStoredTheme();

const shell = createShell(areas);
shell.start();
createRoot(page).render(<AppShell shell={shell} />);
