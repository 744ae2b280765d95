import type { RelayConnectedBrowser } from '../../../shared/api/browser_relay_records';
import { describeRelayBrowserKind } from '../../browser/relay/relay_browser_kinds';
import { useExtensionUpdateHint, useRelayTexts } from '../../browser/relay/relay_texts';
import { relayBrowserNeedsExtensionUpdate } from '../../data/browser_operations';
import { Badge } from '../../design/badge';
import { useMessages } from '../../texts/message_formatter';
import { createScreenTexts } from '../../texts/screen_texts';

/** Without the steps that lead to one. */
const { useTexts: useNoneText } = createScreenTexts({
  'zh-CN': '暂未检测到日常浏览器扩展接入。',
  'en-US': 'No browser extension connected yet.',
});

function ConnectedBrowser({ browser }: { browser: RelayConnectedBrowser }) {
  const t = useMessages();
  const updateHint = useExtensionUpdateHint();
  const { browserId, browserKind, browserName, extensionVersion, attachedTabCount } = browser;
  return (
    <li
      data-testid={`relay-browser-item-${browserKind}`}
      className="flex items-center gap-item-gap px-card-compact py-card-pad-sm"
    >
      <Badge variant="outline">{describeRelayBrowserKind(browserKind)}</Badge>
      <div className="flex min-w-none flex-1 flex-col">
        <span className="truncate text-sm">
          {browserName}
          {extensionVersion && (
            <span className="ml-control-tight font-mono text-2xs text-muted-foreground">
              v{extensionVersion}
            </span>
          )}
        </span>
        {relayBrowserNeedsExtensionUpdate(browser) && (
          <span
            data-testid={`relay-extension-update-hint-${browserId}`}
            className="text-warning-foreground-aa text-xs"
          >
            {updateHint}
          </span>
        )}
      </div>
      <Badge variant="secondary">
        {attachedTabCount} {t('settings.space.browserRelay.attachedCountSuffix', { count: attachedTabCount })}
      </Badge>
    </li>
  );
}

interface ConnectedBrowsersProps {
  browsers: readonly RelayConnectedBrowser[];
  /** There is an extension that could connect one. */
  hasExtension: boolean;
}

export function ConnectedBrowsers({ browsers, hasExtension }: ConnectedBrowsersProps) {
  const { setting: t } = useRelayTexts();
  const noneText = useNoneText();
  return (
    <section className="flex flex-col gap-item-gap">
      <h3 className="flex items-center gap-control-tight font-medium text-sm">
        {t('connectedBrowsersTitle')}
        <span className="text-muted-foreground tabular-nums">{browsers.length}</span>
      </h3>
      {browsers.length === 0 ? (
        <p data-testid="relay-browsers-empty" className="text-muted-foreground text-xs">
          {hasExtension ? t('connectedBrowsersEmpty') : noneText}
        </p>
      ) : (
        <ul
          data-testid="relay-browsers-list"
          className="divide-y divide-border-subtle rounded-lg border border-border-subtle"
        >
          {browsers.map((browser) => (
            <ConnectedBrowser key={browser.browserId} browser={browser} />
          ))}
        </ul>
      )}
    </section>
  );
}
