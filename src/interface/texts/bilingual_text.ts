import { appLocale } from './active_locale';

/** A text that the catalogs don't hold. */
export interface BilingualText {
  readonly zh: string;
  readonly en: string;
}

/** Components that call this also call `useMessages`, which draws them anew when the locale changes. */
export const inLocale = ({ zh, en }: BilingualText): string => (appLocale.get() === 'en-US' ? en : zh);
