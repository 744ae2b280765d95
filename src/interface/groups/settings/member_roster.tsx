/*
 * Draws the members of a group as a card with a list and offers what can be done with them: add,
 * edit, promote, remove. The members come from the store in `settings` on each render, and an
 * action goes back through `settings` or through a dialog that receives it, so a change in the
 * store redraws the list. Local state holds no member, merely which dialog is open and for which
 * id. While the store has a `busyKey`, the buttons for adding, promoting, removing and editing are
 * disabled, but a click on the row itself still opens the edit dialog.
 */
import { useStore } from '@nanostores/react';
import { Crown, Pencil, Plus, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { TeamMember } from '../../../shared/api/team_records';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { Card, CardHeader, CardHeading } from '../../design/card';
import { handFocusTo } from '../../design/focus_handover';
import { mergeClasses } from '../../design/merge_classes';
import { spaceAgents } from '../../stores/space_lists';
import { MemberAvatar } from '../member_avatar';
import { rosterMemberName } from '../member_names';
import type { GroupSettings } from './group_settings';
import { LeadSwitchDialog, MemberEditDialog, MemberPickerDialog } from './member_dialogs';
import type { SettingsTabProps } from './project_group_settings_panel';
import { leadFirst, memberCandidates, occupiedAgentIds, postBadgeOf } from './roster';
import { useRosterTexts } from './roster_texts';

/**
 * The four picked props describe the surroundings of the group: the teams, the agents and what is
 * needed to name a member. The group itself is not among them, because it is read from the state
 * of `settings`, which may be ahead of the entry in `teams`.
 */
interface MemberRosterProps
  extends Pick<SettingsTabProps, 'teams' | 'profiles' | 'profilesLoaded' | 'experts'> {
  settings: GroupSettings;
}

/** The button that made it the lead goes with that. */
const focusMember = (memberId: string) => handFocusTo(`member-edit-btn-${memberId}`);

/**
 * The picker concerns no member; the other two carry an id rather than the member, so an open
 * dialog shows the member as the store has it now and not as it was at the click. One value for
 * all three also means that two dialogs can't be open together.
 */
type Opened = { dialog: 'picker' } | { dialog: 'edit' | 'promote'; memberId: string };

/** Who serves in the group, the lead first. */
export function MemberRoster({ settings, teams, experts, profiles, profilesLoaded }: MemberRosterProps) {
  const texts = useRosterTexts();
  const { server, busyKey } = useStore(settings.state);
  const [opened, setOpened] = useState<Opened | null>(null);
  const isBusy = busyKey !== null;
  // A group without `members` gives an empty list, so the badge shows 0 and the empty line
  // appears. The members after the lead keep their stored order: a, b (lead), c becomes b, a, c.
  const members = leadFirst(server.members);
  // Decides two things below: whether promoting asks first or is done at once, and whether the
  // tools of a row get the class `row-tools`.
  const hasLead = members.some(({ isLead }) => isLead);
  const close = () => setOpened(null);

  // The rows, the button labels, the avatars and the dialogs take the name from here, so that a
  // member is called the same everywhere in the card.
  const nameOf = (member: TeamMember) => rosterMemberName(member, profiles, experts);
  // The picture is looked up by the agent's id, not the member's. If the agent is not in
  // `profiles`, `avatar` is undefined and the name is what is left to draw from.
  const drawAvatar = (member: TeamMember) => (
    <MemberAvatar
      agentId={member.agentId}
      spaceId={server.spaceId}
      avatar={profiles.find(({ id }) => id === member.agentId)?.avatar}
      name={nameOf(member)}
      className="size-control-md text-sm"
    />
  );
  // Looked up anew on each render. If the member has left the group meanwhile, this is undefined:
  // the edit dialog is then not drawn, while the promote dialog stays and falls back to a general
  // wording for the name.
  const chosen =
    opened && opened.dialog !== 'picker' ? members.find(({ id }) => id === opened.memberId) : undefined;
  // The store's copy of this group replaces the one in `teams`, which may be older. If agent_c has
  // just joined, `teams` may still list agent_a and agent_b alone, and without the swap the picker
  // would offer agent_c again.
  const occupiedIds = occupiedAgentIds(teams.map((team) => (team.id === server.id ? server : team)));

  return (
    <Card variant="muted-line" aria-label={texts.members} testid="members-section" className="shrink-0">
      <CardHeader className="justify-start gap-item-gap border-border-subtle border-b px-panel py-card-pad-sm">
        <CardHeading className="text-sm">{texts.members}</CardHeading>
        <Badge variant="secondary" size="2xs" testid="members-count-badge">
          {members.length}
        </Badge>
        <Button
          variant="outline"
          size="sm"
          className="ml-auto"
          testid="members-add-btn"
          aria-label={texts.addLabel}
          disabled={isBusy}
          onClick={() => {
            // The picker opens without waiting for the read that follows. Its candidates are
            // worked out on each render, so agents that arrive later through `profiles` still join
            // the open list.
            setOpened({ dialog: 'picker' });
            // An agent may have made another one.
            void spaceAgents(settings.spaceId).read();
          }}
        >
          <Plus aria-hidden />
          {texts.add}
        </Button>
      </CardHeader>
      <ul data-testid="members-roster-list" className="divide-y divide-border-subtle">
        {members.length === 0 && (
          <li className="px-panel py-empty-y text-center text-muted-foreground text-sm">{texts.empty}</li>
        )}
        {members.map((member) => {
          const name = nameOf(member);
          // Compared with the name shown in this row: for 周, the title 周 gives null and no badge,
          // while 校对 gives a badge. An empty title gives the general word for a member, or null
          // for the lead.
          const post = postBadgeOf(member, name);
          return (
            <li
              key={member.id}
              data-testid={`member-item-${member.id}`}
              className="tooled-row relative flex items-center gap-card-gap px-panel py-card-compact transition-colors hover:bg-muted/subtle"
            >
              <button
                type="button"
                data-testid={`member-row-${member.id}`}
                aria-label={texts.editPost(name)}
                onClick={() => setOpened({ dialog: 'edit', memberId: member.id })}
                className="flex min-w-none flex-1 items-start gap-card-gap rounded-lg text-left outline-none after:absolute after:inset-none focus-visible:ring-2 focus-visible:ring-ring"
              >
                {drawAvatar(member)}
                <span className="flex min-w-none flex-1 flex-col gap-stack">
                  <span className="flex items-center gap-item-gap-sm">
                    <span className="min-w-none truncate font-medium text-sm">{name}</span>
                    {member.isLead && (
                      <Badge size="2xs" className="shrink-0" testid={`member-principal-badge-${member.id}`}>
                        <Crown aria-hidden className="size-icon-2xs text-warning-foreground-aa" />
                        {texts.lead}
                      </Badge>
                    )}
                    {post && (
                      <Badge
                        variant="secondary"
                        size="2xs"
                        title={post}
                        className="min-w-none max-w-max flex-[1_0_16ch]"
                        testid={`member-role-badge-${member.id}`}
                      >
                        <span className="truncate">{post}</span>
                      </Badge>
                    )}
                  </span>
                  <span
                    data-testid={`member-description-${member.id}`}
                    className="whitespace-pre-line text-muted-foreground text-xs leading-relaxed"
                  >
                    {member.description || texts.noDuties}
                  </span>
                </span>
              </button>
              {/* A group without a lead can do nothing: how to get one must be in sight. */}
              <span
                className={mergeClasses(
                  'relative flex shrink-0 items-center gap-micro',
                  hasLead && 'row-tools',
                )}
              >
                {!member.isLead && (
                  <>
                    <Button
                      variant="ghost"
                      size="xs"
                      testid={`member-promote-btn-${member.id}`}
                      aria-label={texts.promoteLabel(name)}
                      disabled={isBusy}
                      onClick={() => {
                        // Nobody gives way to the first one.
                        if (hasLead) setOpened({ dialog: 'promote', memberId: member.id });
                        else void settings.setPrincipal(member.id).then(() => focusMember(member.id));
                      }}
                    >
                      <Crown aria-hidden />
                      {texts.promote}
                    </Button>
                    <Button
                      variant="destructive-ghost"
                      size="xs"
                      testid={`member-remove-btn-${member.id}`}
                      aria-label={texts.removeLabel(name)}
                      disabled={isBusy}
                      onClick={() => settings.removeMember(member.id)}
                    >
                      <Trash2 aria-hidden />
                      {texts.remove}
                    </Button>
                  </>
                )}
                <Button
                  variant="ghost"
                  size="xs"
                  testid={`member-edit-btn-${member.id}`}
                  aria-label={texts.editPost(name)}
                  disabled={isBusy}
                  onClick={() => setOpened({ dialog: 'edit', memberId: member.id })}
                >
                  <Pencil aria-hidden />
                  {texts.edit}
                </Button>
              </span>
            </li>
          );
        })}
      </ul>
      {opened?.dialog === 'picker' && (
        <MemberPickerDialog
          settings={settings}
          spaceId={settings.spaceId}
          candidates={memberCandidates(profiles, occupiedIds)}
          occupiedIds={occupiedIds}
          hasProfiles={profiles.length > 0}
          profilesLoaded={profilesLoaded}
          onClose={close}
        />
      )}
      {opened?.dialog === 'edit' && chosen && (
        <MemberEditDialog
          settings={settings}
          member={chosen}
          name={nameOf(chosen)}
          avatar={drawAvatar(chosen)}
          onClose={close}
        />
      )}
      {opened?.dialog === 'promote' && (
        <LeadSwitchDialog
          settings={settings}
          memberId={opened.memberId}
          name={chosen ? nameOf(chosen) : texts.thisMember}
          onClose={() => {
            // The row's edit button is the target because it is drawn for the lead and for the
            // others alike, so it is there whether or not the switch took place.
            close();
            // `opened` is still the value of the render that made this handler; `close` clears it
            // for the next render, so the id can be read here.
            focusMember(opened.memberId);
          }}
        />
      )}
    </Card>
  );
}
