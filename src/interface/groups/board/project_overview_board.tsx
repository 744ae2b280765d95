/*
 * Draws the board of project groups: a toolbar, tabs and foldable sections of cards. Search,
 * filter, arrangement and drag state live in one controller, to whose store the parts subscribe,
 * while team data and the actions on teams come from the parent. Each render builds cards from the
 * props and the unread ids, narrows them to the visible ones and splits those into sections.
 * Handlers call the controller, and its new state renders the parts again. When teams changes, the
 * layout effect lets the controller adopt the list before the later effect calls follow.
 */
import { useStore } from '@nanostores/react';
import { ChevronDown, ChevronRight, Plus, Settings2, Users } from 'lucide-react';
import { type DragEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { Agent } from '../../../shared/api/agent_records';
import type { PlanItem, Team } from '../../../shared/api/team_records';
import { Button } from '../../design/button';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../design/dropdown_menu';
import { EmptyState } from '../../design/empty_state';
import { handFocusTo } from '../../design/focus_handover';
import { mergeClasses } from '../../design/merge_classes';
import { ErrorLine, RetryLine } from '../../design/message_lines';
import { SearchField } from '../../design/search_field';
import { DaemonWait } from '../../navigation/daemon_wait';
import { projectUnreadStore } from '../../stores/project_unread_store';
import type { Experts } from '../member_names';
import { NameForm } from '../name_form';
import { ALL_GROUPS, type BoardController, createBoardController, type DropTarget } from './board_controller';
import { boardGroupName, teamsInGroup } from './board_layout';
import { useBoardTexts } from './board_texts';
import {
  type BoardCard,
  type BoardSection,
  buildCards,
  countMatches,
  findVisibleCards,
  listSections,
} from './board_view';
import { ProjectCard } from './project_card';
import type { LiveAction } from './team_status';

/**
 * The parent owns all of this, including the rename of a team with its draft; the rename of a
 * section is held by the controller instead. The props travel as a whole through Section to each
 * ProjectCard, so one added here reaches the cards too.
 */
export interface OverviewBoardProps {
  teams: readonly Team[];
  plansByTeamId: Readonly<Record<string, readonly PlanItem[]>>;
  /** Null where it isn't known yet whether somebody does something. */
  liveActionsByTeamId: Readonly<Record<string, LiveAction | null>>;
  profiles: readonly Agent[];
  experts: Experts;
  loading: boolean;
  /**
   * Shown as a plain line, without the retry that listError gets, and without any effect on
   * whether the empty board appears.
   */
  error: string;
  /** Why the groups couldn't be read. */
  listError: string;
  /** The group whose name is being edited. */
  renameId: string | null;
  renameDraft: string;
  saving: boolean;
  onOpenTeam(team: Team): void;
  onOpenSettings(team: Team): void;
  onBeginRename(team: Team): void;
  onRenameDraft(title: string): void;
  onSaveRename(): void;
  onCancelRename(): void;
  onCreate(): void;
  onRetry(): void;
}

/**
 * Each key serves as the filter's value, as part of its test id and as the condition that
 * countMatches counts. The literal types from as const let texts[text] and selectFilter be checked
 * at compile time. Only busy and blocked have a coloured dot.
 */
const FILTERS = [
  { key: 'all', text: 'all', dot: '' },
  { key: 'busy', text: 'busy', dot: 'bg-warning' },
  { key: 'blocked', text: 'blocked', dot: 'bg-destructive' },
  { key: 'unread', text: 'unread', dot: '' },
] as const;

/**
 * The kind is compared as well, because a tab and a section can stand for the same group: a card
 * held over the tab of grp_ops must not highlight the section of grp_ops too.
 */
const isTarget = (target: DropTarget | null, kind: DropTarget['kind'], groupId: string) =>
  target?.kind === kind && target.groupId === groupId;

/** Lets a card be dropped on a section or its tab. */
function dropHandlers(controller: BoardController, kind: 'section' | 'tab', groupId: string) {
  const offerPlace = (event: DragEvent) => {
    // Browsers allow a drop only where the dragenter or dragover event was cancelled. Returning
    // early when the controller refuses therefore keeps the place closed to the drop.
    if (!controller.dragOver({ kind, groupId })) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
  };
  return {
    // Whoever lets go at once would otherwise drop it nowhere.
    onDragEnter: offerPlace,
    onDragOver: offerPlace,
    onDrop(event: DragEvent) {
      // Stops the browser's own handling of dropped data. The controller's drop gets no argument,
      // so the place has to be known from the dragOver calls that came before.
      event.preventDefault();
      controller.drop();
    },
  };
}

/**
 * The cards passed here are those of the whole board, before search and filter. The counts in the
 * toolbar and on the tabs thus stay put while the user narrows the view.
 */
interface BoardPartProps {
  controller: BoardController;
  cards: readonly BoardCard[];
}

function Toolbar({ controller, cards, onCreate }: BoardPartProps & Pick<OverviewBoardProps, 'onCreate'>) {
  const texts = useBoardTexts();
  const { searchText, filter } = useStore(controller.state);
  return (
    <div data-testid="overview-toolbar" className="flex flex-wrap items-center gap-card-gap">
      <SearchField
        className="min-w-preset max-w-compact flex-1"
        testid="overview-search"
        aria-label={texts.searchLabel}
        placeholder={texts.searchPlaceholder}
        value={searchText}
        onValueChange={controller.search}
      />
      <fieldset aria-label={texts.filters} className="flex items-center gap-micro">
        {FILTERS.map(({ key, text, dot }) => {
          // The filter for all cards gets 0 so that it shows no number. With two blocked cards the
          // blocked button shows its dot and a 2; with none it shows just its text.
          const count = key === 'all' ? 0 : countMatches(cards, key);
          return (
            <button
              key={key}
              type="button"
              data-testid={`overview-filter-${key}`}
              aria-pressed={filter === key}
              onClick={() => controller.selectFilter(key)}
              className="flex h-control-xs items-center gap-item-gap-sm rounded-full px-badge-inset text-muted-foreground text-xs outline-none transition-colors hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring aria-pressed:bg-accent-soft aria-pressed:font-medium aria-pressed:text-accent-foreground"
            >
              {dot && count > 0 && (
                <span aria-hidden className={mergeClasses('size-1.5 rounded-full', dot)} />
              )}
              {texts[text]}
              {count > 0 && <span className="tabular-nums">{count}</span>}
            </button>
          );
        })}
      </fieldset>
      <Button className="ml-auto" testid="overview-create-flow" onClick={onCreate}>
        <Plus aria-hidden />
        {texts.create}
      </Button>
    </div>
  );
}

/**
 * Shows one of three things, the first that applies: the form for a new group's name, the buttons
 * of edit mode, or the menu. The form takes precedence over edit mode, so a group can be added
 * from either of the other two, and isEditing decides which of them returns afterwards.
 */
function GroupManagement({ controller }: { controller: BoardController }) {
  const texts = useBoardTexts();
  const { newGroupName, isEditing } = useStore(controller.state);
  // Starts with the current value, so mounting moves no focus; only a later switch into or out of
  // edit mode does.
  const wasEditing = useRef(isEditing);
  useEffect(() => {
    // The button for the one goes with the other.
    if (isEditing !== wasEditing.current)
      handFocusTo('overview-board-edit-toggle', 'overview-group-manage-menu');
    // Has to follow the comparison. Set before it, both values would be equal each time and the
    // focus would never be handed over.
    wasEditing.current = isEditing;
  }, [isEditing]);
  // Null means that no group is being added. An empty draft is still a draft, so clearing the
  // field doesn't close the form.
  if (newGroupName !== null) {
    return (
      <NameForm
        className="w-preset"
        label={texts.newGroupLabel}
        placeholder={texts.newGroupPlaceholder}
        testIds={{ field: 'overview-new-group-input', confirm: 'overview-new-group-confirm' }}
        value={newGroupName}
        onValueChange={controller.typeNewGroup}
        onConfirm={controller.confirmNewGroup}
        onCancel={controller.cancelNewGroup}
      />
    );
  }
  // These buttons carry the same test ids as the two menu items below. That stays unambiguous
  // because the branches exclude each other, and it lets the toggle be found under one id in both
  // modes.
  if (isEditing) {
    return (
      <div className="flex items-center gap-item-gap">
        <Button
          variant="outline"
          size="xs"
          testid="overview-add-group-btn"
          onClick={controller.startNewGroup}
        >
          <Plus aria-hidden />
          {texts.addGroup}
        </Button>
        <Button size="xs" aria-pressed testid="overview-board-edit-toggle" onClick={controller.finishEditing}>
          {texts.finishEditing}
        </Button>
      </div>
    );
  }
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        child={({ props }) => (
          <Button
            {...props}
            variant="ghost"
            size="xs"
            testid="overview-group-manage-menu"
            className="text-muted-foreground"
          >
            <Settings2 aria-hidden />
            {texts.manageGroups}
          </Button>
        )}
      />
      <DropdownMenuContent align="end" aria-label={texts.manageGroupsMenu}>
        <DropdownMenuItem testid="overview-add-group-btn" onSelect={controller.startNewGroup}>
          {texts.addGroup}
        </DropdownMenuItem>
        <DropdownMenuItem testid="overview-board-edit-toggle" onSelect={controller.startEditing}>
          {texts.editGroups}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/**
 * A tab is both a switch between views and a place to drop a card, so a card can go to a group
 * whose section isn't on screen. The tab for all groups gets no drop handlers, as it names no
 * single group to move a card into.
 */
function GroupTabs({ controller, cards }: BoardPartProps) {
  const texts = useBoardTexts();
  const { layout, groupTab, dropTarget } = useStore(controller.state);
  // The first entry is no group of the layout and counts every card. With five cards, two of them
  // in grp_ops, the tabs read 5 and 2, whatever the search finds.
  const tabs = [
    { id: ALL_GROUPS, name: texts.all, count: cards.length },
    ...layout.groups.map((group) => ({
      id: group.id,
      name: boardGroupName(group),
      count: teamsInGroup(layout, cards, group.id).length,
    })),
  ];
  return (
    <div
      data-testid="overview-group-tabs"
      className="flex flex-wrap items-center gap-item-gap border-border-subtle border-b pb-item-gap-sm"
    >
      <div role="tablist" aria-label={texts.tabs} className="flex min-w-none flex-1 flex-wrap gap-micro">
        {tabs.map(({ id, name, count }) => (
          <button
            key={id}
            type="button"
            role="tab"
            aria-selected={groupTab === id}
            data-testid={`overview-group-tab-${id}`}
            onClick={() => controller.selectTab(id)}
            {...(id !== ALL_GROUPS && dropHandlers(controller, 'tab', id))}
            className={mergeClasses(
              `flex h-control-sm items-center gap-item-gap-sm rounded-md border border-transparent px-badge-inset
               text-muted-foreground text-sm outline-none transition-colors hover:text-foreground focus-visible:ring-2
               focus-visible:ring-ring aria-selected:bg-muted/half aria-selected:font-medium
               aria-selected:text-foreground`,
              isTarget(dropTarget, 'tab', id) && 'border-ring border-dashed bg-accent',
            )}
          >
            <span className="max-w-preset truncate">{name}</span>
            <span className="text-2xs text-muted-foreground tabular-nums">{count}</span>
          </button>
        ))}
      </div>
      <GroupManagement controller={controller} />
    </div>
  );
}

/**
 * The number beside the name counts the section's cards, which come from the visible ones. During
 * a search it can therefore be lower than the number on the group's tab.
 */
function SectionHeader({ controller, section }: { controller: BoardController; section: BoardSection }) {
  const texts = useBoardTexts();
  // The layout is needed here just for the delete button, which is left out when a single group
  // remains, so the last one can't be removed from this header.
  const { layout, groupTab, renamedGroup, isEditing, dropTarget } = useStore(controller.state);
  const { group, cards } = section;
  // Also handed to startRename in place of the name in group, so that the form opens with the text
  // that the header shows.
  const name = boardGroupName(group);
  // Folding counts only in the view of all groups. A group with collapsed set to true appears open
  // under its own tab, where folding it would leave nothing to see.
  const isFolded = group.collapsed === true && groupTab === ALL_GROUPS;
  const Chevron = isFolded ? ChevronRight : ChevronDown;
  // Comes before the next check so that a rename in progress keeps its form whatever the tab or
  // the edit mode.
  if (renamedGroup?.id === group.id) {
    return (
      <NameForm
        className="w-preset"
        label={texts.renameGroupLabel(name)}
        value={renamedGroup.name}
        onValueChange={controller.typeRename}
        onConfirm={controller.confirmRename}
        onCancel={controller.cancelRename}
      />
    );
  }
  // Under its own tab the group is already named by the selected tab. Edit mode still needs the
  // header, because the rename and delete buttons sit in it.
  if (groupTab !== ALL_GROUPS && !isEditing) return null;
  return (
    <div
      className={mergeClasses(
        'flex items-center gap-item-gap rounded-md border border-transparent',
        isTarget(dropTarget, 'section', group.id) && 'border-ring border-dashed bg-accent/half',
      )}
    >
      <button
        type="button"
        data-testid={`flow-group-toggle-${group.id}`}
        aria-expanded={!isFolded}
        aria-label={isFolded ? texts.expand(name) : texts.collapse(name)}
        onClick={() => controller.toggleGroup(group.id)}
        className="flex min-w-none items-center gap-item-gap-sm rounded-md py-stack text-sm outline-none focus-visible:ring-2 focus-visible:ring-ring"
      >
        <Chevron aria-hidden className="size-icon-xs shrink-0 text-muted-foreground" />
        <span className="truncate font-medium">{name}</span>
      </button>
      <span className="text-muted-foreground text-xs tabular-nums">{cards.length}</span>
      <span aria-hidden className="h-hairline flex-1 bg-border-subtle" />
      {isEditing && (
        <>
          <Button
            variant="ghost"
            size="xs"
            testid={`flow-group-rename-${group.id}`}
            onClick={() => controller.startRename({ ...group, name })}
          >
            {texts.rename}
          </Button>
          {layout.groups.length > 1 && (
            <Button
              variant="destructive-ghost"
              size="xs"
              testid={`flow-group-delete-${group.id}`}
              onClick={() => controller.removeGroup(group.id)}
            >
              {texts.deleteGroup}
            </Button>
          )}
        </>
      )}
    </div>
  );
}

/**
 * Extends the board's props so that Section can take out its own two and spread the rest onto each
 * card.
 */
interface SectionProps extends OverviewBoardProps {
  controller: BoardController;
  section: BoardSection;
}

/**
 * The drop handlers sit on the outermost element, so drag events from the header, the hint and the
 * gaps between cards bubble up to them. An empty or folded group can take a card this way.
 */
function Section({ controller, section, ...board }: SectionProps) {
  const texts = useBoardTexts();
  // The drag state is broken down into two booleans for each card, so a card needn't compare ids
  // itself. The groups handed to it leave out the one that it is in.
  const { layout, groupTab, isEditing, draggedTeamId, dropTarget } = useStore(controller.state);
  const { group, cards } = section;
  // The counterpart of isFolded in SectionHeader. The two have to agree, or the arrow would say
  // one thing and the cards another: a collapsed group gives false in the view of all groups and
  // true under its own tab.
  const showsCards = groupTab !== ALL_GROUPS || !group.collapsed;
  return (
    <section
      aria-label={boardGroupName(group)}
      data-testid={`flow-group-section-${group.id}`}
      className="flex flex-col gap-item-gap"
      {...dropHandlers(controller, 'section', group.id)}
    >
      <SectionHeader controller={controller} section={section} />
      {showsCards && cards.length === 0 && (
        <p className="rounded-xl border border-border border-dashed px-panel py-section text-center text-muted-foreground text-xs">
          {texts.emptyGroup}
        </p>
      )}
      {showsCards && cards.length > 0 && (
        <div className="grid @3xl:grid-cols-2 @6xl:grid-cols-3 gap-card-gap">
          {cards.map((card) => (
            <ProjectCard
              key={card.id}
              {...board}
              card={card}
              controller={controller}
              groupId={group.id}
              otherGroups={layout.groups.filter(({ id }) => id !== group.id)}
              isEditing={isEditing}
              isDragged={draggedTeamId === card.id}
              isDropTarget={dropTarget?.kind === 'card' && dropTarget.teamId === card.id}
            />
          ))}
        </div>
      )}
    </section>
  );
}

/**
 * Appears only when there are no teams, nothing is loading and listError is unset. After a failed
 * read an empty list doesn't prove that the space has no groups, so the retry line stands alone
 * then.
 */
function EmptyBoard({ onCreate }: Pick<OverviewBoardProps, 'onCreate'>) {
  const texts = useBoardTexts();
  return (
    <EmptyState testid="overview-empty" icon={Users} heading={texts.emptyTitle} hint={texts.emptyText}>
      <Button size="sm" onClick={onCreate}>
        <Plus aria-hidden />
        {texts.createFirst}
      </Button>
    </EmptyState>
  );
}

/** Every project group of the space as a card, in the sections that the user made. */
export function ProjectOverviewBoard(props: OverviewBoardProps) {
  const { teams, loading, error, listError, onCreate, onRetry } = props;
  const texts = useBoardTexts();
  // The initialiser function runs once per mount, so the controller survives later renders.
  // Created directly in the body, a new one would come with each render, and the effects below
  // would run for it again.
  const [controller] = useState(() => createBoardController());
  // The board subscribes as well as its parts, because the choice of visible cards and the list of
  // sections depend on this state.
  const state = useStore(controller.state);
  const unreadTeams = useStore(projectUnreadStore.unreadTeams);
  // Before the first paint, so that the cards don't jump into their sections.
  useLayoutEffect(() => controller.adoptTeams(teams), [controller, teams]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: their space names the arrangement.
  useEffect(() => controller.follow(), [controller, teams]);

  const cards = buildCards(props, unreadTeams);
  // Kept apart from cards because the branches below need both. No teams leads to the wait or the
  // empty board; teams without a visible card lead to the text for no match, which replaces the
  // tabs too. The toolbar stays in each case, so a search without hits can still be changed.
  const visible = findVisibleCards(cards, state, props);
  return (
    <section
      aria-label={texts.overview}
      className="@container scrollbar-gutter-stable flex h-full min-h-none flex-col gap-card-gap overflow-y-auto px-layout-pad py-panel"
    >
      <Toolbar controller={controller} cards={cards} onCreate={onCreate} />
      {error && <ErrorLine>{error}</ErrorLine>}
      {listError && <RetryLine message={listError} onRetry={onRetry} />}
      {teams.length === 0 &&
        (loading ? (
          <DaemonWait>{texts.reading}</DaemonWait>
        ) : (
          !listError && <EmptyBoard onCreate={onCreate} />
        ))}
      {teams.length > 0 && visible.length === 0 && (
        <p className="m-auto text-muted-foreground text-sm">{texts.noMatch}</p>
      )}
      {visible.length > 0 && (
        <div data-testid="overview-board" className="flex flex-col gap-panel">
          <GroupTabs controller={controller} cards={cards} />
          {listSections(state, visible).map((section) => (
            <Section key={section.group.id} {...props} controller={controller} section={section} />
          ))}
        </div>
      )}
    </section>
  );
}
