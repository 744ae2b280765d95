import { toAppLocale } from '../../shared/api/locale';

export type Language = 'zh' | 'en';

/** One thing in both languages. */
export type Wording = Readonly<Record<Language, string>>;

/** The one that the windows begin with, too. The first format of dates or numbers would take 50 ms. */
const systemLanguage: Language =
  toAppLocale(new Intl.PluralRules().resolvedOptions().locale) === 'en-US' ? 'en' : 'zh';

/** For what nobody has asked for in a language of their own. */
export const inSystemLanguage = <Value = string>(wording: Readonly<Record<Language, Value>>): Value =>
  wording[systemLanguage];
