import type { Team, TeamAgentSession, TeamMember } from '../../shared/api/team_records';
import type { RouteParams } from '../navigation/route_hash';
import { describeMainSession } from './main_session';

/** The conversation that a group shows: its lead's, a member's, or one session of a member. */
export type GroupConversation =
  | { type: 'principal' }
  | { type: 'agent'; memberId: string }
  | { type: 'session'; session: TeamAgentSession };

export type WorkTab = 'conversation' | 'knowledge' | 'files' | 'settings';

/** The state of the work page, as its address tells it. */
export interface WorkView {
  /** A single group shows, not the board with all of them. */
  isDetail: boolean;
  /** Also while the board shows: the group whose conversations the window follows. */
  teamId: string | null;
  tab: WorkTab;
  conversation: GroupConversation;
}

export const WITH_LEAD: GroupConversation = { type: 'principal' };

const TABS: readonly WorkTab[] = ['conversation', 'knowledge', 'files', 'settings'];

/** Addresses may name tabs that are gone. */
export const normalizeWorkTab = (tab: string | undefined): WorkTab =>
  TABS.find((known) => known === tab) ?? 'conversation';

/** By the member's id or that of its agent. */
export const findMemberOf = (team: Team | null | undefined, id: string): TeamMember | undefined =>
  team?.members?.find((member) => member.id === id) ??
  team?.members?.find((member) => member.agentId && member.agentId === id);

/** The id of the member or agent that a conversation is with; none for the lead. */
function addresseeOf(conversation: GroupConversation, team: Team | null | undefined): string | undefined {
  if (conversation.type === 'principal') return undefined;
  const id =
    conversation.type === 'agent'
      ? conversation.memberId
      : conversation.session.agentId || conversation.session.memberId || '';
  return findMemberOf(team, id)?.isLead ? undefined : id || undefined;
}

export function paramsOfView(view: WorkView, team: Team | null | undefined): RouteParams {
  const { isDetail, teamId, tab, conversation } = view;
  if (!isDetail || !teamId) return {};
  const agentId = tab === 'conversation' ? addresseeOf(conversation, team) : undefined;
  return { teamId, tab, ...(agentId && { agentId }) };
}

/**
 * The view that an address names. A member can only be found once the group is known: until then the lead's
 * conversation shows.
 */
export function viewOfParams(
  view: WorkView,
  { teamId, tab: tabName, agentId = '' }: RouteParams,
  team: Team | null | undefined,
): WorkView {
  if (!teamId) return view.isDetail ? { ...view, isDetail: false } : view;
  const tab = normalizeWorkTab(tabName);
  const current = view.teamId === teamId ? view.conversation : WITH_LEAD;
  const named = findMemberOf(team, agentId);
  const member = named?.isLead ? undefined : named;
  const shownId = addresseeOf(current, team);
  const isKept = tab !== 'conversation' || findMemberOf(team, shownId ?? '') === member;
  const conversation = isKept ? current : member ? withMember(teamId, member) : WITH_LEAD;
  return { isDetail: true, teamId, tab, conversation };
}

const withMember = (teamId: string, member: TeamMember): GroupConversation => ({
  type: 'session',
  session: describeMainSession(teamId, member),
});

export const isSameView = (left: WorkView, right: WorkView): boolean =>
  left.isDetail === right.isDetail &&
  left.teamId === right.teamId &&
  left.tab === right.tab &&
  left.conversation === right.conversation;
