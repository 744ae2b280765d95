import { useStore } from '@nanostores/react';
import { appLocale } from './active_locale';
import { windowTexts as enUs } from './en_us/window_texts';
import { findText, type KeyOf } from './message_tree';
import { windowTexts as zhCn } from './zh_cn/window_texts';

export type WindowMessageKey = KeyOf<typeof zhCn>;

/** For what the window's first picture shows: `useMessages` brings both catalogs along, which it would wait for. */
export function useWindowMessages(): (key: WindowMessageKey) => string {
  const texts = useStore(appLocale) === 'en-US' ? enUs : zhCn;
  return (key) => findText(texts, key) ?? key;
}
