import { atom, readonlyType } from 'nanostores';
import { createDraftHistory, type EditKind } from './draft_history';
import {
  applyPlainTextEdit,
  composerDraftText,
  type Draft,
  type DraftCursor,
  type DraftPart,
  insertDraftPartsAt,
  isAttachmentDraftPart,
  mergeAdjacentTextParts,
  normalizeComposerDraftParts,
  removeDraftPartAt,
  textParts,
} from './draft_parts';
import {
  applyChange,
  changeBetween,
  type DraftChange,
  draftCursorAtOffset,
  draftLength,
  movePlace,
  replaceDraftRange,
  sliceDraft,
} from './draft_places';
import { EDITED_AT_ONCE } from './long_drafts';

/** The text field that the page shows. */
export interface DraftField {
  /** The caret's place, or the one that it had when the field had the focus. */
  caret(): number;
  focus(): void;
}

interface WantedCaret {
  place: number;
  /** Unless the user writes somewhere else by now. */
  takesFocus: boolean;
}

/** The place for something that comes later. The point keeps its place while the draft changes. */
export interface InsertionPoint extends DraftCursor {
  insert(parts: unknown): void;
  /** Whether its conversation is the one on show. */
  isHere(): boolean;
}

interface Mark {
  place: number;
  conversation: string;
  /** The next one has the next number. */
  order: number;
}

/** Applies a change to a draft that another one has reached before. Attachments that it brought stay. */
function applyToNewer(
  parts: Draft,
  { start, removed, added }: DraftChange,
  earlier: DraftChange,
): DraftPart[] {
  const from = movePlace(start, earlier);
  const to = Math.max(from, movePlace(start + draftLength(removed), earlier, true));
  return replaceDraftRange(parts, from, to, [
    ...added,
    ...sliceDraft(parts, from, to).filter(isAttachmentDraftPart),
  ]);
}

/**
 * The draft of a screen's composer, and the only place where it changes. The page's field reports what the user did to
 * the draft that it shows; everything else, such as an upload that ends or a quote, changes the draft here, and the
 * field follows. While an input method composes, the field stays untouched and follows afterwards.
 */
export function createDraftEditor(
  onEdit: (draft: Draft) => void = () => {},
  /** Changes the draft of a conversation that isn't shown. */
  changeElsewhere: (conversation: string, change: (draft: Draft) => Draft) => void = () => {},
) {
  const draft = atom<Draft>([]);
  /** Grows with everything that the user writes. */
  const typing = atom(0);
  /** Whether the page shows the field that can hold attachments, and long texts without laying them out as a whole. */
  const isRich = atom(false);
  const history = createDraftHistory();
  const marks = new Set<Mark>();
  let lastOrder = 0;
  let waiting: { mark: Mark; parts: DraftPart[] }[] = [];
  let conversation = '';
  let field: DraftField | null = null;
  let wantedCaret: WantedCaret | null = null;
  let composedFrom: Draft | null = null;
  let copied: { id: string; parts: DraftPart[]; conversation: string } | null = null;

  const updateKind = (parts: Draft) => {
    if (!composedFrom) isRich.set(parts.some(isAttachmentDraftPart) || draftLength(parts) > EDITED_AT_ONCE);
  };

  /** Parts that come in at a mark push later marks at the same place along; what is typed there leaves them. */
  function moveMarks(change: DraftChange, inserted?: Mark): void {
    for (const mark of [...marks, ...waiting.map((insertion) => insertion.mark)]) {
      if (mark.conversation !== conversation) continue;
      mark.place = movePlace(mark.place, change, !inserted || mark.order < inserted.order);
    }
  }

  function show(parts: Draft, caret?: WantedCaret): void {
    const change = changeBetween(draft.get(), parts);
    if (change && wantedCaret) wantedCaret.place = movePlace(wantedCaret.place, change);
    if (caret) wantedCaret = caret;
    updateKind(parts); // First, so that a field that cannot show the draft leaves it alone.
    draft.set(parts);
  }

  function commit(
    parts: DraftPart[],
    kind: EditKind | 'history',
    caret?: WantedCaret,
    inserted?: Mark,
  ): void {
    const before = draft.get();
    if (kind !== 'history' && !composedFrom) history.record(before, parts, kind);
    const change = changeBetween(before, parts);
    if (change) moveMarks(change, inserted);
    show(parts, caret);
    onEdit(parts);
  }

  const noteTyping = () => typing.set(typing.get() + 1);

  function replace(start: number, end: number, added: Draft, kind: EditKind): void {
    const parts = replaceDraftRange(draft.get(), start, end, added);
    commit(parts, kind, { place: start + draftLength(added), takesFocus: true });
    noteTyping();
  }

  function insertAt(mark: Mark, parts: DraftPart[]): void {
    if (parts.length === 0) return;
    if (mark.conversation !== conversation) {
      waiting.push({ mark, parts });
      return;
    }
    const before = draft.get();
    const place = Math.min(mark.place, draftLength(before));
    const caret = movePlace(field?.caret() ?? place, { start: place, removed: [], added: parts });
    const after = insertDraftPartsAt(before, draftCursorAtOffset(before, place), parts);
    commit(after, 'other', { place: caret, takesFocus: true }, mark);
  }

  /** Attachments keep their places. The caret goes to the end. */
  function setText(text: string, takesFocus: boolean): void {
    const parts = applyPlainTextEdit(draft.get(), text);
    commit(parts, 'other', { place: draftLength(parts), takesFocus });
  }

  function travel(change: ReturnType<typeof history.undo>): void {
    if (!change) return;
    const place = change.start + draftLength(change.added);
    commit(applyChange(draft.get(), change), 'history', { place, takesFocus: true });
  }

  return {
    draft: readonlyType(draft),
    isRich: readonlyType(isRich),
    typing: readonlyType(typing),

    /**
     * Takes over another draft: that of the conversation that is shown now, or one that was sent, quoted or brought
     * back. A conversation that goes on under a new name takes what is on its way to it along.
     */
    adopt(parts: Draft, nowShown: string, goesOn = false): void {
      const before = draft.get();
      if (goesOn) {
        for (const mark of marks) if (mark.conversation === conversation) mark.conversation = nowShown;
        if (copied?.conversation === conversation) copied.conversation = nowShown;
      }
      const isSame = goesOn || conversation === nowShown;
      conversation = nowShown;
      const change = changeBetween(before, parts);
      if (change) {
        // Undo brings back no draft that was sent, or belongs to another conversation.
        if (!isSame || parts.length === 0) history.clear();
        else history.record(before, parts, 'other');
        if (isSame) moveMarks(change);
        show(parts);
      }
      const due = waiting.filter(({ mark }) => mark.conversation === conversation);
      for (const insertion of due) {
        waiting = waiting.filter((other) => other !== insertion);
        insertAt(insertion.mark, insertion.parts);
      }
    },

    /** Takes the user's change to the draft that the field showed. */
    input(shown: Draft, now: DraftPart[], kind: EditKind): void {
      const typed = changeBetween(shown, now);
      if (!typed) return;
      const missed = changeBetween(shown, draft.get());
      commit(missed ? applyToNewer(draft.get(), typed, missed) : now, kind);
      noteTyping();
    },

    /** Puts a text in the place of a range, attachments in it included. */
    replaceRange: (start: number, end: number, text: string, kind: EditKind) =>
      replace(start, end, textParts(text), kind),

    /** Puts what stands in a range somewhere else. */
    moveRange(start: number, end: number, to: number): void {
      if (to >= start && to <= end) return;
      const parts = draft.get();
      const moved = sliceDraft(parts, start, end);
      const place = to > end ? to - (end - start) : to;
      const rest = replaceDraftRange(parts, start, end, []);
      const after = replaceDraftRange(rest, place, place, moved);
      commit(after, 'other', { place: place + draftLength(moved), takesFocus: true });
      noteTyping();
    },

    /** Keeps what the clipboard can't hold; answers the id to paste it by. */
    keepCopy(parts: DraftPart[]): string {
      copied = { id: crypto.randomUUID(), parts, conversation };
      return copied.id;
    },

    /** Answers whether it was there for this conversation: another one can't use its attachments. */
    pasteCopy(id: string, start: number, end: number): boolean {
      if (copied?.id !== id || copied.conversation !== conversation) return false;
      const others = new Set(
        replaceDraftRange(draft.get(), start, end, [])
          .filter(isAttachmentDraftPart)
          .map((part) => part.attachmentId),
      );
      const isNew = (part: DraftPart) => part.type === 'text' || !others.has(part.attachmentId);
      replace(start, end, mergeAdjacentTextParts(copied.parts.filter(isNew)), 'other');
      return true;
    },

    setText,

    /** For a change of the text that is shown now, whatever is shown by then; null when nothing comes of it. */
    changeTextLater() {
      const mark: Mark = { place: 0, conversation, order: 0 };
      const isHere = () => mark.conversation === conversation;
      marks.add(mark);
      return {
        isHere,
        change(change: ((text: string) => string) | null): void {
          marks.delete(mark);
          if (!change) return;
          if (isHere()) setText(change(composerDraftText(draft.get())), false);
          else
            changeElsewhere(mark.conversation, (parts) =>
              applyPlainTextEdit(parts, change(composerDraftText(parts))),
            );
        },
      };
    },

    removeAttachment(part: DraftPart): void {
      const before = draft.get();
      const index = before.indexOf(part);
      if (index < 0) return;
      const place = draftLength(before.slice(0, index));
      commit(removeDraftPartAt(before, index), 'other', { place, takesFocus: true });
    },

    /** The point at the caret. */
    insertionPoint(): InsertionPoint {
      const parts = draft.get();
      lastOrder += 1;
      const mark: Mark = { place: field?.caret() ?? draftLength(parts), conversation, order: lastOrder };
      marks.add(mark);
      return {
        ...draftCursorAtOffset(parts, mark.place),
        insert(value) {
          if (marks.delete(mark)) insertAt(mark, normalizeComposerDraftParts(value));
        },
        isHere: () => mark.conversation === conversation,
      };
    },

    undo: () => travel(history.undo()),
    redo: () => travel(history.redo()),

    startComposition(): void {
      composedFrom ??= draft.get();
    },

    endComposition(): void {
      if (!composedFrom) return;
      history.record(composedFrom, draft.get(), 'typing');
      composedFrom = null;
      updateKind(draft.get());
    },

    attachField(shownField: DraftField): () => void {
      field = shownField;
      return () => {
        if (field === shownField) field = null;
      };
    },

    /** The place where the field that is just drawn shall put the caret. */
    takeWantedCaret(): WantedCaret | null {
      const caret = wantedCaret;
      wantedCaret = null;
      return caret;
    },

    /** For a field that had the focus and makes way for the other kind. */
    passCaretOn(place: number): void {
      wantedCaret ??= { place, takesFocus: true };
    },

    /** Has the user write on, as soon as there is a field. */
    focus(): void {
      if (field) field.focus();
      else wantedCaret ??= { place: draftLength(draft.get()), takesFocus: true };
    },
  };
}

export type DraftEditor = ReturnType<typeof createDraftEditor>;
