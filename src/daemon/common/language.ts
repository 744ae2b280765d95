import { toAppLocale } from '../../shared/api/locale';

export type Language = 'zh' | 'en';

/** A text in both languages. */
export type Wording = Readonly<Record<Language, string>>;

function languageOf(tag: string): Language {
  return toAppLocale(tag) === 'en-US' ? 'en' : 'zh';
}

/** The one that the windows begin with, too. The first format of dates or numbers would take 50 ms. */
let systemLanguage = languageOf(new Intl.PluralRules().resolvedOptions().locale);

/** The windows may be told to show another language at any time; every request of theirs names it. */
export function followLanguage(tag: string | undefined): void {
  if (tag && /^[a-z]/i.test(tag)) systemLanguage = languageOf(tag);
}

/** For what nobody has asked for in a language of their own. Read it for each text. */
export const inSystemLanguage = <Value = string>(wording: Readonly<Record<Language, Value>>): Value =>
  wording[systemLanguage];
