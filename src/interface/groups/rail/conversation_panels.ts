import type { Team, TeamAgentSession, TeamMember } from '../../../shared/api/team_records';

export interface MemberChatProps {
  team: Team;
  spaceId: string | null;
  /** Null for the lead's conversation, in which the user writes. */
  memberId: string | null;
  /** Shows what the lead does inside. */
  onInspectLeadSession(): void;
  onOpenLeadChat(): void;
  /** Shows what a member works on. */
  onOpenMember(member: TeamMember): void;
  onOpenSession(session: TeamAgentSession): void;
}

export interface MemberSessionProps {
  team: Team;
  spaceId: string | null;
  session: TeamAgentSession;
  agentName: string;
  /** The member's post; "lead" for the lead. */
  roleTitle: string;
  onBackToChannel(): void;
}
