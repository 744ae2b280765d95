/*
 * Keeps an editable element of the page and the draft in an editor in step, in both directions.
 * Simple edits are left to the browser and read back after its `input` event; others are stopped
 * at `beforeinput` and made in the draft, whose listener then redraws the page. Both ways meet in
 * `shown`, the draft that the page stands for, and places taken from the page are counted in it.
 * During a composition the page is neither read nor redrawn, and the end of the composition
 * catches up on both.
 */
import type { DraftEditor } from './draft_editor';
import { type Draft, isAttachmentDraftPart } from './draft_parts';
import { changeBetween, draftLength, movePlace, sliceDraft } from './draft_places';
import { createRichDraftView, type RichDraftView, withoutFiller } from './rich_draft_view';
import {
  editKindOf,
  type FieldKeeper,
  isComposingKey,
  mayTakeFocus,
  paste,
  textOfInput,
  undoByInput,
  undoByKey,
  writeCopy,
} from './text_fields';

export interface RichField {
  view: RichDraftView;
  disconnect(): void;
}

/** Edits that the browser does well by itself, as long as they stay inside one text. */
const BROWSER_EDITS: ReadonlySet<string> = new Set([
  'insertText',
  'deleteContentBackward',
  'deleteContentForward',
  'deleteWordBackward',
  'deleteWordForward',
]);

/**
 * Enter and Shift+Enter bring no text of their own, so the line feed is made here. Other text
 * loses the view's filler, which could otherwise get into the draft with text taken from the page.
 */
function insertedText(event: InputEvent): string {
  const { inputType } = event;
  return inputType === 'insertLineBreak' || inputType === 'insertParagraph'
    ? '\n'
    : withoutFiller(textOfInput(event));
}

/** Keeps an editable element, which can hold attachments, and the draft in step. */
export function connectRichField(
  element: HTMLElement,
  root: HTMLElement,
  editor: DraftEditor,
  keeper: FieldKeeper,
): RichField {
  const view = createRichDraftView(root);
  // The draft that the page was last drawn from or read as. Compare it with the editor's draft to
  // learn what the page has missed.
  let shown: Draft = [];
  // While this is set, `draw` holds back, `edit` leaves the input to the browser and `input`
  // events aren't read.
  let isComposing = false;
  /** The caret's place when the field lost the focus. */
  let lastCaret = 0;
  /** The selection that is on its way to another place, as the field showed it then. */
  let dragged: { start: number; end: number; from: Draft } | null = null;
  const listening = new AbortController();

  // Without a selection inside the field, the remembered caret stands for both ends. A selection
  // made backwards has its focus before its anchor, hence the sorting.
  function selection(): { start: number; end: number } {
    const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = document.getSelection() ?? {};
    if (!anchorNode || !focusNode || !element.contains(anchorNode) || !element.contains(focusNode)) {
      return { start: lastCaret, end: lastCaret };
    }
    const anchor = view.placeOf(anchorNode, anchorOffset);
    const focus = view.placeOf(focusNode, focusOffset);
    return { start: Math.min(anchor, focus), end: Math.max(anchor, focus) };
  }

  // The page can lag behind the draft, since `draw` skips changes during a composition or when the
  // draft isn't rich. The place read from the page is therefore carried over the missed change.
  function caret(): number {
    const missed = changeBetween(shown, editor.draft.get());
    const { end } = selection();
    return missed ? movePlace(end, missed) : end;
  }

  /** The browser shows the caret only when the user moves it. */
  function revealCaret(): void {
    const range = document.getSelection()?.getRangeAt(0);
    // A collapsed range may have no rectangle, as in an empty line, and then the box of the
    // surrounding element serves. With the line's bottom at 320 and the field's at 300, the field
    // scrolls on by 20.
    const line = range?.getClientRects()[0] ?? range?.startContainer.parentElement?.getBoundingClientRect();
    if (!line) return;
    const box = element.getBoundingClientRect();
    if (line.bottom > box.bottom) element.scrollTop += line.bottom - box.bottom;
    else if (line.top < box.top) element.scrollTop -= box.top - line.top;
  }

  function setCaret(place: number): void {
    // Stored before the check below, so that a field without the focus puts its caret here once it
    // gets it.
    lastCaret = place;
    const point = view.pointAt(place);
    // Setting it would also take the focus.
    if (!point || document.activeElement !== element) return;
    document.getSelection()?.collapse(point.node, point.offset);
    revealCaret();
  }

  function draw(): void {
    const parts = editor.draft.get();
    // An unchanged array means that there is nothing to draw. What is skipped during a composition
    // is made up for by the call in `endComposition`.
    if (parts === shown || isComposing || !editor.isRich.get()) return;
    const change = changeBetween(shown, parts);
    // Must be read before `view.draw`, which can replace the text nodes that the selection stands
    // in. The change above likewise needs the old `shown`.
    const place = selection().end;
    const wanted = editor.takeWantedCaret();
    shown = parts;
    view.draw(parts);
    // Focusing runs the `focus` listener, which puts the caret at `lastCaret`. The wanted place
    // therefore comes after it, and it can only be set once the field has the focus.
    if (wanted?.takesFocus && mayTakeFocus(element)) element.focus();
    setCaret(wanted?.place ?? (change ? movePlace(place, change) : place));
  }

  /** Takes over what the browser has done to the page. */
  function read(event: Event): void {
    const before = shown;
    // Reading also updates the lengths of the view's pieces, by which `selection` counts, so it
    // goes first. The caret is then taken before `view.draw` can replace its text node.
    const now = view.read();
    const place = selection().end;
    // Set before the editor hears of the input, so that a `draw` set off by it compares with what
    // the page already shows.
    shown = now;
    if (view.draw(now)) setCaret(place);
    editor.input(before, now, editKindOf(event));
  }

  // The edit must lie within a single text node and leave a text that needs no filler. Deleting
  // the range 0 to 1 of "a" leaves an empty rest, so the editor makes that edit instead.
  function isBrowserEdit(event: InputEvent, range: StaticRange): boolean {
    const { startContainer, startOffset, endContainer, endOffset } = range;
    const text = view.textAround(startContainer);
    if (!BROWSER_EDITS.has(event.inputType) || startContainer !== endContainer || !text) return false;
    if (startContainer.nodeType !== Node.TEXT_NODE || endOffset > text.length) return false;
    // Left empty or with a line feed at its end, the text would need its filler.
    const rest = text.slice(0, startOffset) + (event.data ?? '') + text.slice(endOffset);
    return text.at(-1) !== '\n' && rest !== '' && rest.at(-1) !== '\n';
  }

  function edit(event: InputEvent): void {
    if (undoByInput(event, editor) || isComposing || event.isComposing) return;
    // The target range goes before the selection, because deleting a word with a mere caret covers
    // more than the selection does.
    const [range] = event.getTargetRanges();
    if (range && isBrowserEdit(event, range)) return;
    event.preventDefault();
    const { inputType } = event;
    // Formatting is stopped and dropped, as the draft holds only texts and attachments.
    if (inputType.startsWith('format')) return;
    let { start, end } = selection();
    if (range) {
      start = view.placeOf(range.startContainer, range.startOffset);
      end = view.placeOf(range.endContainer, range.endOffset);
    }
    if (inputType.startsWith('delete')) {
      // The range held nothing but a filler.
      if (start === end && inputType.endsWith('Backward')) start = Math.max(0, start - 1);
      else if (start === end && inputType.endsWith('Forward')) end += 1;
      editor.replaceRange(start, end, '', 'deleting');
    } else editor.replaceRange(start, end, insertedText(event), editKindOf(event));
  }

  function rememberCaret(): void {
    lastCaret = selection().end;
  }

  function startComposition(): void {
    editor.startComposition();
    // An input method replaces only text: what is selected beyond one text goes first, in the same step.
    const { start, end } = selection();
    const { anchorNode, focusNode } = document.getSelection() ?? {};
    const isInOneText = anchorNode instanceof Text && anchorNode === focusNode;
    if (start !== end && !isInOneText) editor.replaceRange(start, end, '', 'deleting');
    // Set only after the removal above, since `draw` would otherwise hold it back and the input
    // method would write beside text that should be gone.
    isComposing = true;
  }

  function endComposition(event: Event): void {
    isComposing = false;
    // The composed text enters the draft before the editor closes the composition. The last `draw`
    // then shows changes that came from outside in the meantime.
    read(event);
    editor.endComposition();
    draw();
  }

  function copy(event: ClipboardEvent): void {
    const { start, end } = selection();
    if (start === end) return;
    event.preventDefault();
    // Cut from `shown` and not from the editor's draft, because the selection was counted in it.
    writeCopy(event.clipboardData, sliceDraft(shown, start, end), editor);
    if (event.type === 'cut') editor.replaceRange(start, end, '', 'other');
  }

  /** The browser would take it out first, and a draft without attachments has another field. */
  function drag({ dataTransfer }: DragEvent): void {
    const { start, end } = selection();
    if (start === end) return;
    writeCopy(dataTransfer, sliceDraft(shown, start, end), editor);
    dragged = { start, end, from: shown };
  }

  function drop(event: DragEvent): void {
    const range = dragged && document.caretRangeFromPoint(event.clientX, event.clientY);
    // Whatever wasn't dragged from this field is left to the browser, whose `beforeinput` then
    // reaches `edit`.
    if (!dragged || !range || !element.contains(range.startContainer)) return;
    event.preventDefault();
    // The dragged range was counted in the draft at the start of the drag, but the target in the
    // present one. Only the range has to be moved.
    const missed = changeBetween(dragged.from, shown);
    const move = (place: number) => (missed ? movePlace(place, missed) : place);
    editor.moveRange(
      move(dragged.start),
      move(dragged.end),
      view.placeOf(range.startContainer, range.startOffset),
    );
  }

  // Answers null when the key wasn't pressed inside an attachment. "left" keeps the key for the
  // controls in it, so that neither undo nor the composer gets it.
  function pressChipKey(target: EventTarget | null, key: string): 'taken' | 'left' | null {
    const chip = view.chips
      .get()
      .find(({ element: place }) => target instanceof Node && place.contains(target));
    if (!chip) return null;
    if (key !== 'Backspace' && key !== 'Delete') return 'left';
    editor.removeAttachment(chip.part);
    return 'taken';
  }

  /** Steps over the attachment beside the caret, or removes it. */
  function pressKeyBesideChip(event: KeyboardEvent): boolean {
    const { key } = event;
    const isArrow = !event.shiftKey && !event.altKey && !event.ctrlKey && !event.metaKey;
    const goesBack = key === 'Backspace' || (key === 'ArrowLeft' && isArrow);
    const goesOn = key === 'Delete' || (key === 'ArrowRight' && isArrow);
    const { start, end } = selection();
    if (start !== end || !(goesBack || goesOn)) return false;
    // An attachment takes up one place. With the caret at 4, ArrowRight looks at 4 to 5 and, if an
    // attachment is there, sets the caret to 5.
    const next = goesBack ? start - 1 : start + 1;
    const [part] = sliceDraft(shown, Math.min(start, next), Math.max(start, next));
    if (!part || !isAttachmentDraftPart(part)) return false;
    if (key.startsWith('Arrow')) setCaret(next);
    else editor.removeAttachment(part);
    return true;
  }

  function pressKey(event: KeyboardEvent): void {
    if (isComposingKey(event)) return;
    const chipAnswer = pressChipKey(event.target, event.key);
    // The first handler that answers true ends the chain, so the composer gets only keys that
    // neither undo nor an attachment has used.
    const isTaken = chipAnswer
      ? chipAnswer === 'taken'
      : undoByKey(event, editor) || pressKeyBesideChip(event) || keeper.pressKey(event);
    if (isTaken) event.preventDefault();
  }

  const options = { signal: listening.signal };
  element.addEventListener('beforeinput', edit, options);
  element.addEventListener('input', (event) => !isComposing && read(event), options);
  element.addEventListener('compositionstart', startComposition, options);
  element.addEventListener('compositionend', endComposition, options);
  element.addEventListener('copy', copy, options);
  element.addEventListener('cut', copy, options);
  // By keyboard or by a screen the browser would put the caret at the start; a click sets it after this.
  element.addEventListener('focus', () => setCaret(lastCaret), options);
  element.addEventListener('focusout', rememberCaret, options);
  element.addEventListener('dragstart', drag, options);
  element.addEventListener('drop', drop, options);
  element.addEventListener(
    'dragend',
    () => {
      dragged = null;
    },
    options,
  );
  element.addEventListener('paste', (event) => paste(event, { editor, keeper, selection }), options);
  element.addEventListener('keydown', pressKey, options);
  const stopDrawing = editor.draft.listen(draw);
  const detach = editor.attachField({ caret, focus: () => element.focus() });
  lastCaret = draftLength(editor.draft.get());
  // `listen` reports only later changes, so the present draft has to be drawn here.
  draw();

  return {
    view,
    // Listeners and drawing stop first, so nothing below can touch the page again. An open
    // composition is closed for the editor, and the caret is handed on only if the field still has
    // the focus.
    disconnect() {
      listening.abort();
      stopDrawing();
      view.disconnect();
      detach();
      if (isComposing) editor.endComposition();
      if (document.activeElement === element) editor.passCaretOn(caret());
    },
  };
}
