import { type UIEvent, useState } from 'react';

const STEP = 60;
/** How far from its ends the list grows, in pixels. */
const MARGIN = 600;
/** Who has jumped to the top sees at most this much less of it. */
const PADDING = 16;

/**
 * Draws a long list bit by bit, as it is scrolled through. It begins around the item that is chosen, and that of
 * another search at its start.
 */
export function useGrowingList<Item>(items: readonly Item[], search: string, chosen = 0) {
  const [shown, setShown] = useState(() => {
    const from = chosen < STEP ? 0 : chosen - STEP / 2;
    return { search, from, to: from + STEP };
  });
  const { from, to } = shown.search === search ? shown : { from: 0, to: STEP };
  return {
    items: items.slice(from, to),
    onScroll({ currentTarget: { scrollTop, clientHeight, scrollHeight } }: UIEvent): void {
      const isNearEnd = scrollTop + clientHeight > scrollHeight - MARGIN;
      if (from > 0 && scrollTop <= PADDING) setShown({ search, from: 0, to: STEP });
      // Items that come in above leave those in view where they are.
      else if (from > 0 && scrollTop < MARGIN) setShown({ search, from: Math.max(0, from - STEP), to });
      else if (isNearEnd && to < items.length) setShown({ search, from, to: to + STEP });
    },
  };
}
