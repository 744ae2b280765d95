import { atom, readonlyType } from 'nanostores';
import { releasePreviews } from '../composer/attachments/draft_uploads';
import {
  type ComposerSubmission,
  composerDraftText,
  type Draft,
  draftPartsOrText,
  normalizeComposerDraftParts,
  serializeComposerDraft,
} from '../composer/draft/draft_parts';
import type { composerDraftStore } from '../stores/composer_draft_store';

/** The draft as it was when its message was sent. */
export interface SentDraft {
  /** Empties the composer of the session that took the message, unless something else is written there by now. */
  clear(sessionId: string): void;
}

type DraftStore = Pick<typeof composerDraftStore, 'get' | 'set' | 'clear'>;

/** What stands in the composer; each session keeps its own. */
export function createChatDraft(store: DraftStore, keyOf: (sessionId: string | null) => string) {
  const parts = atom<Draft>([]);
  let shownKey = '';

  const read = (key: string): Draft => {
    const stored = store.get(key);
    return stored ? draftPartsOrText(normalizeComposerDraftParts(stored.draftParts), stored.text) : [];
  };

  function setParts(next: Draft): void {
    releasePreviews(parts.get(), next);
    parts.set(next);
    store.set(shownKey, { text: composerDraftText(next), draftParts: next });
  }

  return {
    parts: readonlyType(parts),
    setParts,

    show(sessionId: string | null): void {
      shownKey = keyOf(sessionId);
      parts.set(read(shownKey));
    },

    /** The draft from which a message was made. */
    sent(submission: ComposerSubmission): SentDraft {
      const content = JSON.stringify(submission);
      return {
        clear(sessionId) {
          const key = keyOf(sessionId);
          const current = key === shownKey ? parts.get() : read(key);
          if (JSON.stringify(serializeComposerDraft(current)) !== content) return;
          if (key === shownKey) setParts([]);
          else {
            store.clear(key);
            releasePreviews(current);
          }
        },
      };
    },

    submission: (): ComposerSubmission => serializeComposerDraft(parts.get()),
  };
}

export type ChatDraft = ReturnType<typeof createChatDraft>;
