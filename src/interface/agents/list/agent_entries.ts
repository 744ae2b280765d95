import type { Agent } from '../../../shared/api/agent_records';
import type { Team } from '../../../shared/api/team_records';
import { inLocale } from '../../texts/bilingual_text';
import { getAgentsTexts } from '../agents_texts';
import type { AgentGrouping } from '../grouping/agent_grouping';
import { placeAgents } from '../grouping/agent_grouping';
import type { ProfileMap } from '../profile/agent_profiles';

export interface AgentAppointment {
  groupTitle: string;
  roleName: string;
}

export interface AgentListEntry {
  id: string;
  name: string;
  avatar?: string;
  roleModels: readonly string[];
  /** Null as long as nobody knows. */
  isAppointed: boolean | null;
  unread: boolean;
  groupId: string | null;
}

/** The daemon's word for the lead of a project group is long, and Chinese. */
const nameOfPost = (title: string): string =>
  title === '主理人智能体' ? inLocale({ zh: '主理人', en: 'Lead' }) : title;

/** A new agent has yet to find its name. */
export const nameOfAgent = ({ name }: Agent): string => name?.trim() || getAgentsTexts().unnamed;

export function appointmentsOf(agentId: string, teams: readonly Team[]): AgentAppointment[] {
  return teams.flatMap(({ title: groupTitle = '', members = [] }) =>
    members
      .filter((member) => member.agentId === agentId)
      .map(({ title = '' }) => ({ groupTitle, roleName: nameOfPost(title) })),
  );
}

interface ListedAgents {
  profiles: ProfileMap;
  grouping: AgentGrouping;
  /** None before they are read. */
  teams: readonly Team[] | null;
  selectedId: string;
  isUnread(agentId: string): boolean;
}

/** The agents in the order in which the list shows them. */
export function listAgentEntries(listed: ListedAgents): AgentListEntry[] {
  const { profiles, grouping, teams, selectedId, isUnread } = listed;
  return placeAgents([...profiles.keys()], grouping).flatMap(({ id, groupId }) => {
    const agent = profiles.get(id);
    if (!agent) return [];
    return [
      {
        id,
        name: nameOfAgent(agent),
        avatar: agent.avatar,
        roleModels: agent.roleModels ?? [],
        isAppointed: teams && appointmentsOf(id, teams).length > 0,
        unread: id !== selectedId && isUnread(id),
        groupId,
      },
    ];
  });
}
