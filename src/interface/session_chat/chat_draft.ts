import { releasePreviews } from '../composer/attachments/draft_uploads';
import { createDraftEditor } from '../composer/draft/draft_editor';
import {
  type ComposerSubmission,
  composerDraftText,
  type Draft,
  draftPartsOrText,
  normalizeComposerDraftParts,
  serializeComposerDraft,
} from '../composer/draft/draft_parts';
import { draftLength, sliceDraft } from '../composer/draft/draft_places';
import type { composerDraftStore } from '../stores/composer_draft_store';

/** The draft as it was when its message was sent. */
export interface SentDraft {
  /** Takes the message out of the composer of the session that took it. What is written there by now stays. */
  clear(sessionId: string): void;
  /** The message was refused, and only this page still has it: the next one shall find it in the composer. */
  keepForLater(sessionId: string): void;
  /** Another try has brought the message on its way. */
  forget(sessionId: string): void;
}

type DraftStore = Pick<typeof composerDraftStore, 'get' | 'set' | 'clear'>;

/** What a screen's composer holds, for the session that it shows; the store keeps each session's own. */
export function createChatDraft(store: DraftStore, keyOf: (sessionId: string | null) => string) {
  let shownKey = '';
  let kept: Draft = [];
  const editor = createDraftEditor(keep);

  const read = (key: string): Draft => {
    const stored = store.get(key);
    return stored ? draftPartsOrText(normalizeComposerDraftParts(stored.draftParts), stored.text) : [];
  };

  const write = (key: string, parts: Draft) =>
    store.set(key, { text: composerDraftText(parts), draftParts: parts });

  function keep(parts: Draft): void {
    releasePreviews(kept, parts);
    kept = parts;
    write(shownKey, parts);
  }

  function setParts(parts: Draft): void {
    editor.adopt(parts, shownKey);
    keep(editor.draft.get());
  }

  return {
    editor,
    parts: editor.draft,
    setParts,

    show(sessionId: string | null): void {
      const key = keyOf(sessionId);
      // A conversation gets its session with the first message, or with the upload that is under way.
      const goesOn = shownKey === keyOf(null);
      shownKey = key;
      kept = read(key);
      editor.adopt(kept, key, goesOn);
    },

    /** What changes the draft that is shown now, whatever is shown by then; it answers whether it still is. */
    changeLater(): (change: (parts: Draft) => Draft) => boolean {
      const key = shownKey;
      return (change) => {
        if (key === shownKey) setParts(change(editor.draft.get()));
        else write(key, change(read(key)));
        return key === shownKey;
      };
    },

    /** The draft from which a message was made. */
    sent(submission: ComposerSubmission): SentDraft {
      const content = JSON.stringify(submission);
      const parts = editor.draft.get();
      const isStored = (key: string) => JSON.stringify(serializeComposerDraft(read(key))) === content;
      return {
        // The composer itself stays empty meanwhile, since the message stands above it.
        keepForLater(sessionId) {
          const key = keyOf(sessionId);
          if (read(key).length === 0) write(key, parts);
        },
        forget(sessionId) {
          const key = keyOf(sessionId);
          const isWritten = key === shownKey && editor.draft.get().length > 0;
          if (!isWritten && isStored(key)) store.clear(key);
        },
        clear(sessionId) {
          const key = keyOf(sessionId);
          const current = key === shownKey ? editor.draft.get() : read(key);
          const end = draftLength(parts);
          if (JSON.stringify(serializeComposerDraft(sliceDraft(current, 0, end))) !== content) return;
          // The user may have gone on writing while the message was on its way.
          const rest = sliceDraft(current, end, draftLength(current));
          if (key === shownKey) setParts(rest);
          else {
            write(key, rest);
            releasePreviews(current, rest);
          }
        },
      };
    },

    submission: (): ComposerSubmission => serializeComposerDraft(editor.draft.get()),
  };
}

export type ChatDraft = ReturnType<typeof createChatDraft>;
