/*
 * Holds the page's language: it is read from the storage or taken from the system at the start,
 * and set by the user later. Both ways end in `show`, which tells the texts first and then marks
 * the root element.
 */
import { type AppLocale, toAppLocale } from '../../shared/api/locale';
import { activeLocale } from '../texts/active_locale';
import { onStoredElsewhere, pageEvents } from './page_events';
import { type PageStorage, pageStorage } from './page_storage';

const STORAGE_KEY = 'tessarin-locale';

interface LocaleSurroundings {
  storage: PageStorage;
  events: EventTarget;
  /** The language that the system prefers, as a language tag. */
  systemLanguage?: string;
  root?: Pick<HTMLElement, 'setAttribute'>;
}

export function createLocaleStore({ storage, events, systemLanguage = '', root }: LocaleSurroundings) {
  function show(locale: AppLocale): void {
    activeLocale.set(locale);
    root?.setAttribute('lang', locale);
  }

  function setAppLocale(locale: AppLocale): void {
    storage.write(STORAGE_KEY, locale);
    // The browser sends the storage event to the other windows, so this one has to show its change
    // itself.
    show(locale);
  }

  /** Shows the stored language, else the system's. */
  function startLocale(): void {
    const stored = storage.read(STORAGE_KEY);
    show(stored === 'zh-CN' || stored === 'en-US' ? stored : toAppLocale(systemLanguage));
  }

  // If the key was removed elsewhere, this brings back the system's language.
  onStoredElsewhere(events, STORAGE_KEY, startLocale);

  return { startLocale, setAppLocale };
}

export const { startLocale, setAppLocale } = createLocaleStore({
  storage: pageStorage,
  events: pageEvents,
  systemLanguage: typeof window === 'undefined' ? '' : navigator.language || navigator.languages[0],
  root: typeof window === 'undefined' ? undefined : document.documentElement,
});
