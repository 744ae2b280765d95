/*
 * Turns members, agents and plan assignees into names to show. The functions build on one another:
 * the agent's cleaned name comes first, then the member's post, then a general word from the
 * texts. Callers that must know whether there is a real name use knownMemberName, which stays
 * empty instead of falling back.
 */
import type { Agent } from '../../shared/api/agent_records';
import type { Expert } from '../../shared/api/space_settings';
import type { Team, TeamMember } from '../../shared/api/team_records';
import { leadOf } from '../team_store/group_state';
import { getBoardTexts } from './board/board_texts';
import { cleanDisplayName } from './board/short_texts';
import { getRosterTexts } from './settings/roster_texts';

export type Experts = Readonly<Record<string, Expert>>;

type Profiles = readonly Agent[];

/** Empty when the agent has no name that says anything. */
function agentDisplayName(agentId: string | null | undefined, profiles: Profiles, experts: Experts): string {
  if (!agentId) return '';
  const profile = profiles.find(({ id }) => id === agentId);
  // The own-property check keeps an id such as "constructor" from finding something inherited.
  const expert = Object.hasOwn(experts, agentId) ? experts[agentId] : undefined;
  return cleanDisplayName(profile?.name) || cleanDisplayName(expert?.name);
}

/** The name of the member's agent, else its post; empty when neither says anything. */
export const knownMemberName = (
  { agentId, title }: TeamMember,
  profiles: Profiles,
  experts: Experts,
): string => agentDisplayName(agentId, profiles, experts) || cleanDisplayName(title);

export function memberDisplayName(member: TeamMember, profiles: Profiles, experts: Experts): string {
  const { lead, member: plainMember } = getBoardTexts();
  // The same chain as rosterMemberName up to the last step, where the lead and plain members get
  // different words.
  return knownMemberName(member, profiles, experts) || (member.isLead ? lead : plainMember);
}

export const rosterMemberName = (member: TeamMember, profiles: Profiles, experts: Experts): string =>
  knownMemberName(member, profiles, experts) || getRosterTexts().unnamedMember;

export function leadDisplayName(team: Team | undefined, profiles: Profiles, experts: Experts): string {
  const lead = leadOf(team);
  return lead ? memberDisplayName(lead, profiles, experts) : getBoardTexts().lead;
}

/** Plans name who does a step by the member's id or by that of its agent. */
export function assigneeDisplayName(
  assignee: string | null | undefined,
  team: Team | undefined,
  profiles: Profiles,
  experts: Experts,
): string {
  const id = assignee?.trim() ?? '';
  const member = id ? team?.members?.find((candidate) => candidate.id === id) : undefined;
  // An assignee that matches no member id is tried as an agent id. Known names are used here, so a
  // nameless match falls through to the lead's name below.
  const name = member
    ? knownMemberName(member, profiles, experts)
    : agentDisplayName(id, profiles, experts) ||
      cleanDisplayName(team?.members?.find(({ agentId }) => id && agentId === id)?.title);
  return name || leadDisplayName(team, profiles, experts);
}
