/*
 * Carries edits both ways between a text area and the editor's draft. What the user types is read
 * from the element and reported to the editor, and a draft changed elsewhere is drawn into the
 * element with the selection moved along. Both directions work against the draft the element last
 * showed, which can lag behind during a composition or while the rich field is in use. The
 * returned function ends the connection and hands the caret on.
 */
import type { DraftEditor } from './draft_editor';
import { composerDraftText, type Draft, textParts } from './draft_parts';
import { changeBetween, movePlace } from './draft_places';
import { EDITED_AT_ONCE } from './long_drafts';
import {
  editKindOf,
  type FieldKeeper,
  isComposingKey,
  mayTakeFocus,
  paste,
  textOfInput,
  undoByInput,
  undoByKey,
} from './text_fields';

/**
 * Keeps a text area and the draft in step. The browser edits the text area by itself; it is written to only when the
 * draft has changed elsewhere.
 */
export function connectPlainField(
  element: HTMLTextAreaElement,
  editor: DraftEditor,
  keeper: FieldKeeper,
): () => void {
  let shown: Draft = [];
  let isComposing = false;
  const listening = new AbortController();
  const options = { signal: listening.signal };

  // The element counts in the text it shows, so its caret is moved through the change not drawn
  // yet: with 'ab' shown, the caret at 2 and 'xab' in the draft, the result is 3.
  function caret(): number {
    const missed = changeBetween(shown, editor.draft.get());
    return missed ? movePlace(element.selectionStart, missed) : element.selectionStart;
  }

  const selection = () => ({ start: element.selectionStart, end: element.selectionEnd });

  function draw(): void {
    const parts = editor.draft.get();
    // Writing the value would break off a running composition, so the end of the composition draws
    // again.
    if (parts === shown || isComposing || editor.isRich.get()) return;
    const change = changeBetween(shown, parts);
    const wanted = editor.takeWantedCaret();
    // Read before the value is written, because that moves the caret.
    const [start, end] = [element.selectionStart, element.selectionEnd];
    shown = parts;
    const text = composerDraftText(parts);
    if (element.value !== text) element.value = text;
    if (wanted?.takesFocus && mayTakeFocus(element)) element.focus();
    if (wanted) {
      element.setSelectionRange(wanted.place, wanted.place);
      if (wanted.place === text.length) element.scrollTop = element.scrollHeight;
    } else if (change) element.setSelectionRange(movePlace(start, change), movePlace(end, change));
  }

  function read(event: Event): void {
    const before = shown;
    const now = textParts(element.value);
    // Set before the editor hears of the edit, so that a draw caused by it starts from what the
    // element already holds.
    shown = now;
    editor.input(before, now, editKindOf(event));
  }

  /** The text area would lay a long text out as a whole, only to make way for the other field. */
  function takeLongText(event: InputEvent): void {
    // Other kinds of input count as empty here and are left to the browser.
    const text = event.inputType === 'insertFromPaste' ? textOfInput(event) : '';
    if (text.length <= EDITED_AT_ONCE) return;
    event.preventDefault();
    const { start, end } = selection();
    editor.replaceRange(start, end, text, 'other');
  }

  element.addEventListener('input', read, options);
  element.addEventListener(
    'beforeinput',
    (event) => {
      if (!undoByInput(event, editor)) takeLongText(event);
    },
    options,
  );
  element.addEventListener('paste', (event) => paste(event, { editor, keeper, selection }), options);
  element.addEventListener(
    'keydown',
    (event) => {
      // Keys of a running composition belong to the input method, so neither undo nor the keeper
      // gets them.
      if (!isComposingKey(event) && (undoByKey(event, editor) || keeper.pressKey(event)))
        event.preventDefault();
    },
    options,
  );
  element.addEventListener(
    'compositionstart',
    () => {
      isComposing = true;
      editor.startComposition();
    },
    options,
  );
  element.addEventListener(
    'compositionend',
    () => {
      // Must come before the draw, which otherwise returns at once.
      isComposing = false;
      editor.endComposition();
      draw();
    },
    options,
  );
  const stopDrawing = editor.draft.listen(draw);
  const detach = editor.attachField({
    caret,
    focus: () => element.focus(),
  });
  // Listening reports only later changes, so the present draft is drawn by hand.
  draw();

  return () => {
    listening.abort();
    stopDrawing();
    detach();
    // The listener for the end of the composition is gone by now, so the editor is told here.
    if (isComposing) editor.endComposition();
    if (document.activeElement === element) editor.passCaretOn(caret());
  };
}
