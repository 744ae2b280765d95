/*
 * Draws one agent as a card that selects it and can be dragged, with tools beside it to put it in
 * a group or move it by one place. The row holds no state of the agent: it reports what the user
 * wants with the agent's id and draws what its props say. The row around the card is the drop
 * target, so the tools take a dragged agent as well.
 */
import { ChevronDown, ChevronUp, FolderInput } from 'lucide-react';
import { memo } from 'react';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { UnreadIndicator } from '../../design/unread_indicator';
import { MemberAvatar } from '../../groups/member_avatar';
import type { AgentGroup } from '../../stores/agent_groups';
import { useAgentsTexts } from '../agents_texts';
import type { AgentDrag } from './agent_drag';
import type { AgentListEntry } from './agent_entries';

export interface AgentListActions {
  onSelect(agentId: string): void;
  /**
   * A groupId of null takes the agent out of its group.
   */
  onAssignAgent(agentId: string, groupId: string | null): void;
  onMoveAgent(agentId: string, distance: -1 | 1): void;
}

/**
 * The memo compares these one by one by identity, so a new agent object, groups array or callback
 * redraws the row even with equal contents.
 */
interface AgentRowProps extends AgentListActions {
  agent: AgentListEntry;
  groups: readonly AgentGroup[];
  spaceId: string;
  isSelected: boolean;
  /**
   * Counted within its section, not in the whole list; it disables the button that would lead past
   * the end.
   */
  isFirst: boolean;
  isLast: boolean;
  /** A dragged agent would land here. */
  isDropPlace: boolean;
  drag: AgentDrag;
}

/** Drawn anew only when something of its agent is new: there may be hundreds. */
export const AgentRow = memo(function AgentRow({
  agent,
  groups,
  spaceId,
  isSelected,
  isFirst,
  isLast,
  isDropPlace,
  drag,
  onSelect,
  onAssignAgent,
  onMoveAgent,
}: AgentRowProps) {
  const texts = useAgentsTexts();
  // isAppointed has three states: null shows no badge, while false shows the idle one. A groupId
  // of null is '' in the select, as an option's value is text, and '' turns into null again on the
  // way out.
  const { id, name, avatar, roleModels, isAppointed, unread, groupId } = agent;
  // aria-current is left out of a card that is not selected, instead of being false: the panel
  // finds the card to scroll to by the attribute being there.
  return (
    <li
      className="agent-row tooled-row"
      aria-label={name}
      data-drag-over={isDropPlace}
      {...drag.targetOf(`agent:${id}`)}
    >
      <button
        type="button"
        className="agent-card"
        aria-current={isSelected || undefined}
        data-testid={`agent-card-${id}`}
        onClick={() => onSelect(id)}
        {...drag.sourceOf(id)}
      >
        <MemberAvatar
          agentId={id}
          spaceId={spaceId}
          avatar={avatar}
          name={name}
          className="agent-card-face"
        />
        <span className="agent-card-name">
          <b>{name}</b>
          {isAppointed !== null && (
            <Badge variant={isAppointed ? 'success' : 'secondary'} size="2xs">
              {isAppointed ? texts.appointed : texts.idle}
            </Badge>
          )}
        </span>
        <span className="agent-card-models">
          {roleModels.length > 0 && texts.roleModels + roleModels.join(' · ')}
        </span>
        <UnreadIndicator show={unread} testId={`agent-unread-${id}`} className="agent-card-unread" />
      </button>
      <div className="agent-tools row-tools">
        <label title={texts.groupOf(name)}>
          <FolderInput aria-hidden />
          <select
            aria-label={texts.groupOf(name)}
            value={groupId ?? ''}
            onChange={(event) => onAssignAgent(id, event.target.value || null)}
          >
            <option value="">{texts.ungrouped}</option>
            {groups.map((group) => (
              <option key={group.id} value={group.id}>
                {group.name}
              </option>
            ))}
          </select>
        </label>
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label={texts.moveUp(name)}
          title={texts.moveUp(name)}
          disabled={isFirst}
          onClick={() => onMoveAgent(id, -1)}
        >
          <ChevronUp aria-hidden />
        </Button>
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label={texts.moveDown(name)}
          title={texts.moveDown(name)}
          disabled={isLast}
          onClick={() => onMoveAgent(id, 1)}
        >
          <ChevronDown aria-hidden />
        </Button>
      </div>
    </li>
  );
});
