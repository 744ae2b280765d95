import { computed } from 'nanostores';
import { inappBrowser } from '../../browser/in_app_browser';

/** How many tabs the built-in browser of the window has open. */
export const browserTabCount = computed(inappBrowser.state, ({ tabs }) => tabs.length);
