import {
  type ChatStreamEnvelope,
  type DeliveredStreamEvent,
  endsTurn,
  kindOfEvent,
} from '../../shared/api/sessions/types';
import type { GroupGoals } from './group_goals';
import type { GroupSessions } from './group_sessions';
import type { GroupSession, GroupState } from './group_state';
import type { MemberAgents } from './member_agents';

/** With the extension that brings it, or without. */
const PROFILE_TOOL = /(?:^|[:/])agent\.profile\.update$/;

interface Services {
  state: GroupState;
  sessions: GroupSessions;
  agents: MemberAgents;
  goals: GroupGoals;
}

/** Hands what the host pushes to the sessions of the groups, and takes from it what a group wants to know besides. */
export function createStreamFollower({ state, sessions, agents, goals }: Services) {
  /** Inside the lead's turn those of its members may run; a member's own turn is nobody's part. */
  function withoutOwnMember(event: DeliveredStreamEvent, { memberId }: GroupSession): DeliveredStreamEvent {
    const isOwn = [memberId, state.findMember(memberId)?.agentId].includes(event.memberId ?? '');
    return isOwn ? { ...event, memberId: null, memberName: null } : event;
  }

  /** An agent may have changed its own profile. */
  function followProfile({ toolName, agentId }: DeliveredStreamEvent): void {
    if (typeof agentId === 'string' && PROFILE_TOOL.test(String(toolName))) {
      void agents.refreshMemberProfile(agentId);
    }
  }

  /** Tools may change what the group shows of its members and goals. */
  function followTool(event: DeliveredStreamEvent, session: GroupSession): void {
    if (event.agentId === state.findMember(session.memberId)?.agentId) followProfile(event);
    goals.handleGoalToolResult(event, session.conversation.messages.get());
  }

  return function follow(envelope: ChatStreamEnvelope): void {
    const session = state.sessions.get(envelope.sessionId);
    if (!session) sessions.keepForLater(envelope);
    if (envelope.type !== 'event') return;
    const hasResult = kindOfEvent(envelope.event) === 'tool_result' && !envelope.event.isError;
    if (!session) {
      // Agents think about themselves outside of their groups, too.
      if (hasResult) followProfile(envelope.event);
      return;
    }
    const event = withoutOwnMember(envelope.event, session);
    session.conversation.follow({ ...envelope, event });
    if (endsTurn(event)) session.conversation.isTurnListed.set(false);
    if (hasResult && state.ownerOf(session)) followTool(event, session);
  };
}
