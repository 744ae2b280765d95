export type AppLocale = 'zh-CN' | 'en-US';

/** The system's language for a language tag: Chinese for all but English ones. */
export const toAppLocale = (languageTag: string): AppLocale => (/^en/i.test(languageTag) ? 'en-US' : 'zh-CN');
