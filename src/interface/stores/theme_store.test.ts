/*
 * Checks that the page's root element gets the right marks from two sources: the inline script in
 * index.html and the theme store. Both run against the same fake root, which writes each mark into
 * a plain record, and a fake colour scheme that the tests can switch. The second test then follows
 * one store through changes by the system, the user and another window.
 */
import { readFileSync } from 'node:fs';
import { runInNewContext } from 'node:vm';
import { expect, it } from 'vitest';
import { createMemoryPageStorage, lockedStorage } from './testing/memory_storage';
import { createThemeStore } from './theme_store';

/** The marks that a theme leaves on the page's root element. */
function createRoot() {
  const marks: Record<string, unknown> = {};
  const mark = (name: string, value: unknown) => {
    marks[name] = value;
  };
  const root = {
    classList: {
      // Without a second argument this counts as switching on; the real toggle would flip the
      // class instead.
      toggle: (name: string, force = true) => {
        mark(name, force);
        return force;
      },
    },
    setAttribute: mark,
    style: { setProperty: mark },
  };
  return { marks, root };
}

function createScheme(matches: boolean) {
  const scheme = Object.assign(new EventTarget(), { matches });
  const change = (isDark: boolean) => {
    // Set before the event goes out, because the store's listener reads matches while it handles
    // the change.
    scheme.matches = isDark;
    scheme.dispatchEvent(new Event('change'));
  };
  return { scheme, change };
}

const page = readFileSync(new URL('../index.html', import.meta.url), 'utf8');
/**
 * The s flag lets the dot cross line breaks, and the lazy match ends at the first closing tag.
 * Only a script tag without attributes is found.
 */
const earlyScript = page.match(/<script>(.*?)<\/script>/s)?.[1] ?? '';

it.each([
  { stored: null, systemIsDark: true, early: 'system', preference: 'system', dark: true },
  { stored: null, systemIsDark: false, early: 'light', preference: 'system', dark: false },
  { stored: 'dark', systemIsDark: false, early: 'dark', preference: 'dark', dark: true },
  { stored: 'light', systemIsDark: true, early: 'light', preference: 'light', dark: false },
  { stored: 'sepia', systemIsDark: true, early: 'sepia', preference: 'system', dark: true },
])('shows the stored theme $stored, dark system: $systemIsDark', (wanted) => {
  const { stored, systemIsDark, early, preference, dark } = wanted;
  const marksOf = (theme: string) => ({ dark, 'data-theme': theme, 'color-scheme': dark ? 'dark' : 'light' });
  const { marks, root } = createRoot();
  const { scheme } = createScheme(systemIsDark);
  // The script sees just these three browser globals. If it comes to use another one, it has to be
  // added here.
  runInNewContext(earlyScript, {
    document: { documentElement: root },
    localStorage: { getItem: () => stored },
    matchMedia: () => scheme,
  });
  expect(marks).toEqual(marksOf(early));

  // Where nothing is stored, the store gets a storage that throws, so the same rows also show that
  // a failing read ends in the system's theme.
  const storage = stored === null ? lockedStorage : createMemoryPageStorage({ 'kyt.theme': stored });
  const store = createThemeStore({ storage, events: new EventTarget(), root, darkScheme: scheme });
  expect(store.applyStoredTheme()).toBe(preference);
  expect(marks).toEqual(marksOf(preference));
});

it('follows the system only while the user wants it', () => {
  const { marks, root } = createRoot();
  const { scheme, change } = createScheme(false);
  const events = new EventTarget();
  const announced: unknown[] = [];
  events.addEventListener('kyt:theme-change', (event) => {
    announced.push(event instanceof CustomEvent && event.detail);
  });
  const storage = createMemoryPageStorage();
  const store = createThemeStore({ storage, events, root, darkScheme: scheme });
  const seen: string[] = [];
  store.theme.subscribe((preference) => seen.push(preference));

  change(true);
  expect(marks.dark).toBe(true);
  store.setThemePreference('light');
  // With light chosen, neither of these two changes may touch the marks or be announced.
  change(false);
  change(true);

  expect(marks).toEqual({ dark: false, 'data-theme': 'light', 'color-scheme': 'light' });
  expect(announced).toEqual(['system', 'light']);
  // The system's change to dark is announced as system again, but the atom already holds that
  // value and tells its subscribers nothing. So the first entry here comes from subscribing.
  expect(seen).toEqual(['system', 'light']);

  // Another window has changed it.
  storage.write('kyt.theme', 'dark');
  // Browsers send this event only to the other windows, so the test sends it by hand.
  events.dispatchEvent(Object.assign(new Event('storage'), { key: 'kyt.theme' }));
  expect([marks.dark, seen.at(-1)]).toEqual([true, 'dark']);
});
