import type { PageStorage } from '../../stores/page_storage';

/** The news of a press in a page may come after what it has led to. */
const NEWS_MS = 300;

/**
 * Wishes of an extension's pages before the user does something in one of them: after a no they ask nothing, and one
 * tab or window is all that they open. Neither a reload nor a page that they have opened is a new start.
 */
export function createPageWishes(storage: PageStorage, pluginId: string) {
  const key = `tessarin.extension.wishes.${pluginId}` as const;
  let isAsking = false;

  async function isOver(...ends: string[]): Promise<boolean> {
    const isEnded = () => ends.includes(storage.read(key) ?? '');
    if (isEnded()) await new Promise((resolve) => setTimeout(resolve, NEWS_MS));
    return isEnded();
  }

  return {
    async ask(question: () => Promise<boolean>): Promise<boolean> {
      // One at a time: another address must not slip in under the user's hand.
      if ((await isOver('refused')) || isAsking) return false;
      isAsking = true;
      try {
        const isWanted = await question();
        if (!isWanted) storage.write(key, 'refused');
        return isWanted;
      } finally {
        isAsking = false;
      }
    },

    /** Answers whether the page may open something, which is then all. */
    async open(): Promise<boolean> {
      if (await isOver('refused', 'opened')) return false;
      storage.write(key, 'opened');
      return true;
    },

    renew: () => storage.remove(key),
  };
}

export type PageWishes = ReturnType<typeof createPageWishes>;
