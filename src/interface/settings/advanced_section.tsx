import { Sliders, Trash2 } from 'lucide-react';
import { Button } from '../design/button';
import { notify } from '../design/notify';
import { formatMessage, useMessages } from '../texts/message_formatter';
import { BrowserProxyPresetsCard } from './browser_proxies/browser_proxy_presets_card';
import { BrowserRelayCard } from './browser_relay/browser_relay_card';
import { clearStorage } from './local_cache';
import { SettingRow, SettingsCard } from './settings_card';

function clearLocalCache(): void {
  try {
    clearStorage(window.localStorage);
  } catch {
    return; // A locked storage holds nothing to clear.
  }
  notify.success(formatMessage('settings.space.cacheClearedToast'));
}

function CacheCard() {
  const t = useMessages();
  return (
    <SettingsCard
      testid="card-client-advanced"
      icon={Sliders}
      heading={t('settings.space.advancedSectionTitle')}
    >
      <SettingRow label={t('settings.space.cacheTitle')} hint={t('settings.space.cacheDesc')}>
        <Button variant="outline" size="sm" onClick={clearLocalCache}>
          <Trash2 aria-hidden />
          {t('settings.space.clearCacheBtn')}
        </Button>
      </SettingRow>
    </SettingsCard>
  );
}

export function AdvancedSection() {
  return (
    <>
      <CacheCard />
      <BrowserProxyPresetsCard />
      <BrowserRelayCard />
    </>
  );
}
