import type { AppLocale } from '../../../shared/api/locale';

let shownLocale: AppLocale = 'zh-CN';
let isTold = false;

/** All windows show the same language, and the last one that changed it says so. */
export function setHostLocale(locale: AppLocale): void {
  shownLocale = locale;
  isTold = true;
}

/** For a window whose page hasn't told its language yet. */
export const hostLocale = (): AppLocale => shownLocale;

/** Has a service answer in the windows' language, once a window has said which. */
export const languageHeader = (): { 'Accept-Language'?: AppLocale } =>
  isTold ? { 'Accept-Language': shownLocale } : {};

/** A table of texts in both languages. Read it for each text: the language may change at any time. */
export function createHostTexts<Texts>(
  tables: Readonly<Record<AppLocale, Texts>>,
): (locale?: AppLocale) => Texts {
  return (locale = shownLocale) => tables[locale];
}
