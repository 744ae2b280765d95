import { useStore } from '@nanostores/react';
import { computed, map } from 'nanostores';
import { useLayoutEffect, useState } from 'react';

/**
 * The page of an extension knows files and has no network: it is sealed. A page from a file is open to the network. Side
 * by side in one window the first could tell the other what it knows, by a message or only by the number of its frames.
 * So both kinds take turns: while one shows, pages of the other have no frame.
 */
type PageKind = 'sealed' | 'open';

interface Guest {
  kind: PageKind;
  isShown: boolean;
  /** Grows with each page that the user asks for; those that came along with something else have none. */
  wish: number;
}

export function createPageTurns() {
  const guests = map<Record<string, Guest | undefined>>({});
  let wishes = 0;
  let keys = 0;
  let last: PageKind | null = null;

  return {
    /** The kind that may show now: that of the page on show that was asked for last. Unseen, it goes on. */
    kind: computed(guests, (all): PageKind | null => {
      const present = Object.values(all).filter((guest) => guest !== undefined);
      const [first] = present
        .filter(({ isShown }) => isShown)
        .toSorted((left, right) => right.wish - left.wish);
      const isLastPresent = present.some(({ kind }) => kind === last);
      last = first?.kind ?? (isLastPresent ? last : (present[0]?.kind ?? null));
      return last;
    }),

    createKey(): string {
      keys += 1;
      return `page${keys}`;
    },

    /** Called again when something about the page has changed. */
    enter(key: string, { isAskedFor, ...guest }: Omit<Guest, 'wish'> & { isAskedFor: boolean }): void {
      if (isAskedFor) wishes += 1;
      guests.setKey(key, { ...guest, wish: isAskedFor ? wishes : 0 });
    },

    leave: (key: string) => guests.setKey(key, undefined),
  };
}

const pageTurns = createPageTurns();

interface PageTurn {
  mayShow: boolean;
  /** The user wants this page rather than those that show. */
  takeTurn(): void;
}

/** Without a kind a page does nobody harm and always shows. */
export function usePageTurn(kind: PageKind | null, isShown: boolean, isAskedFor: boolean): PageTurn {
  const [key] = useState(pageTurns.createKey);
  const [wishes, setWishes] = useState(0);
  const turn = useStore(pageTurns.kind);
  useLayoutEffect(() => {
    if (kind) pageTurns.enter(key, { kind, isShown, isAskedFor: isShown && (isAskedFor || wishes > 0) });
  }, [key, kind, isShown, isAskedFor, wishes]);
  useLayoutEffect(() => () => pageTurns.leave(key), [key]);
  return { mayShow: kind === null || kind === turn, takeTurn: () => setWishes(wishes + 1) };
}
