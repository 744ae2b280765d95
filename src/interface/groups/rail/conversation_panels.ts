import type { ComponentType } from 'react';
import type { Team, TeamAgentSession } from '../../../shared/api/team_records';
import { MemberChat } from '../../work/conversation/member_chat';
import { MemberSession } from '../../work/conversation/member_session';

export interface MemberChatProps {
  team: Team;
  spaceId: string | null;
  /** Null for the lead's conversation, in which the user writes. */
  memberId: string | null;
  /** Shows what the lead does inside. */
  onInspectLeadSession(): void;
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

/** What stands beside the rail; `null` stands for what isn't there yet. */
export interface ConversationPanels {
  MemberChat: ComponentType<MemberChatProps> | null;
  MemberSession: ComponentType<MemberSessionProps> | null;
}

export const conversationPanels: ConversationPanels = {
  MemberChat,
  MemberSession,
};
