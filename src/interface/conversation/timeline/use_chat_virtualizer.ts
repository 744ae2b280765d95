import { useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { ChatVirtualizer, type VirtualRowOptions } from './chat_virtualizer';

/**
 * The virtualizer of a message list: `items` are the messages above the tail, `scrollElement` is what they scroll
 * in. The component draws `virtualItems` at their `start` in a box of `totalSize`, then the tail, then a spacer,
 * and gives `measureElement` to each of them but the spacer.
 */
export function useChatVirtualizer<Item extends { id: string }>(
  items: readonly Item[],
  scrollElement: HTMLElement | null,
  options: VirtualRowOptions<Item>,
): ChatVirtualizer<Item> {
  const [virtualizer] = useState(() => new ChatVirtualizer<Item>(options));
  virtualizer.options = options;
  virtualizer.setItems(items);
  useSyncExternalStore(virtualizer.subscribe, virtualizer.getVersion);
  useLayoutEffect(
    () => (scrollElement ? virtualizer.connect(scrollElement) : undefined),
    [virtualizer, scrollElement],
  );
  useLayoutEffect(() => virtualizer.settle());
  return virtualizer;
}
