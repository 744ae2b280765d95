/*
 * Draws the agents as one section per group, followed by those without a group, and turns clicks,
 * renames and drops into calls to its props; it changes no grouping itself. The agents arrive in
 * order, and each section filters its own out of them. The panel holds which group is being
 * renamed and which was just made, since both decide what the end of a rename does. One drag
 * object goes down to sections and rows, and the place under the pointer goes with it to mark the
 * target.
 */
import { ChevronDown, ChevronRight, ChevronUp, FolderPlus, Plus, X } from 'lucide-react';
import { use, useLayoutEffect, useRef, useState } from 'react';
import { Button } from '../../design/button';
import { handFocusTo } from '../../design/focus_handover';
import { IconButton } from '../../design/icon_button';
import { PageShown } from '../../design/page_shown';
import { isRepeatedClick } from '../../design/repeated_click';
import { usePanelCollapsed, usePanelWidth } from '../../navigation/panels/panel_hooks';
import { PanelResizer } from '../../navigation/panels/panel_resizer';
import type { AgentGroup } from '../../stores/agent_groups';
import { useAgentsTexts } from '../agents_texts';
import { type AgentDrag, type DropTarget, useAgentDrag } from './agent_drag';
import type { AgentListEntry } from './agent_entries';
import { type AgentListActions, AgentRow } from './agent_row';
import { GroupName, nameButtonOf } from './group_name';
import './agent_list.css';

/**
 * Shared by the width hook and both resizers, so that the open and the collapsed panel are the
 * same one to them.
 */
const PANEL = { panelId: 'agents-list', side: 'right', defaultWidth: 260, maxWidth: 520 } as const;
/**
 * Stands in a drop target where a group's id would be, as a target is text and cannot carry null.
 */
const UNGROUPED = 'ungrouped';
/**
 * Serves as the button's test id and as a place to hand the focus to after a rename.
 */
const NEW_FOLDER = 'agent-new-folder';

interface AgentListPanelProps extends AgentListActions {
  /**
   * In display order; the sections filter them but do not sort.
   */
  agents: readonly AgentListEntry[];
  groups: readonly AgentGroup[];
  /** Nothing shows before: folders without their agents would look empty. */
  isLoaded: boolean;
  selectedId: string;
  spaceId: string;
  onCreate(): void;
  /** Answers the new group's id. */
  onCreateGroup(): string | undefined;
  onRenameGroup(groupId: string, name: string): void;
  onDeleteGroup(groupId: string): void;
  onMoveGroup(groupId: string, distance: -1 | 1): void;
  onReorderAgent(agentId: string, targetId: string): void;
}

/** The agents of the space in the user's own groups. */
export function AgentListPanel(props: AgentListPanelProps) {
  const { agents, groups, isLoaded, selectedId, onAssignAgent, onReorderAgent } = props;
  const texts = useAgentsTexts();
  const width = usePanelWidth(PANEL.panelId, PANEL.defaultWidth);
  const isCollapsed = usePanelCollapsed(PANEL.panelId);
  const [renamedId, setRenamedId] = useState<string | null>(null);
  /** Made just now: it stays only with a name that the user has confirmed. */
  const [newId, setNewId] = useState<string | null>(null);
  // The drag object stays the same through later renders, so passing it down does not redraw the
  // memoized rows; this callback is taken anew on each render and sees the current props.
  const { drag, over } = useAgentDrag((agentId, target) => {
    // Splits at the first colon alone: 'agent:a:b' gives 'agent' and 'a:b', so an id may hold
    // colons itself.
    const [kind, id = ''] = target.split(/:(.*)/s);
    if (kind === 'group') onAssignAgent(agentId, id === UNGROUPED ? null : id);
    else if (id !== agentId) onReorderAgent(agentId, id);
  });
  const list = useRef<HTMLDivElement>(null);
  // There is a card to scroll to only when all three hold; the effect below waits for that.
  const hasRows = use(PageShown) && isLoaded && !isCollapsed;
  // Also the one that a reload or a link has chosen. Wherever the user scrolls from there, the list stays.
  const lastInSight = useRef('');
  useLayoutEffect(() => {
    if (!hasRows || lastInSight.current === selectedId) return;
    // Remembered only once there are rows, so a choice made while the panel was collapsed is
    // scrolled to when it opens.
    lastInSight.current = selectedId;
    list.current?.querySelector('.agent-card[aria-current]')?.scrollIntoView({ block: 'nearest' });
  }, [hasRows, selectedId]);
  // Stays below the hooks, which React needs in the same order on every render.
  if (isCollapsed) {
    return (
      <div className="relative w-card shrink-0 border-border-subtle border-r bg-card">
        <PanelResizer {...PANEL} collapsed />
      </div>
    );
  }
  // Also takes in an agent whose groupId matches none of the groups, which would otherwise show
  // nowhere.
  const ungrouped = agents.filter(({ groupId }) => !groups.some(({ id }) => id === groupId));
  return (
    <nav className="agent-list" aria-label={texts.agentList} style={{ width }}>
      <header data-desktop-drag>
        <h2>{texts.agents}</h2>
        <span>{agents.length > 0 && texts.count(agents.length)}</span>
        <IconButton
          testid={NEW_FOLDER}
          tip={texts.newGroup}
          variant="ghost"
          size="icon-xs"
          onClick={(event) => {
            // Each click let through makes another group.
            if (isRepeatedClick(event)) return;
            // Without an answer both states become null, and no name field opens.
            const id = props.onCreateGroup() ?? null;
            setNewId(id);
            setRenamedId(id);
          }}
        >
          <FolderPlus aria-hidden />
        </IconButton>
      </header>
      <div ref={list} className="agent-list-groups" hidden={!isLoaded}>
        {groups.map((group, index) => (
          <GroupSection
            key={group.id}
            {...props}
            group={group}
            members={agents.filter(({ groupId }) => groupId === group.id)}
            isFirst={index === 0}
            isLast={index === groups.length - 1}
            isRenamed={renamedId === group.id}
            onRenamedChange={(isRenamed) => setRenamedId(isRenamed ? group.id : null)}
            onNamed={(name) => {
              setRenamedId(null);
              setNewId(null);
              // A null deletes just the group made a moment ago: newId still has this render's
              // value, although setNewId was called above. A new group confirmed under its given
              // name answers undefined and stays.
              if (name) props.onRenameGroup(group.id, name);
              else if (name === null && newId === group.id) props.onDeleteGroup(group.id);
              // The name button takes the field's place, but a deleted group has none; the
              // new-group button is there in either case.
              handFocusTo(nameButtonOf(group), NEW_FOLDER);
            }}
            drag={drag}
            over={over}
          />
        ))}
        {ungrouped.length > 0 && (
          <section
            aria-label={texts.ungrouped}
            data-drag-over={over === `group:${UNGROUPED}`}
            {...drag.targetOf(`group:${UNGROUPED}`)}
          >
            {groups.length > 0 && <h3 className="agent-group-heading">{texts.ungrouped}</h3>}
            <Rows {...props} members={ungrouped} drag={drag} over={over} />
          </section>
        )}
        <Button
          variant="ghost"
          size="sm"
          className="agent-list-new"
          data-testid="agent-new"
          onClick={(event) => isRepeatedClick(event) || props.onCreate()}
        >
          <Plus aria-hidden />
          {texts.newAgent}
        </Button>
      </div>
      <PanelResizer {...PANEL} />
    </nav>
  );
}

/**
 * Extends the panel's props so that callers can spread them; Rows takes out what it needs.
 */
interface RowsProps extends AgentListPanelProps {
  members: readonly AgentListEntry[];
  drag: AgentDrag;
  /** The place under a dragged agent. */
  over: DropTarget | null;
}

function Rows({
  members,
  drag,
  over,
  groups,
  selectedId,
  spaceId,
  onSelect,
  onAssignAgent,
  onMoveAgent,
}: RowsProps) {
  // First and last count within these members, which fits moving an agent inside its own group.
  return (
    <ul>
      {members.map((agent, index) => (
        <AgentRow
          key={agent.id}
          agent={agent}
          groups={groups}
          spaceId={spaceId}
          isSelected={agent.id === selectedId}
          isFirst={index === 0}
          isLast={index === members.length - 1}
          isDropPlace={over === `agent:${agent.id}`}
          drag={drag}
          onSelect={onSelect}
          onAssignAgent={onAssignAgent}
          onMoveAgent={onMoveAgent}
        />
      ))}
    </ul>
  );
}

interface GroupSectionProps extends RowsProps {
  group: AgentGroup;
  isFirst: boolean;
  isLast: boolean;
  isRenamed: boolean;
  onRenamedChange(isRenamed: boolean): void;
  /** Null when the user has given it up. */
  onNamed(name?: string | null): void;
}

/**
 * The whole section takes drops, heading included, so a collapsed or empty group can still receive
 * an agent. The rows in it are targets of their own: they handle the event first and stop it, and
 * the agent then goes beside that row's agent.
 */
function GroupSection(props: GroupSectionProps) {
  const { group, members, drag, over, isFirst, isLast, isRenamed, onRenamedChange } = props;
  const texts = useAgentsTexts();
  // Kept by the section itself: it survives a move of the group, whose key is its id, but the
  // section is open again after the whole panel was collapsed.
  const [isCollapsed, setCollapsed] = useState(false);
  const Chevron = isCollapsed ? ChevronRight : ChevronDown;
  return (
    <section
      aria-label={group.name}
      data-testid={`agent-group-${group.id}`}
      data-drag-over={over === `group:${group.id}`}
      {...drag.targetOf(`group:${group.id}`)}
    >
      <div className="agent-group-heading tooled-row">
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label={isCollapsed ? texts.expandGroup(group.name) : texts.collapseGroup(group.name)}
          aria-expanded={!isCollapsed}
          onClick={() => setCollapsed(!isCollapsed)}
        >
          <Chevron aria-hidden />
        </Button>
        <GroupName
          group={group}
          isEditing={isRenamed}
          onEdit={() => onRenamedChange(true)}
          onDone={props.onNamed}
        />
        <span className="agent-group-tools row-tools">
          <Button
            variant="ghost"
            size="icon-xs"
            aria-label={texts.moveGroupUp(group.name)}
            title={texts.moveGroupUp(group.name)}
            disabled={isFirst}
            onClick={() => props.onMoveGroup(group.id, -1)}
          >
            <ChevronUp aria-hidden />
          </Button>
          <Button
            variant="ghost"
            size="icon-xs"
            aria-label={texts.moveGroupDown(group.name)}
            title={texts.moveGroupDown(group.name)}
            disabled={isLast}
            onClick={() => props.onMoveGroup(group.id, 1)}
          >
            <ChevronDown aria-hidden />
          </Button>
          <Button
            variant="ghost"
            size="icon-xs"
            aria-label={texts.deleteGroup(group.name)}
            title={texts.deleteGroup(group.name)}
            onClick={() => props.onDeleteGroup(group.id)}
          >
            <X aria-hidden />
          </Button>
        </span>
      </div>
      {!isCollapsed &&
        (members.length > 0 ? <Rows {...props} /> : <p className="agent-group-hint">{texts.emptyGroup}</p>)}
    </section>
  );
}
