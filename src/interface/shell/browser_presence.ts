/*
 * Reduces two sources to one value: whether an agent's browser session runs, and whether the
 * in-app browser has tabs. The session's state comes from one request and from pushed changes, and
 * a push outranks the answer to the request. A running session also outranks open tabs, so 'open'
 * means tabs without a running session.
 */
import { atom, computed, type ReadableAtom } from 'nanostores';
import type { BrowserSessionStatus } from '../../shared/api/browser_records';
import { inappBrowser } from '../browser/in_app_browser';
import { getBrowserSessionStatus } from '../data/browser_operations';
import { bridgeEventChannels } from '../stores/bridge_event_channels';
import { createLazyStore } from '../stores/lazy_store';

interface BrowserPresenceClient {
  getBrowserSessionStatus(): Promise<BrowserSessionStatus | null>;
  onSessionChanged(callback: (status: BrowserSessionStatus) => void): () => void;
  readonly hasTabs: ReadableAtom<boolean>;
}

/** An agent drives a browser, tabs are open in the window's own, or neither. */
type BrowserPresence = 'running' | 'open' | 'none';

function createBrowserPresence(client: BrowserPresenceClient): ReadableAtom<BrowserPresence> {
  const isRunning = createLazyStore(atom(false), () => {
    let isPushed = false;
    // Listens before it asks, so that no change is lost while the request is under way. If a push
    // says running and a late answer says not running, isPushed keeps the pushed value.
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
  return computed([isRunning, client.hasTabs], (running, tabs) =>
    running ? 'running' : tabs ? 'open' : 'none',
  );
}

export const browserPresence = createBrowserPresence({
  getBrowserSessionStatus,
  hasTabs: computed(inappBrowser.state, ({ tabs }) => tabs.length > 0),
  onSessionChanged: (callback) =>
    bridgeEventChannels.browserSessionChanged.subscribe((record) => {
      if (record?.payload) callback(record.payload);
    }),
});
