/*
 * Renders the input area of a conversation and ties one long-lived composer object to React. The
 * composer is made from the first properties; after each render a layout effect hands it the
 * latest ones, so what it does on a key or a drop uses current callbacks and flags. Another effect
 * connects it to the draft while the component is mounted, and two more keep the context usage up
 * to date. Dragged files go through a small hook that counts enter and leave events and then
 * passes the dropped files to the composer.
 */
import { useStore } from '@nanostores/react';
import { type DragEvent, useEffect, useId, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { mergeClasses } from '../design/merge_classes';
import { Popover, PopoverAnchor } from '../design/popover';
import { useMessages } from '../texts/message_formatter';
import type { ChatComposerProps } from './chat_composer_props';
import { createComposer, modelChoiceOf } from './composer';
import { ClearContextDialog } from './context/clear_context_dialog';
import { DraftField } from './draft/draft_fields';
import { useFirstLetter } from './first_letter';
import { ComposerMenu, menuOptionId } from './menus/composer_menu';
import { PendingQueueTray } from './queue/pending_queue_tray';
import { PendingSteerBar } from './queue/pending_steer_bar';
import { ComposerToolbar } from './toolbar/composer_toolbar';
import { useOpeningFocus } from './use_opening_focus';
import { VoiceRecordingPanel } from './voice/voice_controls';

/**
 * The list of files stays empty until the drop, so while the drag is under way only the types tell
 * that files are coming.
 */
const carriesFiles = ({ dataTransfer }: DragEvent) =>
  dataTransfer.types.includes('Files') || dataTransfer.files.length > 0;

/** Files that are dragged over the composer and dropped on it. */
function useFileDrop(onDrop: (files: File[]) => void) {
  const [isOver, setIsOver] = useState(false);
  /** Entering an element inside comes before leaving the one around it. */
  const depth = useRef(0);
  // Moving from the section into a child enters the child first: the depth goes 1, 2, and back to
  // 1 with the leave, so the highlight doesn't flicker. A leave without its enter stops at 0
  // instead of going negative. The ref holds the count because several events may come before the
  // next render.
  const setDepth = (next: number) => {
    depth.current = Math.max(0, next);
    setIsOver(depth.current > 0);
  };
  // A drag without files, such as selected text, is left to the browser. Once files are over the
  // composer, each event passes, so that leaves can bring the depth down again. Preventing the
  // default of dragover is what makes the browser allow a drop here.
  const handle = (change: (event: DragEvent) => void) => (event: DragEvent) => {
    if (!isOver && !carriesFiles(event)) return;
    event.preventDefault();
    change(event);
  };
  return {
    isOver,
    handlers: {
      onDragEnter: handle(() => setDepth(depth.current + 1)),
      onDragOver: handle((event) => {
        event.dataTransfer.dropEffect = 'copy';
      }),
      onDragLeave: handle(() => setDepth(depth.current - 1)),
      onDrop: handle((event) => {
        // A drop ends the drag without leave events, so the depth is reset by hand whatever it
        // was.
        setDepth(0);
        // Copied into an array, because the browser empties the transfer once the event is over
        // and uploads go on after it.
        const files = [...event.dataTransfer.files];
        if (files.length > 0) onDrop(files);
      }),
    },
  };
}

/** The input area of a conversation. Its screen does the sending. */
export function ChatComposer(props: ChatComposerProps) {
  const t = useMessages();
  // The initializer runs for the first render only. The draft is taken from those properties, so a
  // screen that switches to another draft has to mount a new composer.
  const [composer] = useState(() => createComposer(props));
  const menuId = useId();
  const {
    projectId,
    sessionId,
    mode,
    contextRevision,
    contextStats,
    canType = true,
    textareaTestId = 'composer-textarea',
    queueEnabled = !!props.onQueue,
    className,
    statusText,
  } = props;
  // An empty placeholder also falls back to the standard text, since the label names the section
  // and the field for assistive technology.
  const label = props.placeholder || t('chat.inputPlaceholder');

  // Before everything that reads what the screen says.
  useLayoutEffect(() => composer.setHost(props));
  useEffect(() => composer.connect(), [composer]);

  const element = useRef<HTMLDivElement>(null);
  useOpeningFocus(element, composer.draft.focus, { projectId, sessionId });
  useFirstLetter(element, composer.draft);

  // Without a choice, modelChoiceOf returns a new object on each call. Compared as text it stays
  // {"kind":"inherit"}, so the effect below doesn't run after every render.
  const choiceKey = JSON.stringify(modelChoiceOf(props));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the numbers depend on them
  useEffect(
    () => composer.preview.schedule(),
    [composer, projectId, sessionId, mode, choiceKey, contextRevision],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: the composer reads them from the screen
  useEffect(() => composer.preview.show(), [composer, contextStats]);

  const menu = useStore(composer.menus.open);
  // A draft may end in a word that opens a menu long before the user comes back to it.
  const [isWriting, setIsWriting] = useState(false);
  const drop = useFileDrop(composer.dropFiles);
  // The composer stays the same for the life of the component, so this object keeps its identity
  // from render to render.
  const keeper = useMemo(
    () => ({ pressKey: composer.pressKey, pasteFiles: composer.pasteFiles }),
    [composer],
  );

  // The drop handlers sit on the section, so files dropped on the steer bar or the queue tray
  // above it aren't taken. The field and the menu share menuId, which lets the active option id
  // match the highlighted item; an open menu without items has no active option.
  return (
    <div ref={element} data-composer className="flex min-w-none flex-col">
      {sessionId && <PendingSteerBar sessionId={sessionId} />}
      {sessionId && queueEnabled && (
        <PendingQueueTray
          sessionId={sessionId}
          projectId={projectId}
          scope={props.queueScope}
          resumeContext={props.queueResumeContext}
          onQueueCountChange={props.onQueueCountChange}
          onEmptied={composer.draft.focus}
          onEditOvertaken={composer.takeText}
        />
      )}
      <Popover open={menu !== null && isWriting}>
        <PopoverAnchor>
          <section
            aria-label={label}
            data-testid="chat-composer"
            data-dragover={drop.isOver}
            data-mention-state={composer.menus.describeMention()}
            className={mergeClasses(
              `relative rounded-xl border border-border/shade bg-card shadow-md transition-colors
           focus-within:border-accent-border data-[dragover=true]:border-ring data-[dragover=true]:bg-muted/half`,
              className,
            )}
            {...drop.handlers}
          >
            {statusText && (
              <span
                role="status"
                data-testid="composer-status-text"
                className="pointer-events-none absolute top-card-pad-sm right-card-compact max-w-preset truncate text-2xs text-muted-foreground"
              >
                {statusText}
              </span>
            )}
            <div className="px-card-compact">
              <DraftField
                editor={composer.draft}
                keeper={keeper}
                label={label}
                canType={canType}
                testId={textareaTestId}
                sessionId={sessionId}
                onWritingChange={setIsWriting}
                listId={menu ? menuId : undefined}
                activeOptionId={menu?.items.length ? menuOptionId(menuId, menu.highlight) : undefined}
              />
            </div>
            <ComposerToolbar host={props} composer={composer} />
            <VoiceRecordingPanel voice={composer.voice} onEnd={composer.draft.focus} />
            <ClearContextDialog
              actions={composer.context}
              question={props.clearQuestion}
              warning={props.clearWarning}
              writeOn={composer.draft.focus}
            />
          </section>
        </PopoverAnchor>
        <ComposerMenu menus={composer.menus} id={menuId} />
      </Popover>
    </div>
  );
}
