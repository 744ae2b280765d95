import type { KeyOf } from './message_tree';
import type { zhCn } from './zh_cn/catalog';

/** The dotted path of every text in the catalogs. */
export type MessageKey = KeyOf<typeof zhCn>;
