import { atom, readonlyType } from 'nanostores';
import { createEmptyRelayStatus } from '../../../shared/api/browser_relay_address';
import type {
  BrowserRelayStatus,
  BrowserRelayTabResult,
  RelayAttachedTab,
} from '../../../shared/api/browser_relay_records';
import {
  activateBrowserRelayTab,
  detachBrowserRelayTab,
  getBrowserRelayStatus,
  onBrowserRelayStatusChanged,
} from '../../data/desktop_api';
import { formatErrorMessage, notify } from '../../design/notify';
import { formatMessage as t } from '../../texts/message_formatter';

export interface RelayTabsState {
  readonly status: BrowserRelayStatus;
  /** One change at a time. */
  readonly isBusy: boolean;
}

/** A tab without a title goes by its host's name. */
export function describeRelayTab({ title, url }: RelayAttachedTab): string {
  return title || (URL.canParse(url) && new URL(url).hostname) || url;
}

export function isActiveRelayTab({ activeTabId }: BrowserRelayStatus, tab: RelayAttachedTab): boolean {
  return activeTabId === null ? tab.active === true : activeTabId === tab.tabId;
}

/** The tabs of the user's own browsers that agents may use. */
export function createRelayTabs() {
  const state = atom<RelayTabsState>({ status: createEmptyRelayStatus(), isBusy: false });
  const change = (changes: Partial<RelayTabsState>) => state.set({ ...state.get(), ...changes });
  let pushCount = 0;

  async function refresh(): Promise<void> {
    const pushCountBefore = pushCount;
    const status = await getBrowserRelayStatus().catch(() => null);
    if (status && pushCount === pushCountBefore) change({ status });
  }

  async function run(operation: Promise<BrowserRelayTabResult>, onDone: () => void): Promise<void> {
    change({ isBusy: true });
    const { ok, error } = await operation.catch((failure) => ({
      ok: false,
      error: formatErrorMessage(failure, ''),
    }));
    if (ok) {
      onDone();
      await refresh();
    } else {
      notify.error(error || t('browser.relay.toastDetachFailed'));
    }
    change({ isBusy: false });
  }

  return {
    state: readonlyType(state),

    start(): () => void {
      void refresh();
      return onBrowserRelayStatusChanged((status) => {
        pushCount += 1;
        change({ status });
      });
    },

    async select({ tabId, browserId }: RelayAttachedTab): Promise<void> {
      if (state.get().isBusy) return;
      await run(activateBrowserRelayTab({ tabId, browserId }), () =>
        change({ status: { ...state.get().status, activeTabId: tabId } }),
      );
    },

    async detach(tab: RelayAttachedTab): Promise<void> {
      if (state.get().isBusy) return;
      const { tabId, browserId, title, url } = tab;
      await run(detachBrowserRelayTab({ tabId, browserId }), () =>
        notify.success(t('browser.relay.toastDetached'), title || url),
      );
    },

    async detachAll(): Promise<void> {
      if (state.get().isBusy) return;
      await run(detachBrowserRelayTab({ all: true }), () => notify.success(t('browser.relay.toastDetached')));
    },
  };
}

export type RelayTabs = ReturnType<typeof createRelayTabs>;
