/*
 * Draws the field for a message's text in one of two forms: a plain text area, or an editable
 * element that can hold attachments. The editor's isRich store decides which, and a switch
 * replaces one component by the other. React draws only the frame of either field; a connect
 * function ties the element to the editor and the keeper before the browser paints, and is undone
 * when the field goes. In the rich field, the attachments are React components that are put into
 * elements supplied by its view.
 */
import { useStore } from '@nanostores/react';
import { memo, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { Textarea } from '../../design/textarea';
import { ImagePreviewDialog } from '../../resources/images/image_preview_dialog';
import { useImagePreviewContext } from '../../resources/view_contexts';
import { DraftAttachmentChip } from '../attachments/draft_attachment_chip';
import { DraftImageToken } from '../attachments/draft_image_token';
import type { DraftEditor } from './draft_editor';
import { connectPlainField } from './plain_field';
import type { RichDraftView } from './rich_draft_view';
import { connectRichField } from './rich_field';
import type { FieldKeeper } from './text_fields';

interface DraftFieldProps {
  editor: DraftEditor;
  keeper: FieldKeeper;
  label: string;
  /**
   * When false, the text area is disabled and the rich field can't be edited.
   */
  canType: boolean;
  testId: string;
  /**
   * Needed for attachments only, so the plain field makes no use of it.
   */
  sessionId?: string | null;
  /** The field got the focus or lost it. */
  onWritingChange(isWriting: boolean): void;
  /** The list that the field works by keyboard, and the entry that is marked in it. */
  listId?: string;
  /**
   * The focus stays in the field while this entry is marked, so screen readers learn of it through
   * aria-activedescendant.
   */
  activeOptionId?: string;
}

/**
 * Both fields spread this, so that the code around them needn't know which of the two is shown.
 */
const sharedAttributes = ({ listId, activeOptionId, onWritingChange }: DraftFieldProps) => ({
  onFocus: () => onWritingChange(true),
  onBlur: () => onWritingChange(false),
  'data-message-field': '',
  'aria-autocomplete': 'list' as const,
  'aria-controls': listId,
  'aria-activedescendant': activeOptionId,
});

/**
 * Gets no value from React: its text is left to the connection.
 */
function PlainField(props: DraftFieldProps) {
  const { editor, keeper, label, canType, testId } = props;
  const field = useRef<HTMLTextAreaElement>(null);
  // What connectPlainField returns is the effect's cleanup, so another editor or keeper first
  // undoes the old connection.
  useLayoutEffect(
    () => (field.current ? connectPlainField(field.current, editor, keeper) : undefined),
    [editor, keeper],
  );
  return (
    <Textarea
      ref={field}
      variant="plain"
      rows={1}
      aria-label={label}
      placeholder={label}
      disabled={!canType}
      data-testid={testId}
      className="max-h-tool-output min-h-control-lg resize-none text-base disabled:bg-transparent"
      {...sharedAttributes(props)}
    />
  );
}

/**
 * Each chip is drawn into the element that the view names for it, and its key keeps it the same
 * component when its index changes. Removing passes the part object itself, because the editor
 * finds it by identity and ignores one that has left the draft.
 */
function Chips({
  view,
  editor,
  sessionId,
}: Pick<DraftFieldProps, 'editor' | 'sessionId'> & { view: RichDraftView }) {
  return useStore(view.chips).map(({ key, part, partIndex, element }) =>
    createPortal(
      part.type === 'image' ? (
        <DraftImageToken
          part={part}
          index={partIndex}
          sessionId={sessionId}
          onRemove={() => editor.removeAttachment(part)}
        />
      ) : (
        <DraftAttachmentChip
          attachment={part}
          sessionId={sessionId}
          onRemove={() => editor.removeAttachment(part)}
        />
      ),
      element,
      key,
    ),
  );
}

function RichField(props: DraftFieldProps) {
  const { editor, keeper, label, canType, testId } = props;
  const field = useRef<HTMLDivElement>(null);
  const root = useRef<HTMLDivElement>(null);
  // Null on the first render, as the view exists only once the elements do. Setting it in the
  // layout effect renders again before the paint, so the chips come without a flicker.
  const [view, setView] = useState<RichDraftView | null>(null);
  useLayoutEffect(() => {
    // Both elements are needed: the outer one takes the input, the inner one holds the drawn
    // content.
    if (!field.current || !root.current) return;
    const connection = connectRichField(field.current, root.current, editor, keeper);
    setView(connection.view);
    return connection.disconnect;
  }, [editor, keeper]);
  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: no text area can hold attachments */}
      <div
        ref={field}
        role="textbox"
        tabIndex={0}
        aria-multiline
        aria-label={label}
        data-testid={testId}
        data-testid-composer-rich-editor="true"
        contentEditable={canType}
        suppressContentEditableWarning
        spellCheck
        className="max-h-tool-output min-h-control-lg overflow-y-auto whitespace-pre-wrap break-words py-card-pad-sm text-base outline-none"
        {...sharedAttributes(props)}
      >
        {/* Its content is drawn by the field itself: the browser changes it too. */}
        <div ref={root} data-testid="composer-draft-attachments" />
      </div>
      {view && <Chips view={view} editor={editor} sessionId={props.sessionId} />}
    </>
  );
}

/** The text of a message, with the attachments that stand in it. */
export const DraftField = memo(function DraftField(props: DraftFieldProps) {
  const isRich = useStore(props.editor.isRich);
  // Read before the first return, since hooks must run in the same order on every render. With a
  // gallery around it the rich field joins that one; otherwise it gets a preview dialog of its
  // own.
  const gallery = useImagePreviewContext();
  if (!isRich) return <PlainField {...props} />;
  if (gallery) return <RichField {...props} />;
  return (
    <ImagePreviewDialog>
      <RichField {...props} />
    </ImagePreviewDialog>
  );
});
