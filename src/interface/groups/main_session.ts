import type { TeamAgentSession, TeamMember } from '../../shared/api/team_records';
import { getRailTexts } from './rail/rail_texts';

/** In place of the id of a member's own conversation, which may not have begun. */
const placeholderId = (teamId: string, memberId = ''): string => `${teamId}:${memberId}:main`;

/** Whether the session stands for a conversation that is yet to be found. */
export const isPlaceholder = ({ teamId = '', memberId, sessionId }: TeamAgentSession): boolean =>
  sessionId === placeholderId(teamId, memberId);

/** A member's own conversation where the daemon hasn't listed it. */
export const describeMainSession = (
  teamId: string,
  { id: memberId, agentId = memberId }: Pick<TeamMember, 'id' | 'agentId'>,
  sessionId = placeholderId(teamId, memberId),
): TeamAgentSession => ({
  sessionId,
  teamId,
  agentId,
  memberId,
  role: 'main',
  title: getRailTexts().mainSessionTitle,
  status: 'idle',
  createdAtUnixMs: 0,
  updatedAtUnixMs: 0,
});
