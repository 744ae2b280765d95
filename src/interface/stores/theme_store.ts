/*
 * Reads the theme preference from storage, turns it into marks on the root element and tells the
 * page of changes. A choice by the user, a change of the system's colours and a write by another
 * window all end in the same page event. The theme store follows that event and keeps no
 * preference of its own beyond its last value; storage is what counts.
 */
import { atom, readonlyType } from 'nanostores';
import { createLazyStore } from './lazy_store';
import { firePageEvent, onStoredElsewhere, pageEvents } from './page_events';
import { type PageStorage, pageStorage } from './page_storage';

const THEME_PREFERENCES = ['light', 'dark', 'system'] as const;
type ThemePreference = (typeof THEME_PREFERENCES)[number];

const STORAGE_KEY = 'kyt.theme';
const CHANGE_EVENT = 'kyt:theme-change';

interface ThemeSurroundings {
  storage: PageStorage;
  events: EventTarget;
  /** The element that carries the theme's marks. */
  root?: Pick<HTMLElement, 'setAttribute'> & {
    classList: Pick<DOMTokenList, 'toggle'>;
    style: Pick<CSSStyleDeclaration, 'setProperty'>;
  };
  /** Matches while the system's colours are dark. */
  darkScheme?: EventTarget & { readonly matches: boolean };
}

/**
 * Anything else, such as a stored sepia, gives undefined, and the callers fall back from there.
 */
const findPreference = (value: unknown) => THEME_PREFERENCES.find((preference) => preference === value);

export function createThemeStore({ storage, events, root, darkScheme }: ThemeSurroundings) {
  const readPreference = () => findPreference(storage.read(STORAGE_KEY)) ?? 'system';

  function apply(preference: ThemePreference): void {
    // The class and color-scheme carry the resolved theme, data-theme the preference. With system
    // on a dark computer that makes the class dark, data-theme system and color-scheme dark.
    // Without a darkScheme, system counts as light.
    const resolved = preference === 'system' ? (darkScheme?.matches ? 'dark' : 'light') : preference;
    root?.classList.toggle('dark', resolved === 'dark');
    root?.setAttribute('data-theme', preference);
    root?.style.setProperty('color-scheme', resolved);
  }

  function applyStoredTheme(): ThemePreference {
    const preference = readPreference();
    apply(preference);
    return preference;
  }

  function setThemePreference(preference: ThemePreference): void {
    storage.write(STORAGE_KEY, preference);
    apply(preference);
    firePageEvent(events, CHANGE_EVENT, preference);
  }

  darkScheme?.addEventListener('change', () => {
    // Read from storage at each change, so that a fixed choice made since then, also by another
    // window, holds against the system.
    if (readPreference() !== 'system') return;
    apply('system');
    firePageEvent(events, CHANGE_EVENT, 'system');
  });

  // The argument is worked out first, so the marks are in place before listeners hear of the
  // change.
  onStoredElsewhere(events, STORAGE_KEY, () => firePageEvent(events, CHANGE_EVENT, applyStoredTheme()));

  // The callback uses theme itself, so it must not run before createLazyStore has returned.
  const theme = createLazyStore(atom<ThemePreference>(readPreference()), () => {
    const follow = (event: Event) => {
      const announced = event instanceof CustomEvent ? findPreference(event.detail) : undefined;
      theme.set(announced ?? readPreference());
    };
    theme.set(applyStoredTheme());
    events.addEventListener(CHANGE_EVENT, follow);
    return () => events.removeEventListener(CHANGE_EVENT, follow);
  });

  return { theme: readonlyType(theme), setThemePreference, applyStoredTheme };
}

/**
 * Without a window the module can still be loaded: no marks are set and no system colours are
 * followed.
 */
const hasWindow = typeof window !== 'undefined';

export const { theme, setThemePreference, applyStoredTheme } = createThemeStore({
  storage: pageStorage,
  events: pageEvents,
  root: hasWindow ? document.documentElement : undefined,
  darkScheme: hasWindow ? window.matchMedia('(prefers-color-scheme: dark)') : undefined,
});
