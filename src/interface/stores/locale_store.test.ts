/*
 * Checks which language a page starts in, and that a change reaches the page's root element, the
 * window around it and the storage. The store and the window's follower meet in the shared
 * `activeLocale`, so the order of the entries in `shown` tells who heard of a change first.
 */
import { expect, it } from 'vitest';
import { activeLocale, appLocale } from '../texts/active_locale';
import { createLocaleStore } from './locale_store';
import { createMemoryPageStorage, lockedStorage } from './testing/memory_storage';
import { startWindowLocale } from './window_locale';

// A stored `en` is neither of the two known tags, so the system's language decides, and `fr` leads
// to Chinese like a missing one.
it.each([
  { stored: 'en-US', systemLanguage: 'zh-CN', locale: 'en-US' },
  { stored: 'zh-CN', systemLanguage: 'en-US', locale: 'zh-CN' },
  { stored: 'en', systemLanguage: 'fr', locale: 'zh-CN' },
  { stored: null, systemLanguage: 'en-GB', locale: 'en-US' },
  { stored: null, systemLanguage: undefined, locale: 'zh-CN' },
])('starts in $locale with $stored stored and the system in $systemLanguage', (start) => {
  const storage =
    start.stored === null ? lockedStorage : createMemoryPageStorage({ 'tessarin-locale': start.stored });
  const { startLocale } = createLocaleStore({
    storage,
    events: new EventTarget(),
    systemLanguage: start.systemLanguage,
  });
  startLocale();
  expect([activeLocale.get(), appLocale.get()]).toEqual([start.locale, start.locale]);
});

it('changes the language of the page and of the window around it, also for another window', () => {
  const storage = createMemoryPageStorage();
  const events = new EventTarget();
  const shown: string[] = [];
  const { startLocale, setAppLocale } = createLocaleStore({
    storage,
    events,
    root: { setAttribute: (name, value) => shown.push(`${name} ${value}`) },
  });
  startLocale();
  const stop = startWindowLocale(async (locale) => {
    shown.push(`window ${locale}`);
    // The window's failure must not keep the page from its new language: `lang en-US` still
    // follows.
    throw new Error('The window has no menu');
  });
  setAppLocale('en-US');
  expect(shown).toEqual(['lang zh-CN', 'window zh-CN', 'window en-US', 'lang en-US']);
  expect(storage.all()).toEqual({ 'tessarin-locale': 'en-US' });

  // Must be written before the event, because the event makes the store read the storage again.
  storage.write('tessarin-locale', 'zh-CN');
  events.dispatchEvent(Object.assign(new Event('storage'), { key: 'tessarin-locale' }));
  expect(shown.slice(4)).toEqual(['window zh-CN', 'lang zh-CN']);
  stop();
});
