import { join } from 'node:path';
import type { TeamAgentSession, TeamAnswer } from '../../shared/api/team_records';
import { pastTime } from '../../shared/past_time';
import type { ChatService } from '../chat/chat_service';
import { isOfOthers } from '../chat/foreign_words';
import { Refusal } from '../common/refusal';
import type { QueueService } from '../queue/queue_service';
import type { SessionRecord } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';
import { followUp } from '../state/follow_up';
import { JsonList } from '../state/json_list';
import type { StoredMember, StoredTeam } from './team_store';

/** The role of a session that is not the member's own conversation, and the session, job or connector behind it. */
interface SessionOrigin {
  role: 'topic' | 'reflection';
  parentSessionId?: string;
  originSourceType?: 'schedule' | 'connector';
  originSourceId?: string;
}

interface SessionLink extends Omit<SessionOrigin, 'role'> {
  sessionId: string;
  teamId: string;
  memberId: string;
  role: SessionOrigin['role'] | 'main';
}

/** Whoever a turn is for: where they go, it ends. */
type SessionOwner = Partial<Pick<SessionLink, 'memberId' | 'originSourceId'>>;

interface Services {
  chats: ChatService;
  queues: QueueService;
  sessions: SessionStore;
}

const answeredAt = ({ answeredAtUnixMs }: SessionRecord): number => pastTime(answeredAtUnixMs);

/** Which sessions the members of the project groups hold; a member's agent is the project of them. */
export class TeamSessions {
  private readonly links: JsonList<SessionLink>;

  constructor(
    folder: string,
    private readonly services: Services,
  ) {
    this.links = new JsonList(join(folder, 'team_sessions.json'), {
      noun: { zh: '会话', en: 'Session' },
      idOf: ({ sessionId }) => sessionId,
    });
  }

  open(
    team: StoredTeam,
    member: StoredMember,
    title: string,
    origin: SessionOrigin | { role: 'main' } = { role: 'main' },
  ): SessionRecord {
    if (member.agentId === '')
      throw new Refusal('failed_precondition', {
        zh: '这个岗位还没有智能体任职。',
        en: 'No agent holds this post.',
      });
    const { sessions } = this.services;
    const session = sessions.create(member.agentId, title);
    try {
      this.links.put({ ...origin, sessionId: session.sessionId, teamId: team.id, memberId: member.id });
    } catch (error) {
      followUp(() => sessions.remove(session));
      throw error;
    }
    return session;
  }

  /** The member's latest conversation in the group, which begins with the first message. */
  conversationOf(team: StoredTeam, member: StoredMember): SessionRecord {
    const latest = this.linked(team.id)
      .filter(({ link }) => link.memberId === member.id && link.role === 'main')
      .at(-1);
    return latest?.session ?? this.open(team, member, team.title);
  }

  /** The member's conversation about what comes in through a connector, which begins with the first event. */
  outsideConversationOf(
    team: StoredTeam,
    member: StoredMember,
    connector: { id: string; name: string },
  ): SessionRecord {
    const isWanted = ({ link }: { link: SessionLink }) =>
      link.originSourceId === connector.id && link.memberId === member.id;
    return (
      this.linked(team.id).find(isWanted)?.session ??
      this.open(team, member, connector.name, {
        role: 'topic',
        parentSessionId: `connector:${connector.id}`,
        originSourceType: 'connector',
        originSourceId: connector.id,
      })
    );
  }

  /** The connector whose events the session is about; null where nobody from outside speaks. */
  connectorOf({ sessionId }: SessionRecord): string | null {
    const { originSourceType, originSourceId = null } = this.links.find(sessionId) ?? {};
    return originSourceType === 'connector' ? originSourceId : null;
  }

  /** Also where connector and conversation are gone: what came of them may still lie in the group's files. */
  hasHadEvents(teamId: string): boolean {
    const { sessions } = this.services;
    return this.links.items.some((link) => {
      if (link.teamId !== teamId || link.originSourceType !== 'connector') return false;
      const session = sessions.find(link.sessionId);
      const histories = session
        ? sessions.withEarlier([session]).map((own) => sessions.findHistory(own))
        : [];
      return (
        histories.length === 0 || histories.some((history) => !history || history.messages.some(isOfOthers))
      );
    });
  }

  teamIdOf({ sessionId }: SessionRecord): string | undefined {
    return this.links.find(sessionId)?.teamId;
  }

  /** A member that looks back on its work does none meanwhile. */
  isReflection({ sessionId }: SessionRecord): boolean {
    return this.links.find(sessionId)?.role === 'reflection';
  }

  /** The sessions that scheduled jobs have begun. */
  listOfSchedules(): string[] {
    return this.links.items.flatMap(({ originSourceType, sessionId }) =>
      originSourceType === 'schedule' ? sessionId : [],
    );
  }

  /** The members that are answering, each as often as it does. */
  busyMembers(teamId: string): string[] {
    const running = this.linked(teamId).filter(({ session }) => this.services.chats.isBusy(session));
    return running.map(({ link }) => link.memberId);
  }

  /**
   * Of each member, job and connector. What a member has answered is the lead's to tell, who has the last word after it
   * with the user, or in the run that the answer was for.
   */
  latestAnswers({ id, members }: StoredTeam): TeamAnswer[] {
    const leadId = members.find(({ isLead }) => isLead)?.id;
    const linked = this.linked(id).filter(
      ({ link }) => link.role !== 'reflection' && members.some((member) => member.id === link.memberId),
    );
    // With events, members have conversations of their own.
    const ofLead = linked.filter(
      ({ link }) => link.memberId === leadId && link.originSourceType !== 'connector',
    );
    const isTold = (saidAt: number) =>
      ofLead.some(
        ({ link, session }) =>
          (link.role === 'main' || session.createdAtUnixMs <= saidAt) &&
          (answeredAt(session) > saidAt || this.services.chats.isBusy(session)),
      );
    const byOwner = linked
      .filter(
        ({ link, session }) =>
          link.memberId === leadId || link.originSourceId || !isTold(answeredAt(session)),
      )
      .sort((left, right) => answeredAt(left.session) - answeredAt(right.session))
      .flatMap(({ link, session }): [string, TeamAnswer][] => {
        const { originSourceId: ownerId = link.memberId, sessionId } = link;
        const answeredAtUnixMs = answeredAt(session);
        return answeredAtUnixMs > 0 ? [[ownerId, { ownerId, sessionId, answeredAtUnixMs }]] : [];
      });
    return [...new Map(byOwner).values()];
  }

  list(teamId: string): TeamAgentSession[] {
    return this.linked(teamId).map(({ link, session }) => ({
      ...link,
      agentId: session.projectId,
      title: session.title,
      status: this.services.chats.isBusy(session) ? 'running' : 'idle',
      createdAtUnixMs: session.createdAtUnixMs,
      updatedAtUnixMs: session.updatedAtUnixMs,
      hasMessages: this.services.sessions.hasHistory(session),
      fileScope: [],
    }));
  }

  /** All of the group, or those of a member, a job or a connector. */
  sessionsOf({ id }: Pick<StoredTeam, 'id'>, owner: SessionOwner = {}): SessionRecord[] {
    const { memberId, originSourceId } = owner;
    return this.linked(id)
      .filter(({ link }) => memberId === undefined || link.memberId === memberId)
      .filter(({ link }) => originSourceId === undefined || link.originSourceId === originSourceId)
      .map(({ session }) => session);
  }

  /** Stops what goes on there. What waits for it stays. */
  async stopWork(team: Pick<StoredTeam, 'id'>, owner?: SessionOwner): Promise<void> {
    const { chats } = this.services;
    await Promise.all(this.sessionsOf(team, owner).map((session) => chats.stop(session, null)));
  }

  /** Stops what goes on there, and drops what waits. */
  async endWork(team: Pick<StoredTeam, 'id'>, owner?: SessionOwner): Promise<void> {
    const { queues } = this.services;
    await this.stopWork(team, owner);
    // Only now have they got back what the turns had not heard.
    for (const session of this.sessionsOf(team, owner)) {
      if (queues.hasWaiting(session)) followUp(() => queues.drop(session));
    }
  }

  forget(team: StoredTeam): void {
    this.links.removeWhere((link) => link.teamId === team.id);
  }

  /** Links that tell of a connector's events stay. */
  forgetSessions(sessions: readonly SessionRecord[]): void {
    const ids = new Set(sessions.map(({ sessionId }) => sessionId));
    this.links.removeWhere((link) => ids.has(link.sessionId) && link.originSourceType !== 'connector');
  }

  /** The group's sessions that still exist. */
  private linked(teamId: string): { link: SessionLink; session: SessionRecord }[] {
    const links = this.links.items.filter((link) => link.teamId === teamId);
    return links.flatMap((link) => {
      const session = this.services.sessions.find(link.sessionId);
      return session ? { link, session } : [];
    });
  }
}
