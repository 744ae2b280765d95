/*
 * Draws the relay's state as one wrapping row: a state badge and the connected browsers on the
 * left, the attached tabs and the way to the settings on the right. RelayStatusBar subscribes to
 * the status and busy stores of the relay it is given and hands plain values down to
 * ConnectedBrowsers and AttachedTab. Clicks go back through the relay's select, detach and
 * detachAll, and what they change comes in again through the stores. The components keep no state
 * of their own.
 */
import { useStore } from '@nanostores/react';
import { Settings2, X } from 'lucide-react';
import type { BrowserRelayStatus, RelayAttachedTab } from '../../../shared/api/browser_relay_records';
import { relayBrowserNeedsExtensionUpdate } from '../../data/browser_operations';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { mergeClasses } from '../../design/merge_classes';
import { describeRelayBrowserKind } from './relay_browser_kinds';
import { describeRelayTab, isActiveRelayTab, type RelayTabs } from './relay_tabs';
import { useExtensionUpdateHint, useRelayTexts } from './relay_texts';

/**
 * Looked up by status.state, so a new state needs an entry here before the bar can draw it. The
 * bar has no text of its own for an error: it reads like offline, and only the badge's variant
 * tells the two apart. As const keeps each textKey a literal, which the text function needs
 * because it accepts only known short names.
 */
const STATE_BADGES = {
  connected: { variant: 'success', textKey: 'statusConnected' },
  listening: { variant: 'info', textKey: 'statusListening' },
  error: { variant: 'destructive', textKey: 'statusOffline' },
  offline: { variant: 'secondary', textKey: 'statusOffline' },
} as const;

function ConnectedBrowsers({ status: { connectedBrowsers } }: { status: BrowserRelayStatus }) {
  // Besides giving the text function, this hook subscribes to the messages, so the names are drawn
  // anew in another locale.
  const { bar: t } = useRelayTexts();
  const updateHint = useExtensionUpdateHint();
  // Both hooks stand above this return because React needs the same hooks in the same order at
  // each drawing, and the list can go from empty to filled while the component stays mounted.
  if (connectedBrowsers.length === 0) {
    return <span data-testid="relay-status-bar-no-browsers">{t('noBrowsers')}</span>;
  }
  // Items are keyed by browserId, since two browsers may be of one kind. Two entries of kind
  // 'edge' then have separate group ids but share the badge's test id, which is built from the
  // kind.
  return (
    <ul data-testid="relay-status-bar-browsers" className="flex flex-wrap items-center gap-control-tight">
      {connectedBrowsers.map((browser) => (
        <li
          key={browser.browserId}
          data-testid={`relay-bar-browser-group-${browser.browserId}`}
          className="flex items-center gap-control-tight"
        >
          <Badge size="2xs" variant="outline" testid={`relay-bar-browser-${browser.browserKind}`}>
            {describeRelayBrowserKind(browser.browserKind)} · {browser.browserName}
          </Badge>
          {relayBrowserNeedsExtensionUpdate(browser) && (
            <span
              data-testid={`relay-bar-extension-update-hint-${browser.browserId}`}
              title={updateHint}
              className="max-w-preset truncate text-warning-foreground-aa"
            >
              {updateHint}
            </span>
          )}
        </li>
      ))}
    </ul>
  );
}

interface AttachedTabProps {
  tab: RelayAttachedTab;
  isActive: boolean;
  /**
   * True while any change of the relay runs, also one begun on another tab, so both buttons of
   * every tab are disabled together.
   */
  isBusy: boolean;
  relay: RelayTabs;
}

function AttachedTab({ tab, isActive, isBusy, relay }: AttachedTabProps) {
  const { bar: t } = useRelayTexts();
  const name = tab.title || tab.url;
  // Used alone as the tooltip, and with the tab's name as the accessible label, so that a screen
  // reader can tell the detach buttons of several tabs apart.
  const detachLabel = t('detachTab');
  // Choosing and detaching are two buttons side by side, because HTML allows no button inside
  // another. For a tab that isn't active aria-current becomes undefined, which leaves the
  // attribute out; a plain false would be written as "false".
  return (
    <li
      data-testid={`relay-attached-tab-${tab.tabId}`}
      className={mergeClasses(
        'flex h-icon-md items-center rounded-full border border-border-subtle bg-card',
        isActive && 'border-accent-border bg-accent text-accent-foreground',
      )}
    >
      <button
        type="button"
        data-testid={`relay-select-tab-${tab.tabId}`}
        aria-current={isActive || undefined}
        title={`${t('switchTabTitle')}: ${name}`}
        disabled={isBusy}
        onClick={() => relay.select(tab)}
        className="flex h-full max-w-preset items-center gap-stack rounded-l-full pl-card-pad-sm outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
      >
        <span className="font-mono">{describeRelayBrowserKind(tab.browserKind)}</span>
        <span className="truncate">{describeRelayTab(tab)}</span>
      </button>
      <button
        type="button"
        data-testid={`relay-detach-tab-${tab.tabId}`}
        aria-label={`${detachLabel} ${name}`}
        title={detachLabel}
        disabled={isBusy}
        onClick={() => relay.detach(tab)}
        className="flex h-full items-center rounded-r-full px-control-tight outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
      >
        <X aria-hidden className="size-icon-2xs" />
      </button>
    </li>
  );
}

interface RelayStatusBarProps {
  relay: RelayTabs;
  onOpenSettings(): void;
}

/** Which of the user's own browsers are connected, and which of their tabs agents may use. */
export function RelayStatusBar({ relay, onOpenSettings }: RelayStatusBarProps) {
  const { bar: t } = useRelayTexts();
  const status = useStore(relay.status);
  // Only the tab buttons and the detach-all button heed this. The settings button stays usable
  // during a change.
  const isBusy = useStore(relay.isBusy);
  const { variant, textKey } = STATE_BADGES[status.state];
  // Decides on the debugging hint, the tab list and the detach-all button together; without tabs a
  // short text stands in their place. In the list the key joins browserId and tabId, so equal tab
  // ids from two browsers still give distinct keys.
  const hasTabs = status.attachedTabs.length > 0;
  return (
    <div
      data-testid="relay-status-bar"
      data-driver-kind="relay"
      className="flex min-h-control-sm shrink-0 flex-wrap items-center gap-x-panel gap-y-stack border-border-subtle border-b px-panel py-micro text-2xs text-muted-foreground"
    >
      <div className="flex flex-wrap items-center gap-item-gap">
        <Badge size="2xs" variant={variant} testid="relay-status-bar-badge">
          {t(textKey)}
        </Badge>
        <ConnectedBrowsers status={status} />
        {hasTabs && (
          <span
            data-testid="relay-debugging-hint"
            title={t('debuggingBannerHint')}
            className="max-w-preset truncate"
          >
            {t('debuggingBannerHint')}
          </span>
        )}
      </div>
      <div className="ml-auto flex flex-wrap items-center justify-end gap-item-gap">
        {hasTabs ? (
          <>
            <ul data-testid="relay-attached-tabs-list" className="flex flex-wrap justify-end gap-stack">
              {status.attachedTabs.map((tab) => (
                <AttachedTab
                  key={`${tab.browserId} ${tab.tabId}`}
                  tab={tab}
                  isActive={isActiveRelayTab(status, tab)}
                  isBusy={isBusy}
                  relay={relay}
                />
              ))}
            </ul>
            <Button
              testid="relay-detach-all-btn"
              variant="destructive-ghost"
              size="2xs"
              disabled={isBusy}
              onClick={relay.detachAll}
            >
              {t('detachAll')}
            </Button>
          </>
        ) : (
          <span data-testid="relay-status-bar-no-tabs">{t('noAttachedTabs')}</span>
        )}
        <Button testid="relay-open-settings-btn" variant="ghost" size="2xs" onClick={onOpenSettings}>
          <Settings2 aria-hidden />
          {t('openSettings')}
        </Button>
      </div>
    </div>
  );
}
