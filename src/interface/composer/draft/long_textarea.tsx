import { atom } from 'nanostores';
import {
  type ClipboardEvent,
  type FocusEventHandler,
  type KeyboardEventHandler,
  type RefCallback,
  type SyntheticEvent,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useFieldProblem } from '../../design/field_problem';
import { useFormEdit } from '../../design/form_edits';
import { mergeClasses } from '../../design/merge_classes';
import { Textarea, type TextareaProps, textareaClass } from '../../design/textarea';
import { useFocusReturn } from '../../design/use_focus_return';
import { createDraftEditor, type DraftEditor } from './draft_editor';
import { composerDraftText, textParts } from './draft_parts';
import { EDITED_AT_ONCE } from './long_drafts';
import { connectRichField } from './rich_field';
import { editKindOf, type FieldKeeper, withLineFeeds } from './text_fields';

interface LongTextareaProps extends Omit<TextareaProps, 'ref' | 'onKeyDown' | 'onBlur'> {
  value: string;
  onValueChange(text: string): void;
  /** A label around it names only a text area. */
  'aria-label': string;
  ref?: RefCallback<HTMLElement>;
  onKeyDown?: KeyboardEventHandler<HTMLElement>;
  onBlur?: FocusEventHandler<HTMLElement>;
}

const keeper: FieldKeeper = { pressKey: () => false, pasteFiles() {} };

function editText(text: string): DraftEditor {
  const editor = createDraftEditor();
  editor.adopt(textParts(withLineFeeds(text)), 'form');
  // The user who shortens the text goes on in the same field, where undo knows the long one.
  return { ...editor, isRich: atom(true) };
}

function ParagraphField({ editor, ...props }: LongTextareaProps & { editor: DraftEditor }) {
  const { disabled = false } = props;
  const isWrong = useFieldProblem();
  const root = useRef<HTMLDivElement>(null);
  const [isComposing, setComposing] = useState(false);
  const report = useEffectEvent(props.onValueChange);
  useLayoutEffect(() => {
    const field = root.current?.parentElement;
    if (!field || !root.current) return;
    const { disconnect } = connectRichField(field, root.current, editor, keeper);
    const stopReporting = editor.draft.listen((draft) => report(composerDraftText(draft)));
    // By itself a label leads only to the browser's own controls.
    const label = field.closest('label') ?? document.querySelector(`label[for="${field.id}"]`);
    const focus = () => field.focus();
    label?.addEventListener('click', focus);
    return () => {
      label?.removeEventListener('click', focus);
      stopReporting();
      disconnect();
    };
  }, [editor]);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a text area lays the text out as a whole
    <div
      ref={props.ref}
      id={props.id}
      role="textbox"
      tabIndex={0}
      aria-multiline
      aria-label={props['aria-label']}
      aria-placeholder={props.placeholder}
      aria-required={props['aria-required'] ?? props.required}
      aria-invalid={props['aria-invalid'] ?? isWrong}
      aria-disabled={disabled}
      aria-controls={props['aria-controls']}
      aria-activedescendant={props['aria-activedescendant']}
      data-testid={props['data-testid'] ?? props.testid}
      contentEditable={!disabled}
      suppressContentEditableWarning
      spellCheck={props.spellCheck}
      className={textareaClass({
        ...props,
        className: mergeClasses(
          'block h-(--max-height-tool-output) overflow-y-auto whitespace-pre-wrap break-words',
          props.className,
        ),
      })}
      onKeyDown={props.onKeyDown}
      onBlur={props.onBlur}
      onCompositionStart={() => setComposing(true)}
      onCompositionEnd={() => setComposing(false)}
    >
      <div
        ref={root}
        data-placeholder={props.value || isComposing ? undefined : props.placeholder}
        className="before:pointer-events-none before:block before:h-0 before:text-muted-foreground before:content-[attr(data-placeholder)]"
      />
    </div>
  );
}

/**
 * A text area for texts of any length. One that opens long or gets long by pasting stands in the field of long drafts:
 * the browser would need seconds to lay out its lines. Undo there also knows what was typed before.
 */
export function LongTextarea({ returnsFocus = false, ...props }: LongTextareaProps) {
  const { value, onValueChange, autoFocus } = props;
  useFocusReturn(returnsFocus);
  const [editor, setEditor] = useState(() => {
    const opened = editText(value);
    if (autoFocus) opened.focus();
    return opened;
  });
  const [isLong, setLong] = useState(value.length > EDITED_AT_ONCE);
  /** Any other value has come from elsewhere. */
  const [typed, setTyped] = useState(value);
  if (value !== typed) {
    setTyped(value);
    setEditor(editText(value));
    setLong(value.length > EDITED_AT_ONCE);
  }
  const change = useFormEdit((text: string) => {
    setTyped(text);
    onValueChange(text);
  });

  function hear({ currentTarget, nativeEvent }: SyntheticEvent<HTMLTextAreaElement>): void {
    editor.input(editor.draft.get(), textParts(currentTarget.value), editKindOf(nativeEvent));
  }

  function pasteLongText(event: ClipboardEvent<HTMLTextAreaElement>): void {
    const text = withLineFeeds(event.clipboardData.getData('text/plain'));
    if (!text || value.length + text.length <= EDITED_AT_ONCE) return;
    event.preventDefault();
    const { selectionStart, selectionEnd } = event.currentTarget;
    editor.replaceRange(selectionStart, selectionEnd, text, 'other');
    setLong(true);
    change(composerDraftText(editor.draft.get()));
  }
  return isLong ? (
    <ParagraphField {...props} editor={editor} onValueChange={change} />
  ) : (
    <Textarea
      {...props}
      onValueChange={change}
      onPaste={pasteLongText}
      // Of what an input method composes, only each word counts.
      onInput={(event) => event.nativeEvent.isComposing || hear(event)}
      onCompositionEnd={hear}
    />
  );
}
