import { recordOf, textOf } from '../../shared/api/json_record';
import { finiteOrNull } from '../../shared/api/json_value';
import { type ComposerDraftInput, isStorable } from './composer_draft_store';
import { openWindows } from './open_windows';
import { type ListedStorage, pageStorage } from './page_storage';
import type { StoredKey } from './stored_values';
import { createWindowTexts } from './window_texts';

/** Others can read a value for a second after one window has removed it; its lock tells them at once. */
function isFirst(key: StoredKey): Promise<boolean> {
  if (typeof navigator === 'undefined' || !navigator.locks) return Promise.resolve(true);
  return new Promise((resolve) => {
    const answer = (lock: Lock | null) => {
      resolve(lock !== null);
      // Held as long as the page is there.
      return lock && new Promise(() => {});
    };
    navigator.locks.request(key, { ifAvailable: true }, answer).catch(() => resolve(true));
  });
}

/** Messages on their way. A page that ends before the daemon has one leaves nothing else of it. */
export function createSentMessageStore(storage: ListedStorage, windows = openWindows) {
  const texts = createWindowTexts(storage, 'tessarin.sent.', windows);
  const sent = new Map<string, ComposerDraftInput>();

  return {
    /** Until the answered function is called. */
    keep(conversation: string, draft: ComposerDraftInput, sessionId = ''): () => void {
      const name = crypto.randomUUID();
      const { text } = draft;
      sent.set(name, draft);
      if (isStorable(text)) texts.keep(name, { text, conversation, sessionId, sentAtUnixMs: Date.now() });
      return () => {
        sent.delete(name);
        texts.keep(name, null);
      };
    },

    /** Those of this page. */
    listOwn: () => [...sent.values()],

    /** The messages of pages that are gone, and of which nobody has heard whether they have arrived. */
    listUnheard: (conversation: string) =>
      texts.list().flatMap(({ key, name, isOwn, isLeft, value }) => {
        const record = recordOf(value);
        if (record.conversation !== conversation || !(isLeft || (isOwn && !sent.has(name)))) return [];
        const sentAtUnixMs = finiteOrNull(record.sentAtUnixMs) ?? 0;
        return { key, text: textOf(record, 'text'), sessionId: textOf(record, 'sessionId'), sentAtUnixMs };
      }),

    /** Answers whether it was still there: another window may have been quicker. */
    async take(key: StoredKey): Promise<boolean> {
      const isThere = (await isFirst(key)) && storage.read(key) !== null;
      storage.remove(key);
      return isThere;
    },
  };
}

export const sentMessageStore = createSentMessageStore(pageStorage);
