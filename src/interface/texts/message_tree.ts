/** A tree of texts; a key is the dotted path to a leaf. */
export interface MessageTree {
  readonly [segment: string]: string | MessageTree;
}

export type KeyOf<Node> = {
  [Segment in keyof Node & string]: Node[Segment] extends string
    ? Segment
    : `${Segment}.${KeyOf<Node[Segment]>}`;
}[keyof Node & string];

export function findText(tree: MessageTree | undefined, key: string): string | undefined {
  let node: string | MessageTree | undefined = tree;
  for (const segment of key.split('.')) {
    if (typeof node !== 'object' || !Object.hasOwn(node, segment)) return undefined;
    node = node[segment];
  }
  return typeof node === 'string' ? node : undefined;
}
