import type { AppLocale } from '../../shared/api/locale';
import { setWindowLocale } from '../data/window_operations';
import { appLocale } from '../texts/active_locale';

/** Keeps the host informed, whose menus and dialogs speak the page's language. */
export function startWindowLocale(tell: (locale: AppLocale) => Promise<void> = setWindowLocale): () => void {
  return appLocale.subscribe((locale) => {
    tell(locale).catch(() => {});
  });
}
