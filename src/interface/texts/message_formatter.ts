import { useStore } from '@nanostores/react';
import { activeLocale, REFERENCE_LOCALE } from './active_locale';
import { oneForms } from './en_us/one_forms';
import { toIcuPlaceholders, uiMessageCatalog } from './message_catalog';
import type { MessageKey } from './message_keys';
import { findText, type MessageTree } from './message_tree';

type MessageValues = Readonly<Record<string, string | number>>;

const catalogs = new Map<string, MessageTree>();

export function registerMessages(locale: string, messages: MessageTree): void {
  catalogs.set(locale, messages);
}

for (const [locale, messages] of Object.entries(uiMessageCatalog)) {
  registerMessages(locale, messages);
}

function findMessage(locale: string, key: string): string | undefined {
  const text = findText(catalogs.get(locale), key);
  // Only what is shown: to rewrite both catalogs at the start would hold up the first page.
  return text === undefined ? undefined : toIcuPlaceholders(text);
}

/**
 * The text of a key in the active locale, else in the reference locale, else the default, else the key itself.
 * A key built from outside data (a tool's name, a preset's id) may be missing and needs a default.
 */
export function formatMessage(key: MessageKey, values?: MessageValues): string;
export function formatMessage(key: string, values: MessageValues | undefined, defaultText: string): string;
export function formatMessage(key: string, values: MessageValues = {}, defaultText = key): string {
  const locale = activeLocale.get();
  const one = locale === 'en-US' && values.count === 1 ? oneForms[key] : undefined;
  const text = one ?? findMessage(locale, key) ?? findMessage(REFERENCE_LOCALE, key) ?? defaultText;
  // A placeholder without a value is the user's to write: prompt templates name theirs in double braces.
  return text.replace(/\{(\w+)\}/g, (_, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : `{{${name}}}`,
  );
}

export type FormatMessage = typeof formatMessage;

/** For components: `formatMessage`, drawn anew when the locale changes. */
export function useMessages(): FormatMessage {
  useStore(activeLocale);
  return formatMessage;
}
