import { useStore } from '@nanostores/react';
import type { AppLocale } from '../../shared/api/locale';
import { appLocale } from '../stores/locale_store';

/** The words of the settings for which the catalogs have no key. */
const chinese = {
  signInMissing: '此版本暂不支持登录。',
  updatesMissing: '此版本暂不支持自动更新。',
};

export type SettingsTexts = Readonly<typeof chinese>;

const english: SettingsTexts = {
  signInMissing: 'Signing in isn’t available in this version yet.',
  updatesMissing: 'Automatic updates aren’t available in this version yet.',
};

const texts: Readonly<Record<AppLocale, SettingsTexts>> = { 'zh-CN': chinese, 'en-US': english };

/** Drawn anew when the locale changes. */
export const useSettingsTexts = (): SettingsTexts => texts[useStore(appLocale)];
