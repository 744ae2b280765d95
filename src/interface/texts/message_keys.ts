import type { zhCn } from './zh_cn/catalog';

type KeyOf<Node> = {
  [Segment in keyof Node & string]: Node[Segment] extends string
    ? Segment
    : `${Segment}.${KeyOf<Node[Segment]>}`;
}[keyof Node & string];

/** The dotted path of every text in the catalogs. */
export type MessageKey = KeyOf<typeof zhCn>;
