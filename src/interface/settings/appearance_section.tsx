/*
 * Offers the choice of theme and language as two rows of tiles. Each row takes its options from a
 * constant table and its selected value from a store, and hands the chosen id straight to a
 * setter. The card keeps no state of its own: a choice shows once the store has changed and
 * useStore renders the card again.
 */
import { useStore } from '@nanostores/react';
import { Languages, Monitor, Moon, Palette, Sun } from 'lucide-react';
import { Badge } from '../design/badge';
import { ChoiceTiles } from '../design/choice_tiles';
import { setAppLocale } from '../stores/locale_store';
import { setThemePreference, theme } from '../stores/theme_store';
import { appLocale } from '../texts/active_locale';
import { useMessages } from '../texts/message_formatter';
import { SettingsCard } from './settings_card';

/**
 * `as const` keeps the ids and label keys as literal types instead of plain strings. The id is
 * also part of the tile's test id, such as theme-option-dark.
 */
const THEME_OPTIONS = [
  { id: 'system', labelKey: 'settings.space.themeSystem', icon: Monitor },
  { id: 'light', labelKey: 'settings.space.themeLight', icon: Sun },
  { id: 'dark', labelKey: 'settings.space.themeDark', icon: Moon },
] as const;

/**
 * These ids are locale codes that go to setAppLocale unchanged.
 */
const LANGUAGE_OPTIONS = [
  { id: 'zh-CN', labelKey: 'settings.space.languageZh', elementId: 'locale-zh' },
  { id: 'en-US', labelKey: 'settings.space.languageEn', elementId: 'locale-en' },
] as const;

export function AppearanceSection() {
  const t = useMessages();
  return (
    <SettingsCard
      testid="card-client-appearance"
      icon={Palette}
      heading={t('settings.space.appearanceSectionTitle')}
      aside={
        <Badge variant="outline" size="2xs">
          {t('settings.space.groupClientScope')}
        </Badge>
      }
    >
      <ChoiceTiles
        isTall
        label={t('settings.space.themeLabel')}
        choices={THEME_OPTIONS.map(({ id, labelKey, icon }) => ({
          id,
          icon,
          label: t(labelKey),
          testid: `theme-option-${id}`,
        }))}
        value={useStore(theme)}
        onChange={setThemePreference}
      />
      <ChoiceTiles
        label={t('settings.space.languageLabel')}
        choices={LANGUAGE_OPTIONS.map(({ id, labelKey, elementId }) => ({
          id,
          elementId,
          icon: Languages,
          label: t(labelKey),
          testid: `locale-item-${id}`,
        }))}
        value={useStore(appLocale)}
        onChange={setAppLocale}
      />
    </SettingsCard>
  );
}
