import { useStore } from '@nanostores/react';
import { Cable, RefreshCw } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { BrowserRelayStatus } from '../../../shared/api/browser_relay_records';
import { useRelayTexts } from '../../browser/relay/relay_texts';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { LoadingLine } from '../../design/loading_line';
import { mergeClasses } from '../../design/merge_classes';
import { formatErrorMessage } from '../../design/notify';
import { useMessages } from '../../texts/message_formatter';
import { createScreenTexts } from '../../texts/screen_texts';
import { SettingsCard } from '../settings_card';
import { ConnectedBrowsers } from './connected_browsers';
import { RelayExport } from './relay_export';
import { RelayPairing } from './relay_pairing';
import { createRelaySettings } from './relay_settings';

const { useTexts: useMissingText } = createScreenTexts({
  'zh-CN': '此版本还没有可导出的浏览器扩展。',
  'en-US': 'This version has no browser extension to export yet.',
});

const STATE_BADGES = {
  connected: { variant: 'success', text: 'statusConnected' },
  listening: { variant: 'info', text: 'statusListening' },
  error: { variant: 'destructive', text: 'statusError' },
  offline: { variant: 'secondary', text: 'statusOffline' },
} as const;

function RelayState({ state, wsUrl }: BrowserRelayStatus) {
  const { setting: t } = useRelayTexts();
  const { variant, text } = STATE_BADGES[state];
  return (
    <div className="flex flex-wrap items-center gap-item-gap">
      <Badge variant={variant} testid="relay-connection-badge">
        {t(text)}
      </Badge>
      <Badge variant="outline">{t('badgeBeta')}</Badge>
      <code data-testid="relay-ws-url" className="select-text font-mono text-muted-foreground text-xs">
        {wsUrl}
      </code>
    </div>
  );
}

function Guide({ hasExtension }: { hasExtension: boolean }) {
  const { setting: t } = useRelayTexts();
  const missing = useMissingText();
  const box = 'flex min-w-none flex-col gap-item-gap rounded-lg bg-muted/subtle p-card-compact text-xs';
  const list = 'flex flex-col gap-control-tight pl-panel text-muted-foreground';
  return (
    <div className="grid gap-item-gap sm:grid-cols-2">
      {hasExtension ? (
        <section className={box}>
          <h3 className="font-medium text-sm">{t('guideTitle')}</h3>
          <ol className={mergeClasses(list, 'list-decimal')}>
            <li>{t('guideStep1')}</li>
            <li>{t('guideStep2')}</li>
            <li>{t('guideStep3')}</li>
          </ol>
        </section>
      ) : (
        <p className={box}>{missing}</p>
      )}
      <section data-testid="relay-security-rules" className={box}>
        <h3 className="font-medium text-sm">{t('securityTitle')}</h3>
        <ul className={mergeClasses(list, 'list-disc')}>
          <li>{t('securityRuleAttach')}</li>
          <li>{t('securityRuleBanner')}</li>
          <li>{t('securityRuleLocal')}</li>
        </ul>
      </section>
    </div>
  );
}

/** Connects the user's own browsers, with the sign-ins that they have, to the agents. */
export function BrowserRelayCard() {
  const { setting: t } = useRelayTexts();
  const texts = useMessages();
  const [settings] = useState(createRelaySettings);
  useEffect(settings.start, []);
  const status = useStore(settings.status);
  const { busyParts, config } = useStore(settings.state);
  const isLoading = busyParts.includes('status');
  // As long as nobody knows, the steps are said to help.
  const hasExtension = config?.extensionVersion !== null;
  return (
    <SettingsCard
      testid="card-settings-browser-relay"
      icon={Cable}
      heading={t('title')}
      description={t('subtitle')}
      aside={
        <Button
          variant="outline"
          size="sm"
          testid="relay-refresh-btn"
          disabled={isLoading}
          onClick={settings.load}
        >
          <RefreshCw aria-hidden className={mergeClasses(isLoading && 'motion-safe:animate-spin')} />
          {t('refreshButton')}
        </Button>
      }
    >
      {isLoading && !config ? (
        <LoadingLine>{texts('common.loading')}</LoadingLine>
      ) : (
        <>
          <RelayState {...status} />
          {status.lastError && (
            <p
              role="alert"
              data-testid="relay-error-banner"
              className="break-words rounded-lg border border-destructive/veil bg-destructive/wash px-card-compact py-card-pad-sm text-destructive-text text-xs"
            >
              {formatErrorMessage(status.lastError)}
            </p>
          )}
          <ConnectedBrowsers browsers={status.connectedBrowsers} hasExtension={hasExtension} />
          <RelayPairing settings={settings} />
          <RelayExport settings={settings} />
          <Guide hasExtension={hasExtension} />
        </>
      )}
    </SettingsCard>
  );
}
