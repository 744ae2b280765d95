import { atom } from 'nanostores';
import { onInAppBrowserTabsUpdated } from '../../data/desktop_api';
import { createLazyStore } from '../../stores/lazy_store';

/** How many tabs the built-in browser of the window has open. */
export const browserTabCount = createLazyStore(atom(0), () =>
  onInAppBrowserTabsUpdated(({ tabs }) => browserTabCount.set(tabs.length)),
);
