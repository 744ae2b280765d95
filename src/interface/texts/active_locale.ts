import { atom, computed } from 'nanostores';
import { toAppLocale } from '../../shared/api/locale';

export const REFERENCE_LOCALE = 'zh-CN';

/** The locale whose catalog is shown: any that has one. Only the locale store changes it. */
export const activeLocale = atom<string>(REFERENCE_LOCALE);

/** The same as one of the two languages that every text of the interface exists in. */
export const appLocale = computed(activeLocale, toAppLocale);
