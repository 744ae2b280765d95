import { useStore } from '@nanostores/react';
import { appLocale } from './active_locale';

/** A text that the catalogs don't hold. */
export interface BilingualText {
  readonly zh: string;
  readonly en: string;
}

/** For what is written once; a component takes it from `useInLocale`, or its text stays in the former language. */
export const inLocale = ({ zh, en }: BilingualText): string => (appLocale.get() === 'en-US' ? en : zh);

/** For components: drawn anew when the locale changes. */
export function useInLocale(): typeof inLocale {
  useStore(appLocale);
  return inLocale;
}
