import { type UIEvent, useState } from 'react';

const STEP = 60;
/** How far from its end the list grows, in pixels. */
const MARGIN = 600;

/** Draws a long list bit by bit, as it is scrolled through. The list of another search begins anew. */
export function useGrowingList<Item>(items: readonly Item[], search: string) {
  const [shown, setShown] = useState({ search, count: STEP });
  const count = shown.search === search ? shown.count : STEP;
  return {
    items: items.slice(0, count),
    onScroll({ currentTarget: { scrollTop, clientHeight, scrollHeight } }: UIEvent): void {
      const isNearEnd = scrollTop + clientHeight > scrollHeight - MARGIN;
      if (isNearEnd && count < items.length) setShown({ search, count: count + STEP });
    },
  };
}
