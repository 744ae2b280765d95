import { shortcutKeyOf } from '../../../shared/shortcut_key';
import { isEditableTarget } from '../../design/editable_target';
import type { DraftEditor } from './draft_editor';
import type { EditKind } from './draft_history';
import { composerDraftText, type DraftPart, isAttachmentDraftPart } from './draft_parts';

/** The composer around a field, which takes the keys and files that the field leaves to it. */
export interface FieldKeeper {
  /** Answers whether the key is used up. */
  pressKey(event: KeyboardEvent): boolean;
  pasteFiles(files: File[]): void;
}

/** An input method has the key, also the Enter that ends a composition. */
export const isComposingKey = (event: Pick<KeyboardEvent, 'isComposing' | 'keyCode'>): boolean =>
  event.isComposing || event.keyCode === 229;

/** A field takes the focus only from something that nobody writes in. */
export function mayTakeFocus(field: HTMLElement): boolean {
  const focused = document.activeElement;
  return (
    focused === field || !isEditableTarget(focused) || !!focused?.closest('[data-composer]')?.contains(field)
  );
}

export function editKindOf(event: Event): EditKind {
  const inputType = event instanceof InputEvent ? event.inputType : '';
  // The browser takes a dragged text out before it puts it in elsewhere.
  if (inputType === 'deleteByDrag' || inputType === 'insertFromDrop') return 'dragging';
  if (inputType.startsWith('delete')) return 'deleting';
  return inputType === 'insertText' ? 'typing' : 'other';
}

/** The fields are changed from outside too, of which the browser's own undo knows nothing. */
export function undoByKey(event: KeyboardEvent, editor: DraftEditor): boolean {
  if (event.altKey || !(event.ctrlKey || event.metaKey)) return false;
  const key = shortcutKeyOf(event);
  if (key === 'z') {
    if (event.shiftKey) editor.redo();
    else editor.undo();
  } else if (key === 'y' && !event.shiftKey) editor.redo();
  else return false;
  return true;
}

/** Undo from a menu of the browser. */
export function undoByInput(event: InputEvent, editor: DraftEditor): boolean {
  if (event.inputType === 'historyUndo') editor.undo();
  else if (event.inputType === 'historyRedo') editor.redo();
  else return false;
  event.preventDefault();
  return true;
}

/** As a text area takes them. */
export const withLineFeeds = (text: string) => text.replace(/\r\n?/g, '\n');

export const textOfInput = ({ data, dataTransfer }: InputEvent): string =>
  withLineFeeds(data ?? dataTransfer?.getData('text/plain') ?? '');

/** Beside the text that everybody can paste. */
const COPY_ID = 'application/x-composer-copy';

/** Attachments that were cut or copied come back with the text around them. */
export function writeCopy(data: DataTransfer | null, parts: DraftPart[], editor: DraftEditor): void {
  data?.setData('text/plain', composerDraftText(parts));
  if (parts.some(isAttachmentDraftPart)) data?.setData(COPY_ID, editor.keepCopy(parts));
}

interface PasteTarget {
  editor: DraftEditor;
  keeper: FieldKeeper;
  selection(): { start: number; end: number };
}

/** Leaves texts to the field. */
export function paste(event: ClipboardEvent, { editor, keeper, selection }: PasteTarget): void {
  const { start, end } = selection();
  if (editor.pasteCopy(event.clipboardData?.getData(COPY_ID) ?? '', start, end)) event.preventDefault();
  else pasteFilesOf(event, keeper);
}

/** Whether a text is only the one that a file manager writes beside the files that it copies. */
const isTextOfFiles = (text: string, files: readonly File[]) =>
  text.split(/\r?\n/).every((line) => line.trim() === '' || files.some(({ name }) => line.endsWith(name)));

/** Safari copies a picture with its address as the text. */
function isOnlyPicture(html: string): boolean {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  return body.querySelectorAll('img').length === 1 && body.textContent?.trim() === '';
}

function pasteFilesOf(event: ClipboardEvent, keeper: FieldKeeper): void {
  const { files, items } = event.clipboardData ?? {};
  const pasted = files?.length
    ? [...files]
    : [...(items ?? [])].flatMap((item) => {
        return item.kind === 'file' || item.type.startsWith('image/') ? (item.getAsFile() ?? []) : [];
      });
  const [text = '', html = ''] = ['text/plain', 'text/html'].map((type) =>
    event.clipboardData?.getData(type),
  );
  // Cells of a spreadsheet come as a text and its picture.
  if (pasted.length === 0 || !(isTextOfFiles(text, pasted) || isOnlyPicture(html))) return;
  event.preventDefault();
  keeper.pasteFiles(pasted);
}
