import { useStore } from '@nanostores/react';
import type { AppLocale } from '../../shared/api/locale';
import { appLocale } from './active_locale';

/** The own words of a screen, for which the catalogs have no key. */
export function createScreenTexts<Texts>(texts: Readonly<Record<AppLocale, Texts>>) {
  return {
    getTexts: (): Texts => texts[appLocale.get()],
    /** For components: drawn anew when the locale changes. */
    useTexts: (): Texts => texts[useStore(appLocale)],
  };
}
