/*
 * Finds a readable name for an agent, a member, the lead or the assignee of a step. Each lookup
 * tries several sources and takes the first that is not empty after cleaning, and the last resort
 * is a general word from the board texts, so raw ids are not used as names.
 */
import type { Agent } from '../../../shared/api/agent_records';
import type { Team, TeamMember } from '../../../shared/api/team_records';
import { leadOf } from '../../team_store/group_state';
import type { Experts } from '../group_panels';
import { getBoardTexts } from './board_texts';
import { cleanDisplayName } from './short_texts';

type Profiles = readonly Agent[];

/** Empty when the agent has no name that says anything. */
function agentDisplayName(agentId: string | null | undefined, profiles: Profiles, experts: Experts): string {
  if (!agentId) return '';
  const profile = profiles.find(({ id }) => id === agentId);
  // The own-property check keeps an id such as "constructor" from matching something inherited
  // from Object.prototype.
  const expert = Object.hasOwn(experts, agentId) ? experts[agentId] : undefined;
  // A profile's name wins over an expert's.
  return cleanDisplayName(profile?.name) || cleanDisplayName(expert?.name);
}

export function memberDisplayName(member: TeamMember, profiles: Profiles, experts: Experts): string {
  const { lead, member: plainMember } = getBoardTexts();
  return (
    agentDisplayName(member.agentId, profiles, experts) ||
    cleanDisplayName(member.title) ||
    (member.isLead ? lead : plainMember)
  );
}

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
  // A member without usable name or title does not get the general word for members here; the
  // empty result leads on to the lead's name.
  const name = member
    ? agentDisplayName(member.agentId, profiles, experts) || cleanDisplayName(member.title)
    : agentDisplayName(id, profiles, experts) ||
      cleanDisplayName(team?.members?.find(({ agentId }) => id && agentId === id)?.title);
  // Also reached when the assignee is missing, blank or unknown.
  return name || leadDisplayName(team, profiles, experts);
}
