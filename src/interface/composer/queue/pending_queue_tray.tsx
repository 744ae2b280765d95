/*
 * Shows the messages that wait in a session's queue and lets the user reorder, edit, delete and
 * resume them or change how they are delivered. PendingQueueTray creates a tray store for its
 * session, project and scope, starts it in an effect and draws everything from its state. Rows
 * call the store's methods and get the outcome back through that state; the message whose id
 * matches the current edit is drawn as an EditRow, the others as QueueRows. Saving, moving and
 * deleting replace the control that was just used, so focus is then handed to another one by its
 * test id. Those ids are therefore part of how the tray works, and renaming one means changing the
 * calls to handFocusTo too.
 */
import { useStore } from '@nanostores/react';
import {
  ArrowDown,
  ArrowUp,
  ChevronDown,
  ListOrdered,
  type LucideIcon,
  Paperclip,
  Pencil,
  Trash2,
} from 'lucide-react';
import { useEffect, useEffectEvent, useMemo, useState } from 'react';
import { QUEUE_CONSUMPTION_MODES, type QueueItem } from '../../../shared/api/sessions/types';
import { beginningOf } from '../../../shared/limited_text';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { handFocusTo } from '../../design/focus_handover';
import { useLeaveQuestion } from '../../design/leave_question';
import { mergeClasses } from '../../design/merge_classes';
import { useMessages } from '../../texts/message_formatter';
import { LongTextarea } from '../draft/long_textarea';
import { isComposingKey } from '../draft/text_fields';
import { createQueueTray, type QueueResumeContext, type QueueScope, type QueueTray } from './queue_tray';
import { describeHoldReason, listWaitingItems } from './queue_view';
import { waitingPanelClass } from './waiting_panel';

/**
 * Looked up with each entry of QUEUE_CONSUMPTION_MODES, so a mode added there needs a text here.
 */
const modeKeys = {
  one_by_one: 'chat.queueOneByOne',
  continuous: 'chat.queueContinuous',
  merge: 'chat.queueMerge',
} as const;

interface EditRowProps {
  tray: QueueTray;
  queueItemId: string;
  text: string;
  isBusy: boolean;
}

/**
 * The text lives in the tray's state: typing goes out through changeEdit and comes back as the
 * text property.
 */
function EditRow({ tray, queueItemId, text, isBusy }: EditRowProps) {
  const t = useMessages();
  // Without a setter this stays the text from when editing began. Changing "a" to "ab" counts as a
  // change, and going back to "a" doesn't. Each message has its own keyed list item, so editing
  // another one starts with a fresh value.
  const [first] = useState(text);
  const { requestLeave, question } = useLeaveQuestion({
    getName: () => t('chat.queueEdit'),
    hasChanges: () => text !== first,
    leave: tray.cancelEdit,
  });
  // Shared by the save button and Enter. Focus moves only after the save has settled, when it is
  // known which controls are left.
  async function save() {
    await tray.saveEdit();
    // These cover what may stand there after saving: the row's edit button if the row is back, the
    // input if editing goes on, and the toggle of the tray if the message has gone.
    handFocusTo(`pending-queue-edit-${queueItemId}`, 'pending-queue-edit-input', 'pending-queue-toggle');
  }
  return (
    <div className="flex items-center gap-item-gap">
      <LongTextarea
        size="xs"
        autoFocus
        returnsFocus
        rows={1}
        onFocus={({ target }) => target.setSelectionRange(text.length, text.length)}
        className="max-h-compact-list min-h-0 min-w-none flex-1 py-stack"
        value={text}
        onValueChange={tray.changeEdit}
        aria-label={t('chat.queueEdit')}
        data-testid="pending-queue-edit-input"
        onKeyDown={(event) => {
          // Enter and Escape also confirm or cancel the characters of an input method, so this
          // check comes before both; otherwise choosing a Chinese word could save the message half
          // written.
          if (isComposingKey(event.nativeEvent)) return;
          // Shift+Enter doesn't match and leaves through the return below, so it still breaks the
          // line.
          if (event.key === 'Enter' && !event.shiftKey) save();
          else if (event.key === 'Escape') requestLeave();
          else return;
          // Reached by Enter and Escape alone, so that Enter adds no line break to the text being
          // saved.
          event.preventDefault();
        }}
      />
      <Button size="xs" testid="pending-queue-edit-save" disabled={isBusy || !text.trim()} onClick={save}>
        {t('chat.queueEditSave')}
      </Button>
      <Button
        size="xs"
        variant="ghost"
        testid="pending-queue-edit-cancel"
        disabled={isBusy}
        onClick={tray.cancelEdit}
      >
        {t('chat.queueEditCancel')}
      </Button>
      {question}
    </div>
  );
}

interface RowButtonProps {
  icon: LucideIcon;
  label: string;
  testId: string;
  isDisabled: boolean;
  /** Its column among the buttons, where a row may lack some. */
  column: string;
  onClick(): void;
}

/**
 * The icon is hidden from screen readers, so the label has to serve as the accessible name as well
 * as the tooltip.
 */
function RowButton({ icon: Icon, label, testId, isDisabled, column, onClick }: RowButtonProps) {
  return (
    <Button
      size="icon-xs"
      variant="ghost"
      title={label}
      aria-label={label}
      testid={testId}
      disabled={isDisabled}
      onClick={onClick}
      className={mergeClasses('text-muted-foreground', column)}
    >
      <Icon aria-hidden />
    </Button>
  );
}

interface QueueRowProps {
  tray: QueueTray;
  /**
   * The whole list, because a row looks at its neighbours to decide which arrows it has and where
   * focus goes after deletion.
   */
  items: readonly QueueItem[];
  /**
   * Counts from 0 in items; the user sees it plus one.
   */
  index: number;
  item: QueueItem;
  isBusy: boolean;
  isFrozen: boolean;
  onEmptied?(): void;
}

function QueueRow({ tray, items, index, item, isBusy, isFrozen, onEmptied }: QueueRowProps) {
  const t = useMessages();
  // The fields may be absent, so id and text fall back to empty strings; an empty text is shown as
  // a placeholder.
  const { queueItemId = '', content = '', attachmentIds, holdReason, degradedFromSteer } = item;
  const preview = beginningOf(content);
  const isDelivering = item.status === 'delivering';
  // A message on its way out keeps its row but can no longer be moved, edited or deleted.
  const isDisabled = isBusy || isDelivering;
  // The banner of a frozen queue already gives a reason, so the rows stay silent.
  const reason = isFrozen ? '' : describeHoldReason(holdReason, t);
  // The number in the label tells the same button apart between rows, as in "#1" for index 0.
  // Columns keep buttons aligned when an arrow is missing. Edit counts from the right: its start
  // line -3 is column 3 of 4, or column 1 of 2 when a single message has no arrows. Delete names
  // no column and falls into the one behind it.
  const button = (
    icon: LucideIcon,
    action: string,
    key: 'chat.queueMoveUp' | 'chat.queueMoveDown' | 'chat.queueEdit' | 'chat.queueDelete',
    onClick: () => void,
    column = '',
  ) => (
    <RowButton
      icon={icon}
      label={`${t(key)} #${index + 1}`}
      testId={`pending-queue-${action}-${queueItemId}`}
      isDisabled={isDisabled}
      column={column}
      onClick={onClick}
    />
  );
  // Up is offered only below a pending message and a delivering one has its buttons disabled, so
  // nothing changes places with a message being delivered.
  async function move(step: 1 | -1) {
    await tray.move(index, step);
    // The button just used may be missing in the new place. A message moved from index 1 to 0 has
    // nothing above it and loses its up arrow, so its down arrow is named as the second choice.
    const [way, back] = step < 0 ? ['up', 'down'] : ['down', 'up'];
    handFocusTo(`pending-queue-${way}-${queueItemId}`, `pending-queue-${back}-${queueItemId}`);
  }
  async function remove() {
    // This is the list as it was drawn with the message still in it, so the index fits. The next
    // message is preferred to the one before: deleting index 1 of three names index 2, then 0.
    const neighbours = [items[index + 1], items[index - 1]];
    await tray.remove(item);
    // At either end of the list one neighbour is undefined, and flatMap drops it.
    const ids = neighbours.flatMap((other) => (other ? `pending-queue-cancel-${other.queueItemId}` : []));
    // With no neighbour there is no delete button left to focus, so the owner is told through
    // onEmptied instead.
    if (ids.length > 0) handFocusTo(...ids);
    else onEmptied?.();
  }
  return (
    <>
      <div className="flex min-w-none items-center gap-item-gap">
        <span className="w-icon-md shrink-0 text-2xs text-muted-foreground tabular-nums">#{index + 1}</span>
        {degradedFromSteer && (
          <Badge size="2xs" variant="info" testid="pending-queue-degraded-badge">
            {t('chat.queueDegradedFromSteer')}
          </Badge>
        )}
        {isDelivering && (
          <Badge size="2xs" variant="success">
            {t('chat.queueItemDelivering')}
          </Badge>
        )}
        <span
          title={preview}
          className={mergeClasses('min-w-none flex-1 truncate', !preview && 'text-muted-foreground')}
        >
          {preview || t('chat.queueEmptyPreview')}
        </span>
        {!!attachmentIds?.length && (
          <Badge size="2xs" variant="secondary">
            <Paperclip aria-hidden className="size-icon-2xs" />
            {t('chat.queueAttachmentCount', { count: attachmentIds.length })}
          </Badge>
        )}
        <span className={mergeClasses('grid shrink-0', items.length > 1 ? 'grid-cols-4' : 'grid-cols-2')}>
          {items[index - 1]?.status === 'pending' &&
            button(ArrowUp, 'up', 'chat.queueMoveUp', () => move(-1), 'col-start-1')}
          {index < items.length - 1 &&
            button(ArrowDown, 'down', 'chat.queueMoveDown', () => move(1), 'col-start-2')}
          {button(Pencil, 'edit', 'chat.queueEdit', () => tray.startEdit(item), '-col-start-3')}
          {button(Trash2, 'cancel', 'chat.queueDelete', remove)}
        </span>
      </div>
      {reason && <p className="pl-section text-warning-foreground-aa text-xs">{reason}</p>}
    </>
  );
}

interface PendingQueueTrayProps {
  sessionId: string;
  projectId?: string;
  /**
   * One of the values that the tray is created from. If it is an object, it should stay the same
   * one between renders, since a new one creates a new tray.
   */
  scope?: QueueScope;
  /**
   * Read only when the user presses resume, so a change to it leaves the tray as it is.
   */
  resumeContext?: QueueResumeContext;
  /**
   * Called after the first render and whenever the count changes, also with 0 while nothing is
   * drawn.
   */
  onQueueCountChange?(count: number): void;
  /** The user has deleted the last message that waited. */
  onEmptied?(): void;
  /** The message was sent before its new text was saved. */
  onEditOvertaken?(text: string): void;
}

/** The messages that wait for the running turn to end. */
export function PendingQueueTray({
  sessionId,
  projectId = '',
  scope,
  resumeContext,
  onQueueCountChange,
  onEmptied,
  onEditOvertaken,
}: PendingQueueTrayProps) {
  const t = useMessages();
  // Calls the newest onEditOvertaken without being a dependency, so a parent that passes a new
  // function on each render doesn't cause a new tray.
  const overtake = useEffectEvent((text: string) => onEditOvertaken?.(text));
  // Kept between renders because it holds the state of the queue and of the edit; another session,
  // project or scope gets a tray of its own.
  const tray = useMemo(
    () => createQueueTray({ sessionId, projectId, scope, onEditOvertaken: (text) => overtake(text) }),
    [sessionId, projectId, scope],
  );
  // What start returns is given to React as the cleanup, which runs when the tray is replaced or
  // the component goes away, so the short arrow form matters.
  useEffect(() => tray.start(), [tray]);
  const { queue, edit, isBusy, error } = useStore(tray.state);
  // Belongs to the component, which stays mounted while it draws nothing: a tray that was
  // collapsed is still collapsed when new messages arrive.
  const [isExpanded, setIsExpanded] = useState(true);
  // The indexes that rows pass to tray.move are places in this list.
  const items = useMemo(() => listWaitingItems(queue), [queue]);
  const count = items.length;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new count is news
  useEffect(() => onQueueCountChange?.(count), [count]);

  // Before a queue is there, it counts as not frozen.
  const isFrozen = queue?.frozen ?? false;
  // Must stay below all the hooks, which React needs in the same order on each render. An empty
  // queue is still shown while it is frozen, with its banner but without the resume button, which
  // needs a waiting message.
  if (count === 0 && !isFrozen) return null;
  const mode = queue?.consumptionMode ?? 'one_by_one';
  // Also the text of the live paragraph, so a new count is read out without the toggle having
  // focus.
  const title = t('chat.queueTitle', { count });
  return (
    <fieldset
      data-testid="pending-queue-tray"
      aria-label={t('chat.queueListAria')}
      className={waitingPanelClass}
    >
      {/* News within a button is announced nowhere. */}
      <p aria-live="polite" className="sr-only">
        {title}
      </p>
      <div className="flex flex-wrap items-center gap-item-gap">
        <button
          type="button"
          data-testid="pending-queue-toggle"
          aria-expanded={isExpanded}
          aria-label={`${title} ${t(isExpanded ? 'chat.queueCollapsed' : 'chat.queueExpanded')}`}
          onClick={() => setIsExpanded(!isExpanded)}
          className="flex items-center gap-item-gap rounded-sm text-muted-foreground text-xs outline-none transition-colors hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
        >
          <ListOrdered aria-hidden className="size-icon-xs text-primary" />
          {title}
          {isFrozen && <span className="size-control-tight rounded-full bg-warning" />}
          <ChevronDown
            aria-hidden
            className={mergeClasses('size-icon-xs transition-transform', !isExpanded && '-rotate-90')}
          />
        </button>
        <fieldset aria-label={t('chat.queueDeliveryMode')} className="ml-auto flex flex-wrap gap-micro">
          {QUEUE_CONSUMPTION_MODES.map((each) => (
            <Button
              key={each}
              size="2xs"
              variant={each === mode ? 'secondary' : 'ghost'}
              testid={`queue-mode-${each}`}
              aria-pressed={each === mode}
              disabled={isBusy}
              onClick={() => tray.setMode(each)}
              className={each === mode ? '' : 'text-muted-foreground'}
            >
              {t(modeKeys[each])}
            </Button>
          ))}
        </fieldset>
      </div>
      {isFrozen && (
        <div
          data-testid="pending-queue-frozen-banner"
          className="flex items-center justify-between gap-item-gap rounded-md bg-warning-muted px-badge-inset py-control-tight text-warning-foreground-aa text-xs"
        >
          <span aria-live="polite">
            {describeHoldReason(queue?.frozenReason, t) || t('chat.queueFrozenBanner')}
          </span>
          {count > 0 && (
            <Button
              size="xs"
              variant="outline"
              testid="pending-queue-resume"
              disabled={isBusy}
              onClick={() => tray.resume(resumeContext)}
            >
              {t('chat.queueResume')}
            </Button>
          )}
        </div>
      )}
      {error && (
        <p role="alert" data-testid="pending-queue-error" className="text-destructive-text text-xs">
          {error}
        </p>
      )}
      {isExpanded && count > 0 && (
        <>
          {mode === 'merge' && <p className="text-muted-foreground text-xs">{t('chat.queueMergeHint')}</p>}
          <ol className="grid max-h-compact-list grid-cols-1 gap-micro overflow-y-auto text-sm">
            {items.map((item, index) => (
              <li
                key={item.queueItemId}
                data-testid={`pending-queue-item-${item.queueItemId}`}
                data-queue-item-id={item.queueItemId}
                data-queue-position={item.position}
                data-queue-status={item.status}
              >
                {edit?.queueItemId === item.queueItemId ? (
                  <EditRow
                    tray={tray}
                    queueItemId={item.queueItemId ?? ''}
                    text={edit?.text ?? ''}
                    isBusy={isBusy}
                  />
                ) : (
                  <QueueRow
                    tray={tray}
                    items={items}
                    index={index}
                    item={item}
                    isBusy={isBusy}
                    isFrozen={isFrozen}
                    onEmptied={onEmptied}
                  />
                )}
              </li>
            ))}
          </ol>
        </>
      )}
    </fieldset>
  );
}
