import { atom, readonlyType } from 'nanostores';
import { releasePreviews } from '../composer/attachments/draft_uploads';
import { createDraftEditor } from '../composer/draft/draft_editor';
import {
  type ComposerSubmission,
  composerDraftText,
  type Draft,
  draftPartsOrText,
  isAttachmentDraftPart,
  mergeAdjacentTextParts,
  normalizeComposerDraftParts,
  serializeComposerDraft,
  textParts,
} from '../composer/draft/draft_parts';
import { draftLength, sliceDraft } from '../composer/draft/draft_places';
import type { composerDraftStore } from '../stores/composer_draft_store';
import { sentMessageStore } from '../stores/sent_message_store';
import type { UnheardMessage } from './taken_messages';

/** A message on its way. Until the daemon has it, it is kept for the next page. */
export interface SentDraft {
  /** The message moves from the composer into the session's conversation. Words that were added since stay behind. */
  leave(sessionId: string | null): void;
  /** The daemon has it. */
  forget(): void;
  /** Nobody has it, and the conversation doesn't show it: the user finds it in the composer, before what is there. */
  giveBack(): void;
}

type DraftStore = Pick<typeof composerDraftStore, 'get' | 'set' | 'clear' | 'tellSent' | 'onChange'>;
type SentMessages = Pick<typeof sentMessageStore, 'keep' | 'listUnheard' | 'take'>;

/** The pictures of a draft are freed when it leaves the composer; the host still has them. */
const withoutPreviews = (draft: Draft): Draft =>
  draft.map((part) => (isAttachmentDraftPart(part) ? { ...part, previewUrl: undefined } : part));

/** Both, one below the other. */
function joinDrafts(first: Draft, second: Draft): Draft {
  if (first.length === 0 || second.length === 0) return [...first, ...second];
  return mergeAdjacentTextParts([...first, { type: 'text', text: '\n' }, ...second]);
}

const toStored = (parts: Draft) => ({ text: composerDraftText(parts), draftParts: parts });

/** The host may still be on its way to the daemon with the message of a page that is gone. */
const HEARING_MS = 4_000;
const ASKING_PAUSE_MS = 1_000;
const LONGEST_PAUSE_MS = 30_000;

/** The draft in a screen's composer, for the session on show; the store keeps one for each. */
export function createChatDraft(
  store: DraftStore,
  keyOf: (sessionId: string | null) => string,
  /** Whether the daemon has what was said where `shownId` was on show. Waits for a running turn; rejects where nobody tells. */
  isTaken: (message: UnheardMessage, shownId: string | null) => Promise<boolean>,
  sentMessages: SentMessages = sentMessageStore,
) {
  let shownKey = '';
  let shownId: string | null = null;
  let kept: Draft = [];
  const places = new Map<string, symbol>();
  const place = atom(Symbol());
  const settling = new Set<string>();
  const editor = createDraftEditor(keep, changeAt);

  const read = (key: string): Draft => {
    const stored = store.get(key);
    return stored ? draftPartsOrText(normalizeComposerDraftParts(stored.draftParts), stored.text) : [];
  };

  const write = (key: string, parts: Draft) => store.set(key, toStored(parts));

  function keep(parts: Draft): void {
    releasePreviews(kept, parts);
    kept = parts;
    write(shownKey, parts);
  }

  function setParts(parts: Draft): void {
    editor.adopt(parts, shownKey);
    keep(editor.draft.get());
  }

  /** Changes the draft of a conversation, whether or not it is on show. */
  function changeAt(key: string, change: (parts: Draft) => Draft): void {
    if (key === shownKey) {
      setParts(change(editor.draft.get()));
      return;
    }
    const before = read(key);
    const after = change(before);
    releasePreviews(before, after);
    write(key, after);
  }

  /** Messages that nobody has come back into the composer; what the daemon has is said. */
  async function settle({ key: place, ...message }: ReturnType<SentMessages['listUnheard']>[number]) {
    const [key, id] = [shownKey, shownId];
    for (let pauseMs = ASKING_PAUSE_MS; ; ) {
      const isSaid = await isTaken(message, id).catch(() => null);
      const isOld = Date.now() - message.sentAtUnixMs >= HEARING_MS;
      if (isSaid || (isSaid === false && isOld)) {
        if ((await sentMessages.take(place)) && !isSaid)
          changeAt(key, (since) => joinDrafts(textParts(message.text), since));
        return;
      }
      if (isSaid === null) pauseMs = Math.min(2 * pauseMs, LONGEST_PAUSE_MS);
      await new Promise((resolve) => setTimeout(resolve, pauseMs));
    }
  }

  function settleUnheard(): void {
    for (const message of sentMessages.listUnheard(shownKey)) {
      if (settling.has(message.key)) continue;
      settling.add(message.key);
      void settle(message);
    }
  }

  function follow(parts: Draft, sessionId: string | null, startsInField: boolean): SentDraft {
    let key = sessionId === null ? shownKey : keyOf(sessionId);
    let isInField = startsInField;
    let forget: (() => void) | undefined;
    const shownAt = shownKey;

    /** The user may have gone on writing. */
    function leaveField(): void {
      const content = JSON.stringify(serializeComposerDraft(parts));
      const end = draftLength(parts);
      changeAt(key, (current) => {
        if (JSON.stringify(serializeComposerDraft(sliceDraft(current, 0, end))) !== content) return current;
        isInField = false;
        store.tellSent(shownAt, composerDraftText(parts));
        return sliceDraft(current, end, draftLength(current));
      });
    }

    return {
      leave(nextId) {
        if (forget) return;
        key = keyOf(nextId);
        if (isInField) leaveField();
        forget = sentMessages.keep(key, toStored(withoutPreviews(parts)), nextId ?? '');
      },
      forget: () => forget?.(),
      giveBack(): void {
        forget?.();
        forget = undefined;
        if (!isInField) changeAt(key, (since) => joinDrafts(withoutPreviews(parts), since));
        isInField = true;
      },
    };
  }

  return {
    editor,
    parts: editor.draft,
    /** Stays the same for a conversation, also when that gets its session. */
    place: readonlyType(place),
    setParts,

    show(sessionId: string | null): void {
      const key = keyOf(sessionId);
      // A conversation gets its session with the first message, or with the upload that is under way.
      const goesOn = shownKey === keyOf(null) && key !== shownKey;
      const written = goesOn ? editor.draft.get() : [];
      if (goesOn) store.clear(shownKey);
      if (goesOn) places.delete(shownKey);
      else if (key !== shownKey) place.set(places.get(key) ?? Symbol());
      places.set(key, place.get());
      shownKey = key;
      shownId = sessionId;
      kept = joinDrafts(read(key), written);
      if (written.length > 0) write(key, kept);
      editor.adopt(kept, key, goesOn);
      settleUnheard();
    },

    /** Shows what becomes of the draft elsewhere, and what a closed window has left of it; the answer ends that. */
    followStore: (): (() => void) =>
      store.onChange((key = shownKey) => {
        if (key !== shownKey) return;
        const parts = read(key);
        releasePreviews(kept, parts);
        kept = parts;
        editor.adopt(parts, key);
        settleUnheard();
      }),

    /** A function that changes the draft on show now, and no later one. It answers whether that draft still shows. */
    changeLater(): (change: (parts: Draft) => Draft) => boolean {
      const key = shownKey;
      return (change) => {
        changeAt(key, change);
        return key === shownKey;
      };
    },

    submission: (): ComposerSubmission => serializeComposerDraft(editor.draft.get()),

    /** The message that the composer holds now. */
    sent: (): SentDraft => follow(editor.draft.get(), null, true),

    /** A message that was written elsewhere, such as the answer to a question of the agent. */
    said: ({ parts }: ComposerSubmission, sessionId: string | null): SentDraft =>
      follow(normalizeComposerDraftParts(parts), sessionId, false),
  };
}

export type ChatDraft = ReturnType<typeof createChatDraft>;
