/*
 * Renders a button with the title of the current group and a dropdown that lists the given teams.
 * The list and the current id come from the parent, while the unread marks come from a shared
 * store whose changes render the menu again. A choice goes back through onSelect; nothing about it
 * is kept here, so the title changes only once the parent passes a new currentTeamId.
 */
import { useStore } from '@nanostores/react';
import { ChevronDown } from 'lucide-react';
import type { Team } from '../../../shared/api/team_records';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../design/dropdown_menu';
import { mergeClasses } from '../../design/merge_classes';
import { UnreadIndicator } from '../../design/unread_indicator';
import { projectUnreadStore } from '../../stores/project_unread_store';
import { type BoardTexts, useBoardTexts } from './board_texts';

interface GroupSwitcherProps {
  teams: readonly Team[];
  currentTeamId: string | null;
  onSelect(team: Team): void;
}

/**
 * A missing enabled counts as enabled, since only an explicit false gives the disabled text, even
 * with busy members. With no flag and a busyMemberCount of 2 the text is busyMembers(2); without a
 * count it is the idle text.
 */
function describe({ enabled, busyMemberCount = 0 }: Team, texts: BoardTexts): string {
  if (enabled === false) return texts.disabled;
  return busyMemberCount > 0 ? texts.busyMembers(busyMemberCount) : texts.idle;
}

/** Leads from one project group to another. */
export function ProjectGroupSwitcher({ teams, currentTeamId, onSelect }: GroupSwitcherProps) {
  const texts = useBoardTexts();
  const unreadTeams = useStore(projectUnreadStore.unreadTeams);
  // The || also catches an empty title, so the button has a label then, as it does when the id is
  // null or matches no team.
  const title = teams.find(({ id }) => id === currentTeamId)?.title || texts.projectGroup;
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        child={({ props }) => (
          <button
            {...props}
            type="button"
            data-desktop-no-drag
            data-testid="project-group-switcher"
            aria-label={texts.switcherCurrent(title)}
            title={texts.switcher}
            className="-mx-item-gap-sm flex h-control-xs min-w-none items-center gap-stack rounded-md px-item-gap font-medium text-sm outline-none transition-colors hover:bg-muted/emphasis focus-visible:ring-2 focus-visible:ring-ring data-[state=open]:bg-muted/emphasis"
          >
            <span className="max-w-sidebar truncate">{title}</span>
            <ChevronDown aria-hidden className="size-icon-2xs shrink-0 text-muted-foreground" />
          </button>
        )}
      />
      <DropdownMenuContent align="start" aria-label={texts.switcher} className="w-sidebar">
        {teams.length === 0 && <DropdownMenuItem disabled>{texts.noOtherGroups}</DropdownMenuItem>}
        {teams.map((team) => (
          <DropdownMenuItem
            key={team.id}
            testid={`project-group-switch-${team.id}`}
            onSelect={() => {
              // The current group stays in the list, in bold, but choosing it reports nothing to
              // the parent.
              if (team.id !== currentTeamId) onSelect(team);
            }}
          >
            <span
              className={mergeClasses('min-w-none truncate', team.id === currentTeamId && 'font-semibold')}
            >
              {team.title}
            </span>
            <UnreadIndicator show={unreadTeams.has(team.id)} />
            <span className="ml-auto shrink-0 text-muted-foreground text-xs">{describe(team, texts)}</span>
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
