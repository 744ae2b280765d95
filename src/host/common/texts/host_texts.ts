import type { AppLocale } from '../../../shared/api/locale';

let shownLocale: AppLocale = 'zh-CN';

/** All windows show the same language, and the last one that changed it says so. */
export function setHostLocale(locale: AppLocale): void {
  shownLocale = locale;
}

/** A table of texts in both languages. Read it for each text: the language may change at any time. */
export function createHostTexts<Texts>(
  tables: Readonly<Record<AppLocale, Texts>>,
): (locale?: AppLocale) => Texts {
  return (locale = shownLocale) => tables[locale];
}
