import { atom, map } from 'nanostores';
import type { Agent } from '../../shared/api/agent_records';
import type { JsonRecord } from '../../shared/api/json_record';
import type { ContextStats } from '../../shared/api/model_records';
import type { Team, TeamGoal, TeamMember } from '../../shared/api/team_records';
import type { ChatMessage } from '../messages/records/chat_message';
import type { Messages } from '../messages/records/message_reading';
import { isTurnNotice } from './merge/turn_notices';

/** Names a conversation of a group: the lead's, or a member's by the member's id. */
export type OwnerKey = string;
export const PRINCIPAL: OwnerKey = 'principal';

/** Which session is the main conversation of which member. */
export interface TeamSessionBinding {
  memberId: string;
  sessionId: string;
  status?: string;
}

export const isBindingRunning = ({ status }: Pick<TeamSessionBinding, 'status'>): boolean =>
  status === 'running' || status === 'waiting_lease';

export type TurnStatus = 'running' | 'complete';

/** What has been read of a session's history. */
interface SessionHistoryState {
  status: TurnStatus;
  beforeCursor?: string;
  hasMore: boolean;
  loadingEarlier: boolean;
  messages: Messages;
}

interface OwnerPagination {
  sessionId?: string;
  /** The daemon has told what was said in it. */
  isRead: boolean;
  hasMore: boolean;
  loadingEarlier: boolean;
  beforeCursor?: string;
}

/** A member as the screens show it: its post in the group, and the agent who holds it. */
export interface MemberAgentEntry {
  /** The agent's. */
  id: string;
  name: string;
  avatar: string;
  signature: string;
  model: string;
  roleModels: readonly string[];
  /** The member's post. */
  position: string;
  /** A turn of the member is under way. */
  executing: boolean;
  appointments: readonly { groupTitle: string; roleName: string; positionWorkingStyle: string }[];
}

/** A step of a goal's plan. */
export interface GroupTask {
  id: string;
  goalId: string;
  title: string;
  description: string;
  status: string;
  /** The member who has it, if any. */
  assignedAgentIds: readonly string[];
}

export const leadOf = (team: Pick<Team, 'members'> | null | undefined): TeamMember | undefined =>
  team?.members?.find(({ isLead }) => isLead);

export const ownerKeyOf = (team: Pick<Team, 'members'>, member: TeamMember): OwnerKey =>
  member === leadOf(team) ? PRINCIPAL : member.id;

const PROVISIONAL_PREFIX = 'optimistic:';
/** Stands for the session of a member until the daemon has named it. */
export const provisionalSessionId = (teamId: string, memberId: string): string =>
  `${PROVISIONAL_PREFIX}${teamId}:${memberId}`;
export const isProvisional = (sessionId: string): boolean => sessionId.startsWith(PROVISIONAL_PREFIX);

/**
 * Everything that the window knows of the conversations of its groups. Only those of the selected group are shown;
 * the others stay as long as there is room, so that going back to a group shows it at once.
 */
export class GroupState {
  /** What the screens read, by owner. */
  readonly agents = map<Record<OwnerKey, MemberAgentEntry | undefined>>({});
  readonly agentMessages = map<Record<OwnerKey, Messages | undefined>>({});
  readonly contextStatsByOwner = map<Record<OwnerKey, ContextStats | undefined>>({});
  readonly paginationByOwner = map<Record<OwnerKey, OwnerPagination | undefined>>({});
  readonly tasks = atom<readonly GroupTask[]>([]);
  readonly goals = atom<readonly TeamGoal[]>([]);
  readonly profiles = atom<readonly Agent[]>([]);
  /** The profiles were answered, or could not be had. */
  readonly profilesLoaded = atom(false);
  /** The daemon has told which conversations the group has. */
  readonly isListed = atom(false);
  /** The last failure, for the user to read. */
  readonly error = atom('');

  team: Team | null = null;
  spaceId: string | null = null;
  /** When the daemon was lost last: nobody answers any more what the user had said until then. */
  interruptedAt = 0;
  /** Raised when another group or space is selected: answers to what was asked before are dropped. */
  generation = 0;
  latestBindings: readonly TeamSessionBinding[] = [];

  /** By session: what its stream has told and what the user has sent from this window. */
  readonly live = new Map<string, Messages>();
  /** By session: what its turns have told beside their answers. */
  readonly notices = new Map<string, Messages>();
  readonly histories = new Map<string, SessionHistoryState>();
  readonly sessionKeys = new Map<string, OwnerKey>();
  readonly sessionTeams = new Map<string, string>();
  readonly lastHistoryPullAt = new Map<string, number>();
  /** The records of the latest page, from which the context usage is told anew without reading. */
  readonly contextTurnsBySession = new Map<string, readonly JsonRecord[]>();
  /** Sessions that the stream has told of and the daemon hasn't listed yet. */
  readonly adoptedSessionIds = new Set<string>();
  /** By a message's id in the history: the one under which the window showed it first. */
  readonly firstIds = new Map<string, string>();
  /** By session: the turn of whose answer the stream has lost a part. */
  readonly brokenTurns = new Map<string, string>();
  /** New conversations with the lead to which nothing was sent yet. */
  readonly explicitNewConversations = new Set<string>();
  readonly activeSessionByOwner = new Map<OwnerKey, string>();
  /** The current sessions of every group. */
  readonly teamOwnerSessions = new Map<string, Map<OwnerKey, string>>();
  /** By group: whose conversations `PRINCIPAL` names. */
  private readonly leadIds = new Map<string, string | undefined>();

  /** Answers whether the window still shows the same group as now. */
  watch(): () => boolean {
    const { generation, team } = this;
    return () => this.generation === generation && this.team?.id === team?.id;
  }

  get leadMember(): TeamMember | undefined {
    return leadOf(this.team);
  }

  findMember(memberId: string): TeamMember | undefined {
    return this.team?.members?.find(({ id }) => id === memberId);
  }

  memberOf(ownerKey: OwnerKey): TeamMember | undefined {
    return ownerKey === PRINCIPAL ? this.leadMember : this.findMember(ownerKey);
  }

  profileOf(agentId: string | undefined): Agent | undefined {
    return agentId ? this.profiles.get().find(({ id }) => id === agentId) : undefined;
  }

  isOfCurrentTeam(sessionId: string): boolean {
    return this.team !== null && this.sessionTeams.get(sessionId) === this.team.id;
  }

  isOfOtherTeam(sessionId: string): boolean {
    const teamId = this.sessionTeams.get(sessionId);
    return teamId !== undefined && teamId !== this.team?.id;
  }

  setOwner(sessionId: string, ownerKey: OwnerKey, teamId: string): void {
    this.sessionKeys.set(sessionId, ownerKey);
    this.sessionTeams.set(sessionId, teamId);
  }

  /** Gives the conversations of a group their new names when it has another lead; answers whether it has. */
  followLead(team: Team): boolean {
    const leadId = leadOf(team)?.id;
    const earlierId = this.leadIds.get(team.id);
    this.leadIds.set(team.id, leadId);
    if (earlierId === undefined || earlierId === leadId) return false;
    const rename = (key: OwnerKey) => (key === PRINCIPAL ? earlierId : key === leadId ? PRINCIPAL : key);
    for (const [sessionId, key] of this.sessionKeys) {
      if (this.sessionTeams.get(sessionId) === team.id) this.sessionKeys.set(sessionId, rename(key));
    }
    const owners = [...(this.teamOwnerSessions.get(team.id) ?? [])];
    this.teamOwnerSessions.set(team.id, new Map(owners.map(([key, sessionId]) => [rename(key), sessionId])));
    return true;
  }

  forgetSession(sessionId: string): void {
    const byId = [
      this.live,
      this.notices,
      this.histories,
      this.sessionKeys,
      this.sessionTeams,
      this.lastHistoryPullAt,
      this.contextTurnsBySession,
      this.adoptedSessionIds,
      this.brokenTurns,
      this.explicitNewConversations,
    ];
    for (const sessions of byId) sessions.delete(sessionId);
  }

  setLive(sessionId: string, messages: Messages): void {
    const notices = messages.filter(isTurnNotice);
    if (notices.length > 0) this.addNotices(sessionId, notices);
    const live = notices.length > 0 ? messages.filter((message) => !isTurnNotice(message)) : messages;
    if (live.length === 0) this.live.delete(sessionId);
    else this.live.set(sessionId, stampSession(sessionId, live));
  }

  private addNotices(sessionId: string, notices: Messages): void {
    const known = this.notices.get(sessionId) ?? [];
    const isNew = ({ id }: ChatMessage) => !known.some((notice) => notice.id === id);
    this.notices.set(sessionId, [...known, ...stampSession(sessionId, notices.filter(isNew))]);
  }

  liveOf(sessionId: string): Messages {
    return this.live.get(sessionId) ?? [];
  }

  readonly noteSameMessage = (storedId: string, liveId: string): void => {
    this.firstIds.set(storedId, liveId);
  };

  historyOf(sessionId: string): Messages {
    return this.histories.get(sessionId)?.messages ?? [];
  }

  resolveActiveSessionId(ownerKey: OwnerKey): string | undefined {
    const active = this.activeSessionByOwner.get(ownerKey);
    if (active || !this.team) return active;
    return [...this.sessionKeys].find(([id, key]) => key === ownerKey && !this.isOfOtherTeam(id))?.[0];
  }

  /** The session that the screens use for the owner. */
  activeSessionIdFor(ownerKey: OwnerKey): string | undefined {
    const pagination = this.paginationByOwner.get()[ownerKey];
    return pagination ? pagination.sessionId : this.resolveActiveSessionId(ownerKey);
  }

  /** Makes it the conversation that the screens show for the owner. */
  recordActiveSessionOwner(teamId: string, ownerKey: OwnerKey, sessionId: string): void {
    const owners = this.teamOwnerSessions.get(teamId) ?? new Map<OwnerKey, string>();
    this.teamOwnerSessions.set(teamId, owners.set(ownerKey, sessionId));
    if (teamId !== this.team?.id) return;
    this.activeSessionByOwner.set(ownerKey, sessionId);
    this.syncOwnerPagination(ownerKey);
  }

  syncOwnerPagination(ownerKey: OwnerKey): void {
    const sessionId = this.resolveActiveSessionId(ownerKey);
    const history = sessionId ? this.histories.get(sessionId) : undefined;
    const { hasMore = false, loadingEarlier = false, beforeCursor } = history ?? {};
    const isRead = !sessionId || history !== undefined;
    const known = this.paginationByOwner.get()[ownerKey];
    const isSame =
      known?.sessionId === sessionId &&
      known?.isRead === isRead &&
      known?.hasMore === hasMore &&
      known?.loadingEarlier === loadingEarlier &&
      known?.beforeCursor === beforeCursor;
    if (!isSame)
      this.paginationByOwner.setKey(ownerKey, { sessionId, isRead, hasMore, loadingEarlier, beforeCursor });
  }

  syncAllOwnerPagination(): void {
    for (const ownerKey of new Set([...this.sessionKeys.values(), ...this.activeSessionByOwner.keys()])) {
      this.syncOwnerPagination(ownerKey);
    }
  }
}

/** The same list when every message names the session already. */
function stampSession(sessionId: string, messages: Messages): Messages {
  if (isProvisional(sessionId) || messages.every((message) => message.sessionId === sessionId))
    return messages;
  return messages.map(
    (message): ChatMessage => (message.sessionId === sessionId ? message : { ...message, sessionId }),
  );
}
