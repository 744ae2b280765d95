/*
 * Draws the dropdown that lists a team's members, with an entry for the project goal on top when
 * its handler is given. Each member is shown with an icon, a short note on its instances and a
 * badge toned by its status. Nothing chosen is kept here: onPick passes the member up, and the
 * active one comes back through the props. writeOn goes through useWritingOn, whose two handlers
 * are tied to the choice and to the closing of the menu.
 */
import { Bot, Crown, Target } from 'lucide-react';
import { Badge, type BadgeProps } from '../../design/badge';
import { Button } from '../../design/button';
import {
  ChevronDownIcon,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../design/dropdown_menu';
import { useWritingOn } from '../../design/leaving_layer';
import { pageArea } from '../../design/page_area';
import { useMessages } from '../../texts/message_formatter';
import type { ChatComposerProps, ComposerMember } from '../chat_composer_props';

/**
 * Keyed by any string, so a status that is not listed gives undefined, and its badge falls back to
 * 'secondary'.
 */
const statusTones: Readonly<Record<string, BadgeProps['variant']>> = {
  running: 'info',
  approval_pending: 'warning',
  completed: 'default',
  failed: 'destructive',
};

/** Which instance of a member is shown, or how many there are. */
function describeInstances({ instances }: ComposerMember, activeInstanceId?: string): string {
  // The number sign tells an ordinal from a count. A single instance with ordinal 2 gives '#2',
  // whether it is active or not. Of three instances, an active one with ordinal 3 gives '#3', and
  // with none active the result is '3'. No instances give an empty text, which leaves the badge
  // out.
  const [first, ...others] = instances;
  if (!first) return '';
  if (others.length === 0) return `#${first.ordinal}`;
  // Finds nothing when the active instance belongs to another member, so this one shows its count.
  const active = instances.find(({ instanceId }) => instanceId === activeInstanceId);
  return active ? `#${active.ordinal}` : String(instances.length);
}

interface MemberMenuProps
  extends Pick<ChatComposerProps, 'activeMemberId' | 'activeInstanceId' | 'projectGoalOpen'> {
  members: readonly ComposerMember[];
  /**
   * Its presence alone decides whether the project goal entry and the separator are drawn.
   */
  onToggleProjectGoal?(): void;
  onPick(member: ComposerMember): void;
  writeOn(): void;
}

/** The agents of a team conversation. */
export function MemberMenu(props: MemberMenuProps) {
  const t = useMessages();
  const { members, activeMemberId, activeInstanceId, projectGoalOpen, onToggleProjectGoal, onPick } = props;
  const title = t('chat.teamSubagentsTitle');
  // Both handlers have to be wired up: noteChoice in the items, onCloseAutoFocus on the content.
  const { noteChoice, onCloseAutoFocus } = useWritingOn(props.writeOn);
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        child={({ props: trigger }) => (
          <Button
            size="xs"
            variant="ghost"
            title={title}
            testid="subagent-menu-trigger"
            {...trigger}
            className="text-muted-foreground"
          >
            <Bot aria-hidden />
            {title} ({members.length})
            <ChevronDownIcon aria-hidden />
          </Button>
        )}
      />
      <DropdownMenuContent
        side="top"
        align="start"
        testid="subagent-select-menu"
        collisionBoundary={pageArea()}
        onCloseAutoFocus={onCloseAutoFocus}
        className="max-h-empty-md"
      >
        {onToggleProjectGoal && (
          <>
            <DropdownMenuItem
              testid="project-goal-menu-item"
              onSelect={onToggleProjectGoal}
              className={projectGoalOpen ? 'bg-accent' : ''}
            >
              <Target aria-hidden />
              {t('gwt.projectGoalToggle')}
              {projectGoalOpen && <span className="ml-auto size-control-tight rounded-full bg-primary" />}
            </DropdownMenuItem>
            <DropdownMenuSeparator />
          </>
        )}
        {members.map((member) => {
          // For members that are not active, aria-current becomes undefined and the attribute is
          // left out, instead of being written as "false".
          const { memberId, memberName, isLeader, status, statusLabel } = member;
          const instances = describeInstances(member, activeInstanceId);
          return (
            <DropdownMenuItem
              key={memberId}
              testid={`subagent-item-${memberId}`}
              aria-current={memberId === activeMemberId || undefined}
              onSelect={() => {
                // Noted before the pick is passed on, so it is already known when the menu closes.
                // The project goal entry notes no choice.
                noteChoice();
                onPick(member);
              }}
              className="aria-[current=true]:bg-accent"
            >
              {isLeader ? (
                <Crown aria-hidden className="text-warning-foreground-aa" />
              ) : (
                <Bot aria-hidden className="text-muted-foreground" />
              )}
              <span className="flex-1 truncate">{memberName}</span>
              {instances && (
                <Badge size="2xs" variant="outline">
                  {instances}
                </Badge>
              )}
              <Badge size="2xs" variant={statusTones[status] ?? 'secondary'}>
                {statusLabel}
              </Badge>
            </DropdownMenuItem>
          );
        })}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
