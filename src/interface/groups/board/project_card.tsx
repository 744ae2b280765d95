/*
 * Draws one team's card on the board and connects it to opening, renaming, moving and dragging.
 * Texts, counts and queues come ready from the card's model, and the parts below mostly choose
 * markup and colours for them. The whole card reacts to clicks and drags, so it has to tell
 * presses on its own controls from presses on its surface. Drag state lives in the board
 * controller, which decides whether a place is acceptable and carries out the drop. The card
 * itself remembers only where the pointer last went down.
 */
import { Ellipsis, FolderX } from 'lucide-react';
import { type DragEvent, useRef } from 'react';
import type { Agent } from '../../../shared/api/agent_records';
import type { PlanItem } from '../../../shared/api/team_records';
import { KineticWorkIcon } from '../../conversation/activity/kinetic_work_icon';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../design/dropdown_menu';
import { mergeClasses } from '../../design/merge_classes';
import { UnreadIndicator } from '../../design/unread_indicator';
import { MAX_GROUP_TITLE_LENGTH } from '../creation/group_form';
import { MemberAvatar } from '../member_avatar';
import { assigneeDisplayName } from '../member_names';
import { NameForm } from '../name_form';
import type { BoardController } from './board_controller';
import { type BoardGroup, boardGroupName } from './board_layout';
import { useBoardTexts } from './board_texts';
import type { BoardCard } from './board_view';
import { currentItemOf, isInProgressStatus, openItemsOf, planItemsOf } from './plan_items';
import type { OverviewBoardProps } from './project_overview_board';
import { summarizeItemText } from './short_texts';

/** Controls on the card that keep clicks and drags for themselves. */
const OWN_CONTROLS = 'form, button:not([data-card-title]), [role="menu"]';

interface ProjectCardProps extends OverviewBoardProps {
  card: BoardCard;
  controller: BoardController;
  /** The sections to which the card can move. */
  otherGroups: readonly BoardGroup[];
  /**
   * The section in which this card is drawn. It is reported with the team's id when something is
   * dragged over the card.
   */
  groupId: string;
  /**
   * The card can be dragged only while this is true.
   */
  isEditing: boolean;
  isDragged: boolean;
  /**
   * Highlights the card as the place where the dragged one would land.
   */
  isDropTarget: boolean;
}

/**
 * Offers the card's actions and a way to move it without dragging. Moving through the menu calls
 * moveTeam directly and does not touch the drag calls, so it also works outside editing.
 */
function CardMenu({
  card: { team },
  controller,
  otherGroups,
  onOpenTeam,
  onOpenSettings,
  onBeginRename,
}: ProjectCardProps) {
  const texts = useBoardTexts();
  const title = team.title ?? '';
  // The trigger's props are spread first, so the attributes written after them win. The separator
  // appears only if there is a group to move to.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        child={({ props }) => (
          <Button
            {...props}
            variant="ghost"
            size="icon-xs"
            testid={`project-group-card-menu-${team.id}`}
            aria-label={texts.cardActions(title)}
            className="relative -mr-stack text-muted-foreground"
          >
            <Ellipsis aria-hidden className="size-icon-sm" />
          </Button>
        )}
      />
      <DropdownMenuContent align="end" aria-label={texts.cardMenu(title)}>
        <DropdownMenuItem onSelect={() => onOpenTeam(team)}>{texts.openWorkbench}</DropdownMenuItem>
        <DropdownMenuItem onSelect={() => onOpenSettings(team)}>{texts.settings}</DropdownMenuItem>
        <DropdownMenuItem onSelect={() => onBeginRename(team)}>{texts.rename}</DropdownMenuItem>
        {otherGroups.length > 0 && <DropdownMenuSeparator />}
        {otherGroups.map((group) => (
          <DropdownMenuItem
            key={group.id}
            testid={`move-flow-${team.id}-to-${group.id}`}
            onSelect={() => controller.moveTeam(team.id, group.id)}
          >
            {texts.moveTo(boardGroupName(group))}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/**
 * The draft and the saving flag come from the board's props, not from local state, so the typed
 * text does not depend on this form staying mounted.
 */
function RenameForm({ renameDraft, saving, onRenameDraft, onSaveRename, onCancelRename }: ProjectCardProps) {
  const texts = useBoardTexts();
  return (
    <div className="min-w-none flex-1">
      <NameForm
        label={texts.titleLabel}
        maxLength={MAX_GROUP_TITLE_LENGTH}
        isSaving={saving}
        value={renameDraft}
        onValueChange={onRenameDraft}
        onConfirm={onSaveRename}
        onCancel={onCancelRename}
      />
    </div>
  );
}

/**
 * Shows a line of text for a finished plan, nothing for a plan without items, and otherwise a bar
 * with its label.
 */
function Progress({ card: { team, model } }: Pick<ProjectCardProps, 'card'>) {
  const { progress, progressLabel, status } = model;
  const testId = `project-card-progress-${team.id}`;
  if (progress.allCompleted) {
    return (
      <p
        data-testid={testId}
        className="flex items-center gap-item-gap-sm text-success-foreground-aa text-xs"
      >
        <span aria-hidden className="mx-1 size-1.5 rounded-full bg-success" />
        {progressLabel}
      </p>
    );
  }
  // Has to follow the check for a finished plan, whose count of open items is zero as well.
  if (progress.totalCount === 0) return null;
  // A step marked as running does not colour the bar by itself; the team must be executing too.
  const isMoving = status.executing && progress.inProgressCount > 0;
  // The filled part is the share of open items under way, not of finished ones: one running item
  // of two fills half. The bar is hidden from assistive technology because the label next to it
  // says the same in text.
  return (
    <div data-testid={testId} className="flex items-center gap-item-gap">
      <span aria-hidden className="h-1 flex-1 overflow-hidden rounded-full bg-muted">
        <span
          style={{ width: `${progress.percent}%` }}
          className={mergeClasses(
            'block h-full rounded-full bg-muted-foreground/half transition-[width] duration-300',
            isMoving &&
              'bg-warning bg-[linear-gradient(115deg,transparent_40%,rgb(255_255_255/0.55)_50%,transparent_60%)]',
          )}
        />
      </span>
      <span className="text-2xs text-muted-foreground tabular-nums">{progressLabel}</span>
    </div>
  );
}

interface QueueItemProps {
  item: PlanItem;
  /**
   * Passed to summarizeItemText as the length limit. The CSS truncation still applies where the
   * card is narrower than the text.
   */
  limit: number;
  testId: string;
  /**
   * Wins over isStuck, since the moving icon replaces the dot that would carry the colour.
   */
  isMoving: boolean;
  isStuck: boolean;
  /**
   * Left out for goals, so only tasks show a name at the end of the row.
   */
  assignee?: string;
}

function QueueItem({ item, limit, testId, isMoving, isStuck, assignee }: QueueItemProps) {
  return (
    <li data-testid={testId} className="flex min-w-none items-center gap-item-gap-sm text-xs">
      {isMoving ? (
        <KineticWorkIcon kind="mine" className="size-icon-2xs shrink-0 text-warning-strong" />
      ) : (
        <span
          aria-hidden
          className={mergeClasses(
            'mx-1 size-1 shrink-0 rounded-full',
            isStuck ? 'bg-destructive' : 'bg-border',
          )}
        />
      )}
      <span className="min-w-none flex-1 truncate text-muted-foreground">
        {summarizeItemText(item.content, limit)}
      </span>
      {assignee && (
        <span className="max-w-[40%] shrink-0 truncate text-2xs text-muted-foreground">{assignee}</span>
      )}
    </li>
  );
}

/**
 * Lists the next goals and tasks that the action line has not named already, followed by the
 * number of running ones that did not fit.
 */
function Queues({ card, profiles, experts, plansByTeamId }: ProjectCardProps) {
  const texts = useBoardTexts();
  const { team, model } = card;
  const { queues, status, progress } = model;
  // With the default limits, a plan whose only open item is named in the action line draws no
  // list, because the model has removed that item.
  if (progress.allCompleted || !queues.hasItems) return null;
  // Uses the same selection as the waiting text of the action line, so the red dot marks the very
  // item whose assignee is named there. If the limits have cut that item off, no row is marked.
  const stuckId = status.blocked
    ? currentItemOf(openItemsOf(planItemsOf(team, plansByTeamId[team.id])))?.id
    : undefined;
  // As with the progress bar, an item moves only while the team executes. When the team is not
  // blocked, stuckId is undefined and matches no item.
  const stateOf = (item: PlanItem) => ({
    item,
    isMoving: status.executing && isInProgressStatus(item.status),
    isStuck: item.id === stuckId,
  });
  // Goals get 28 characters and tasks 24, as a task shares its row with the assignee. A task
  // without an assignee shows the lead's name.
  return (
    <ul className="flex flex-col gap-stack">
      {queues.goalQueue.map((item) => (
        <QueueItem key={item.id} {...stateOf(item)} limit={28} testId={`project-card-goal-${team.id}`} />
      ))}
      {queues.taskQueue.map((item) => (
        <QueueItem
          key={item.id}
          {...stateOf(item)}
          limit={24}
          testId={`project-card-task-${team.id}`}
          assignee={assigneeDisplayName(item.assignedTo, team, profiles, experts)}
        />
      ))}
      {queues.hiddenInProgressCount > 0 && (
        <li className="pl-panel text-2xs text-muted-foreground">
          {texts.moreRunning(queues.hiddenInProgressCount)}
        </li>
      )}
    </ul>
  );
}

/**
 * The bottom row with member pictures, the member count and, if needed, the hint about the missing
 * folder. The automatic top margin pushes it down, so it sits at the lower edge when the card is
 * stretched.
 */
function Members({ card: { team, model }, profiles }: { card: BoardCard; profiles: readonly Agent[] }) {
  const texts = useBoardTexts();
  // The pictures can be fewer than the count, for example four of eight members, so label and text
  // rely on totalCount.
  const { avatars, totalCount, countLabel } = model.members;
  // The picture is looked up in the profiles by agent id. Without a matching profile, MemberAvatar
  // receives undefined and has the name to go by.
  return (
    <div className="mt-auto flex items-center gap-item-gap pt-stack text-2xs text-muted-foreground">
      {/* biome-ignore lint/a11y/useSemanticElements: a row of pictures, no form fields */}
      <div
        role="group"
        aria-label={totalCount > 0 ? texts.memberTotal(totalCount) : texts.noMembers}
        className="flex min-h-avatar-sm items-center gap-item-gap-sm"
      >
        {avatars.length > 0 && (
          <span className="-space-x-1 flex">
            {avatars.map(({ id, agentId, name }) => (
              <MemberAvatar
                key={id}
                agentId={agentId}
                spaceId={team.spaceId}
                avatar={profiles.find((profile) => profile.id === agentId)?.avatar}
                name={name}
                className="relative ring-2 ring-card"
              />
            ))}
          </span>
        )}
        <span className="tabular-nums">{countLabel}</span>
      </div>
      {model.needsAssetFolderHint && (
        <span
          data-testid={`shared-folder-pending-${team.id}`}
          className="ml-auto flex items-center gap-stack text-warning-foreground-aa"
        >
          <FolderX aria-hidden className="size-icon-2xs" />
          {texts.folderMissing}
        </span>
      )}
    </div>
  );
}

/** A project group on the overview board. */
export function ProjectCard(props: ProjectCardProps) {
  const { card, controller, groupId, isEditing, isDragged, isDropTarget, renameId, onOpenTeam } = props;
  const { team, model, isUnread } = card;
  const { status, actionLine } = model;
  const texts = useBoardTexts();
  const title = team.title ?? '';
  // Holds the target of the last pointerdown. The dragstart event names the draggable article as
  // its target, so it cannot tell which child was pressed. A ref is enough because nothing drawn
  // depends on it.
  const pressed = useRef<EventTarget>(null);
  // Checks for Element rather than HTMLElement, so that a press on an SVG icon inside a button is
  // recognised too. The title button is exempt, which lets it open the card and serve as a handle
  // for dragging.
  const isOwnControl = (target: EventTarget | null) =>
    target instanceof Element && target.closest(OWN_CONTROLS) !== null;

  function startDrag(event: DragEvent) {
    // Cancelling dragstart prevents the drag altogether, so selecting text in the rename field
    // does not move the card.
    if (isOwnControl(pressed.current)) {
      event.preventDefault();
      return;
    }
    // Gives the browser's drag some data. The drop does not read it back: drop() takes no argument
    // and works from what startDrag and dragOver have told the controller.
    event.dataTransfer.setData('text/plain', team.id);
    event.dataTransfer.effectAllowed = 'move';
    controller.startDrag(team.id);
  }

  // Serves both dragenter and dragover, and runs again and again while the pointer rests on the
  // card.
  function offerPlace(event: DragEvent) {
    // Happens before the controller is asked, so handlers on elements around the card do not react
    // even when the card is refused as a place.
    event.stopPropagation();
    // Without preventDefault the browser treats the card as no place to drop, and no drop event
    // follows. Returning early is therefore how a place is refused.
    if (!controller.dragOver({ kind: 'card', groupId, teamId: team.id })) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
  }

  // While renameId is this team's id, the form takes the place of title, badge and menu, and the
  // rows below stay. The title button has no outline of its own; the card draws the focus ring for
  // it through the has- classes.
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the title is the button, the card only widens it
    <article
      data-testid={`project-group-card-${team.id}`}
      draggable={isEditing}
      onPointerDown={(event) => {
        // Recorded on each press, before a dragstart can follow from it.
        pressed.current = event.target;
      }}
      onDragStart={startDrag}
      onDragEnd={controller.endDrag}
      onDragEnter={offerPlace}
      onDragOver={offerPlace}
      onDrop={(event) => {
        // Keeps the browser from handling the dropped text itself.
        event.preventDefault();
        // Otherwise a drop handler further out would receive the same drop.
        event.stopPropagation();
        controller.drop();
      }}
      onClick={(event) => {
        // The title button has no handler of its own and relies on its click bubbling up to here,
        // which also covers Enter and Space. React passes events along the component tree, so
        // clicks in the menu arrive here too and must be sorted out.
        if (!isOwnControl(event.target)) onOpenTeam(team);
      }}
      className={mergeClasses(
        `flex min-w-none cursor-pointer flex-col gap-item-gap rounded-xl border border-border-subtle bg-card p-card-compact
         shadow-sm transition-[border-color,box-shadow] hover:border-accent-border hover:shadow-md
         has-[[data-card-title]:focus-visible]:ring-2 has-[[data-card-title]:focus-visible]:ring-ring`,
        status.executing && 'border-warning/half',
        isEditing && 'cursor-grab',
        isDragged && 'border-dashed opacity-half shadow-none',
        isDropTarget && 'border-ring border-dashed bg-accent/half',
      )}
    >
      <div className="flex min-h-icon-lg items-center gap-item-gap">
        {renameId === team.id ? (
          <RenameForm {...props} />
        ) : (
          <>
            <h2 className="flex min-w-none flex-1 items-center gap-item-gap-sm">
              <button
                type="button"
                data-card-title
                data-testid={`project-group-open-${team.id}`}
                aria-label={texts.openCard(title)}
                title={title}
                className="min-w-none cursor-[inherit] truncate font-semibold text-sm outline-none"
              >
                {title}
              </button>
              <UnreadIndicator show={isUnread} testId={`flow-unread-${team.id}`} />
            </h2>
            <Badge variant={status.badgeVariant} size="2xs">
              {status.executing && (
                <span aria-hidden className="size-1 animate-pulse rounded-full bg-warning-strong" />
              )}
              {status.label}
            </Badge>
            <CardMenu {...props} />
          </>
        )}
      </div>
      <p
        data-testid={`project-card-action-${team.id}`}
        className={mergeClasses(
          'flex min-w-none items-center gap-item-gap-sm text-muted-foreground text-xs',
          actionLine.active && 'text-foreground',
          actionLine.blocked && 'text-destructive-text',
        )}
      >
        {actionLine.active ? (
          <KineticWorkIcon kind="mine" className="size-icon-xs shrink-0 text-warning-strong" />
        ) : (
          <span
            aria-hidden
            className={mergeClasses(
              'mx-1 size-1.5 shrink-0 rounded-full',
              actionLine.blocked ? 'bg-destructive' : 'bg-border',
            )}
          />
        )}
        <span className="truncate">{actionLine.text}</span>
      </p>
      <Progress card={card} />
      <Queues {...props} />
      <Members card={card} profiles={props.profiles} />
    </article>
  );
}
