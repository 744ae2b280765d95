/*
 * Holds the English wording for the browser relay: its connection states, its attached tabs and
 * the messages after detaching one.
 */
import type { browser as reference } from '../zh_cn/browser';

/**
 * The type comes from the Chinese texts, so a key missing or misspelled here fails the type check.
 */
export const browser: typeof reference = {
  relay: {
    driverBadge: 'Everyday browser relay',
    statusConnected: 'Relay connected',
    statusListening: 'Relay waiting for extension',
    statusOffline: 'Relay disconnected',
    noBrowsers: 'No browsers connected',
    noAttachedTabs: 'No tabs attached',
    switchTabTitle: 'Switch to this attached tab',
    detachTab: 'Detach',
    detachAll: 'Detach all',
    openSettings: 'Relay settings',
    debuggingBannerHint: 'Attached (the browser shows a debugging banner at the top)',
    toastDetached: 'Tab detached',
    toastDetachFailed: 'Couldn’t detach the tab',
  },
};
