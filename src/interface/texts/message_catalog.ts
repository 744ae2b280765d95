import { enUs } from './en_us/catalog';
import type { MessageTree } from './message_tree';
import { zhCn } from './zh_cn/catalog';

/** Every text of the interface, by locale. zh-CN is the reference: en-US has the same keys and placeholders. */
export const uiMessageCatalog = { 'zh-CN': zhCn, 'en-US': enUs } satisfies Record<string, MessageTree>;

/** Rewrites `{{name}}` as `{name}`; every branch without a placeholder stays the same object. */
export function toIcuPlaceholders(text: string): string;
export function toIcuPlaceholders(value: unknown): unknown;
export function toIcuPlaceholders(value: unknown): unknown {
  if (typeof value === 'string') return value.replace(/\{\{\s*(\w+)\s*\}\}/g, '{$1}');
  if (typeof value !== 'object' || value === null) return value;
  let isChanged = false;
  const entries = Object.entries(value).map(([name, child]): [string, unknown] => {
    const rewritten = toIcuPlaceholders(child);
    isChanged ||= rewritten !== child;
    return [name, rewritten];
  });
  if (!isChanged) return value;
  return Array.isArray(value) ? entries.map(([, child]) => child) : Object.fromEntries(entries);
}
