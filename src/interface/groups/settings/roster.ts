import type { Agent } from '../../../shared/api/agent_records';
import type { Team, TeamMember } from '../../../shared/api/team_records';
import { foldText } from '../../../shared/folded_text';
import { getRosterTexts } from './roster_texts';

/** An agent that may be added. */
export interface MemberCandidate {
  id: string;
  name: string;
  /** The first name of its post: the agent's, which may have none yet. */
  post: string;
  avatar: string;
  signature: string;
}

export const occupiedAgentIds = (teams: readonly Team[]): ReadonlySet<string> =>
  new Set(teams.flatMap(({ members = [] }) => members.flatMap(({ agentId }) => agentId || [])));

export const memberCandidates = (
  profiles: readonly Agent[],
  occupied: ReadonlySet<string>,
): MemberCandidate[] =>
  profiles
    .filter(({ id }) => !occupied.has(id))
    .map(({ id, name, avatar = '', signature = '' }) => ({
      id,
      name: name?.trim() || getRosterTexts().unnamedAgent,
      post: name?.trim() ?? '',
      avatar,
      signature,
    }));

export const leadFirst = (members: readonly TeamMember[] = []): TeamMember[] => [
  ...members.filter(({ isLead }) => isLead),
  ...members.filter(({ isLead }) => !isLead),
];

export function findCandidates(
  candidates: readonly MemberCandidate[],
  searchText: string,
): MemberCandidate[] {
  const query = foldText(searchText.trim());
  return candidates.filter(({ name, signature }) =>
    [name, signature].some((text) => foldText(text).includes(query)),
  );
}

/** The post shows only when it says more than the member's name and the lead's badge; at first it is the name. */
export function postBadgeOf({ isLead, title = '' }: TeamMember, name: string): string | null {
  if (title.trim() === name) return null;
  if (!isLead) return title || getRosterTexts().member;
  const post = title.trim();
  return post === '' || post === '主理人智能体' || post === '主理人' ? null : title;
}
