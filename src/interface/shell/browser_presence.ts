import { atom, computed, type ReadableAtom } from 'nanostores';
import type { BrowserSessionStatus } from '../../shared/api/browser_records';
import type { BrowserTabsState } from '../../shared/api/browser_tabs';
import { getBrowserSessionStatus, onInAppBrowserTabsUpdated } from '../data/desktop_api';
import { bridgeEventChannels } from '../stores/bridge_event_channels';
import { createLazyStore } from '../stores/lazy_store';

export interface BrowserPresenceClient {
  getBrowserSessionStatus(): Promise<BrowserSessionStatus | null>;
  onSessionChanged(callback: (status: BrowserSessionStatus) => void): () => void;
  onTabsUpdated(callback: (state: BrowserTabsState) => void): () => void;
}

/** An agent drives a browser, tabs are open in the window's own, or neither. */
export type BrowserPresence = 'running' | 'open' | 'none';

export function createBrowserPresence(client: BrowserPresenceClient): ReadableAtom<BrowserPresence> {
  const isRunning = createLazyStore(atom(false), () => {
    let isPushed = false;
    const stop = client.onSessionChanged((status) => {
      isPushed = true;
      isRunning.set(status.running === true);
    });
    client.getBrowserSessionStatus().then(
      (status) => {
        if (!isPushed && status) isRunning.set(status.running === true);
      },
      () => {}, // The pushes tell it later.
    );
    return stop;
  });
  const hasTabs = createLazyStore(atom(false), () =>
    client.onTabsUpdated(({ tabs }) => hasTabs.set(tabs.length > 0)),
  );
  return computed([isRunning, hasTabs], (running, tabs) => (running ? 'running' : tabs ? 'open' : 'none'));
}

export const browserPresence = createBrowserPresence({
  getBrowserSessionStatus,
  onTabsUpdated: onInAppBrowserTabsUpdated,
  onSessionChanged: (callback) =>
    bridgeEventChannels.browserSessionChanged.subscribe((record) => {
      if (record?.payload) callback(record.payload);
    }),
});
