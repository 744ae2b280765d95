/*
 * Joins the relay's status with the actions on its attached tabs. Each action goes through change,
 * which lets one request run at a time, reports the outcome and reads the status anew. The owner
 * calls start to load and follow the status, and calls the function it returns to stop following.
 */
import { atom, readonlyType } from 'nanostores';
import type {
  BrowserRelayStatus,
  RelayActionResult,
  RelayAttachedTab,
} from '../../../shared/api/browser_relay_records';
import { activateBrowserRelayTab, detachBrowserRelayTab } from '../../data/browser_relay_operations';
import { formatErrorMessage, notify, toastError } from '../../design/notify';
import { createRelayStatus } from './relay_status';
import { formatRelayBar as t } from './relay_texts';

/** A tab without a title goes by its host's name. */
export function describeRelayTab({ title, url }: RelayAttachedTab): string {
  // The last fallback serves addresses without a host: 'about:blank' parses, but its hostname is
  // empty, so the address itself is shown.
  return title || (URL.canParse(url) && new URL(url).hostname) || url;
}

export function isActiveRelayTab({ activeTabId }: BrowserRelayStatus, tab: RelayAttachedTab): boolean {
  // Without an active id each tab's own flag decides, and a missing flag counts as inactive.
  return activeTabId === null ? tab.active === true : activeTabId === tab.tabId;
}

/** The tabs of the user's own browsers that agents may use. */
export function createRelayTabs() {
  const relay = createRelayStatus();
  const isBusy = atom(false);
  const refresh = () => relay.refresh().catch(() => {}); // What was known stays.

  /** One change at a time. */
  async function change(request: () => Promise<RelayActionResult>, onDone: () => void): Promise<void> {
    // A second request is dropped, not queued.
    if (isBusy.get()) return;
    isBusy.set(true);
    // A rejected request becomes an ordinary failed result, so the code below still shows a toast
    // and frees isBusy.
    const { ok, error } = await request().catch((failure) => ({
      ok: false,
      error: formatErrorMessage(failure, ''),
    }));
    if (ok) {
      onDone();
      await refresh();
    } else {
      toastError(error, t('toastDetachFailed'));
    }
    isBusy.set(false);
  }

  return {
    status: relay.status,
    isBusy: readonlyType(isBusy),

    start(): () => void {
      // Not awaited, so following begins at once and a push that overtakes this read wins.
      void refresh();
      return relay.follow();
    },

    select: ({ tabId, browserId }: RelayAttachedTab) =>
      change(
        () => activateBrowserRelayTab({ tabId, browserId }),
        () => relay.assume({ activeTabId: tabId }),
      ),

    detach: ({ tabId, browserId, title, url }: RelayAttachedTab) =>
      change(
        () => detachBrowserRelayTab({ tabId, browserId }),
        () => notify.success(t('toastDetached'), title || url),
      ),

    detachAll: () =>
      change(
        () => detachBrowserRelayTab({ all: true }),
        () => notify.success(t('toastDetached')),
      ),
  };
}

export type RelayTabs = ReturnType<typeof createRelayTabs>;
