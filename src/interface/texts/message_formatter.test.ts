/*
 * Tries the order in which `formatMessage` looks for a text, and how it fills placeholders. The
 * catalogs registered here stay for the later tests, so each uses a locale name of its own.
 */
import { afterEach, expect, it } from 'vitest';
import { activeLocale, REFERENCE_LOCALE } from './active_locale';
import { formatMessage, registerMessages } from './message_formatter';

// The active locale is shared by the whole module; a test that left it changed would decide the
// next one's language.
afterEach(() => activeLocale.set(REFERENCE_LOCALE));

it('looks a text up in the active locale, then in the reference locale', () => {
  registerMessages('fr-FR', { common: { cancel: 'Annuler' } });
  activeLocale.set('fr-FR');
  expect([formatMessage('common.cancel'), formatMessage('common.save')]).toEqual(['Annuler', '保存']);
  activeLocale.set('en-US');
  expect(formatMessage('nav.assistant')).toBe('Assistant');
  const failed = (count: number) => formatMessage('chat.toolGroupFileOpsFailed', { count });
  expect([failed(1), failed(2)]).toEqual(['1 file operation failed', '2 file operations failed']);
});

it('answers the default for a key built from outside data, and the key itself for an unknown one', () => {
  expect(formatMessage('chat.toolName_browser_click', undefined, '点击页面元素')).toBe('点击页面元素');
  // Every object inherits `constructor`; only the catalog's own keys may count.
  expect(formatMessage('chat.constructor', {}, 'none')).toBe('none');
  // @ts-expect-error A literal key must be one of the catalogs'.
  expect(formatMessage('chat.toolName_browser_click')).toBe('chat.toolName_browser_click');
});

it('fills placeholders and leaves the names of those without a value', () => {
  registerMessages('test', { todo: { count: '{count} of {toString}' } });
  activeLocale.set('test');
  // A count of 0 is a value, not a gap, and the inherited `toString` is not one.
  expect(formatMessage('todo.count', { count: 0 })).toBe('0 of {{toString}}');
});
