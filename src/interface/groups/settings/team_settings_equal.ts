import type { Team, TeamMember } from '../../../shared/api/team_records';

/** The members of a group that its settings show; goals and counters take no part. */
const shownFields = ({ id, title, description, assetFolder, enabled, members = [] }: Team) => [
  id,
  title ?? '',
  description ?? '',
  assetFolder ?? '',
  enabled !== false,
  members.map((member: TeamMember) => [
    member.id,
    member.title ?? '',
    member.description ?? '',
    member.agentId ?? '',
    member.isLead === true,
  ]),
];

export const teamSettingsEqual = (a: Team, b: Team): boolean =>
  JSON.stringify(shownFields(a)) === JSON.stringify(shownFields(b));
