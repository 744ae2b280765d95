import { atom, computed, map, readonlyType } from 'nanostores';
import type { Agent } from '../../shared/api/agent_records';
import type { JsonRecord } from '../../shared/api/json_record';
import type { ContextStats } from '../../shared/api/model_records';
import type { Team, TeamGoal, TeamMember } from '../../shared/api/team_records';
import { describeReadFailure } from '../design/notify';
import type { Messages } from '../messages/records/message_reading';
import type { Conversation } from '../session_chat/conversation';
import type { BilingualText } from '../texts/bilingual_text';

/** Names a conversation of a group: the lead's, or a member's by the member's id. */
export type OwnerKey = string;
export const PRINCIPAL: OwnerKey = 'principal';

/** Which session is a main conversation of which member; a member's latest comes last. */
export interface TeamSessionBinding {
  memberId: string;
  sessionId: string;
  status?: string;
}

/** A session of somebody in a group. */
export interface GroupSession {
  readonly teamId: string;
  readonly memberId: string;
  readonly conversation: Conversation;
  /** The latest stored messages as they came, which also tell how full the context is. */
  latestRecords: readonly JsonRecord[];
}

/** How far an owner's conversation has been read. */
interface OwnerPagination {
  sessionId?: string;
  /** The daemon has told what was said in it. */
  isRead: boolean;
  hasMore: boolean;
  isLoadingEarlier: boolean;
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

export const findOwner = (team: Pick<Team, 'members'> | null, ownerKey: OwnerKey): TeamMember | undefined =>
  ownerKey === PRINCIPAL ? leadOf(team) : team?.members?.find(({ id }) => id === ownerKey);

export const ownerKeyOf = (team: Pick<Team, 'members'>, member: TeamMember): OwnerKey =>
  member === leadOf(team) ? PRINCIPAL : member.id;

/**
 * Everything that the window knows of the conversations of its groups. Only those of the selected group are shown;
 * the others stay as long as there is room, so that going back to a group shows it at once.
 */
export class GroupState {
  /** For the screens, by owner. */
  readonly agents = map<Record<OwnerKey, MemberAgentEntry | undefined>>({});
  readonly agentMessages = map<Record<OwnerKey, Messages | undefined>>({});
  readonly contextStatsByOwner = map<Record<OwnerKey, ContextStats | undefined>>({});
  readonly paginationByOwner = map<Record<OwnerKey, OwnerPagination | undefined>>({});
  readonly tasks = atom<readonly GroupTask[]>([]);
  readonly goals = atom<readonly TeamGoal[]>([]);
  readonly profiles = atom<readonly Agent[]>([]);
  readonly profilesLoaded = atom(false);
  /** The daemon has told which conversations the group has. */
  readonly isListed = atom(false);
  /** By what couldn't be read. */
  private readonly failures = map<Record<string, string | undefined>>({});
  /** The last failure that still holds, for the user to read. */
  readonly error = readonlyType(
    computed(this.failures, (failures) => Object.values(failures).findLast(Boolean) ?? ''),
  );

  /** Why the latest thing that the user said or did in the group's conversations hasn't worked. */
  readonly talkFailure = atom('');

  team: Team | null = null;
  /** By id: the groups of the space that were selected, as they were last. What was begun there goes on. */
  readonly teams = new Map<string, Team>();
  spaceId: string | null = null;
  /** Raised when another group or space is selected: answers to what was asked before are dropped. */
  generation = 0;

  /** By id. */
  readonly sessions = new Map<string, GroupSession>();
  /** By group and member: the session that is the member's conversation now. */
  private readonly current = new Map<string, GroupSession>();

  noteFailure(name: string, what: BilingualText, error: unknown): void {
    this.setFailure(name, describeReadFailure(what, error));
  }

  setFailure(name: string, text: string): void {
    this.failures.setKey(name, text);
  }

  /** Takes back the failure with the name, or all of them, since everything is read anew. */
  forgetFailure(name?: string): void {
    if (name === undefined) this.failures.set({});
    else if (this.failures.get()[name]) this.failures.setKey(name, undefined);
  }

  /** Answers whether the window still shows the same group as now. */
  watch(): () => boolean {
    const { generation, team } = this;
    return () => this.generation === generation && this.team?.id === team?.id;
  }

  memberOf(ownerKey: OwnerKey): TeamMember | undefined {
    return findOwner(this.team, ownerKey);
  }

  findMember(memberId: string): TeamMember | undefined {
    return this.team?.members?.find(({ id }) => id === memberId);
  }

  profileOf(agentId: string | undefined): Agent | undefined {
    return agentId ? this.profiles.get().find(({ id }) => id === agentId) : undefined;
  }

  /** The member's conversation. */
  currentOf(teamId: string | undefined, memberId: string | undefined): GroupSession | undefined {
    return this.current.get(`${teamId}:${memberId}`);
  }

  /** The owner's conversation in the selected group. */
  sessionOf(ownerKey: OwnerKey): GroupSession | undefined {
    return this.currentOf(this.team?.id, this.memberOf(ownerKey)?.id);
  }

  setCurrent(session: GroupSession): void {
    this.current.set(`${session.teamId}:${session.memberId}`, session);
  }

  /** Whose conversation in the selected group the session is; none for any other session. */
  ownerOf(session: GroupSession | undefined): OwnerKey | undefined {
    const member = session?.teamId === this.team?.id ? this.findMember(session?.memberId ?? '') : undefined;
    const ownerKey = this.team && member && ownerKeyOf(this.team, member);
    return ownerKey && this.sessionOf(ownerKey) === session ? ownerKey : undefined;
  }

  forget(isForgotten: (session: GroupSession) => boolean): void {
    for (const sessions of [this.sessions, this.current]) {
      for (const [key, session] of sessions) {
        if (!isForgotten(session)) continue;
        session.conversation.history.stop();
        sessions.delete(key);
      }
    }
  }
}
