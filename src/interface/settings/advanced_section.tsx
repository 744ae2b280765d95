/*
 * Builds the advanced part of the settings: a card that empties the local cache, followed by the
 * cards for browser proxies and the browser relay. Clearing takes two steps, as the button merely
 * opens a dialog and the confirmation there does the work. Whether the dialog is open is the
 * card's own state.
 */
import { Sliders, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../design/button';
import { ConfirmDialog } from '../design/confirm_dialog';
import { notify } from '../design/notify';
import { formatMessage, useMessages } from '../texts/message_formatter';
import { createScreenTexts } from '../texts/screen_texts';
import { BrowserProxyPresetsCard } from './browser_proxies/browser_proxy_presets_card';
import { BrowserRelayCard } from './browser_relay/browser_relay_card';
import { clearStorage } from './local_cache';
import { SettingRow, SettingsCard } from './settings_card';

/**
 * Only the dialog's title and question come from here; the other texts of the card come from the
 * shared messages.
 */
const { useTexts } = createScreenTexts({
  'zh-CN': {
    title: '清理缓存和草稿？',
    question: '未发送的草稿也会一并删除，且无法恢复。你创建的分组和排序会保留。',
  },
  'en-US': {
    title: 'Clear the cache and all drafts?',
    question: 'Unsent drafts are deleted, too, for good. Your folders and their order stay.',
  },
});

function clearLocalCache(): void {
  // Reading window.localStorage can itself throw where the browser denies access, so it has to
  // stand inside the try.
  try {
    clearStorage(window.localStorage);
  } catch {
    return; // A locked storage holds nothing to clear.
  }
  // Reached only if clearing did not throw. This runs outside of a component's render, where the
  // useMessages hook can't be called, hence formatMessage.
  notify.success(formatMessage('settings.space.cacheClearedToast'));
}

function CacheCard() {
  const t = useMessages();
  const texts = useTexts();
  const [isAsking, setAsking] = useState(false);
  return (
    <SettingsCard
      testid="card-client-advanced"
      icon={Sliders}
      heading={t('settings.space.advancedSectionTitle')}
    >
      <SettingRow label={t('settings.space.cacheTitle')} hint={t('settings.space.cacheDesc')}>
        <Button variant="outline" size="sm" onClick={() => setAsking(true)}>
          <Trash2 aria-hidden />
          {t('settings.space.clearCacheBtn')}
        </Button>
      </SettingRow>
      <ConfirmDialog
        open={isAsking}
        title={texts.title}
        question={texts.question}
        action={t('settings.space.clearCacheBtn')}
        testids={{ dialog: 'clear-cache-dialog', confirm: 'clear-cache-confirm' }}
        onConfirm={() => {
          setAsking(false);
          clearLocalCache();
        }}
        onClose={() => setAsking(false)}
      />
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
