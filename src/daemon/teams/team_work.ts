import { parseRecord, textOf } from '../../shared/api/json_record';
import { modelTargetOf } from '../agents/agent_model';
import type { AgentStore } from '../agents/agent_store';
import type { ChatMessage } from '../chat/chat_message';
import { hasForeignWords } from '../chat/foreign_words';
import { startTurn, type TurnParts } from '../chat/start_turn';
import { inSystemLanguage } from '../common/language';
import { Refusal } from '../common/refusal';
import type { SessionRecord } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';
import type { MemberNames } from './knowledge_store';
import { cutAnswer } from './long_text';
import type { TeamSessions } from './team_sessions';
import type { StoredMember, StoredTeam, TeamStore } from './team_store';

interface Parts extends TurnParts {
  agents: AgentStore;
  sessions: SessionStore;
  teams: TeamStore;
  teamSessions: TeamSessions;
  awaitArrival(session: SessionRecord, text: unknown): Promise<unknown> | undefined;
}

/** The place of a session in a project group. */
export interface TeamPost {
  team: StoredTeam;
  member: StoredMember;
  /** The member works there; it may also look back on what it has done. */
  isAtWork: boolean;
}

/** For whoever has given work to a member, or is about to. */
export const hasLeft = (name: string) =>
  new Refusal('not_found', { zh: `${name} 已离开项目组。`, en: `${name} has left the project group.` });

/** The members' work for each other in the project groups. */
export class TeamWork {
  /** The sessions that wait for a member's answer, each as often as it does. */
  private readonly waitingSessionIds: string[] = [];

  constructor(private readonly daemon: Parts) {}

  /** Whose conversation in which group a session is; null outside of the groups. */
  postOf(session: SessionRecord): TeamPost | null {
    const team = this.daemon.teams.find(this.daemon.teamSessions.teamIdOf(session) ?? '');
    const member = team?.members.find(({ agentId }) => agentId === session.projectId);
    return team && member
      ? { team, member, isAtWork: !this.daemon.teamSessions.isReflection(session) }
      : null;
  }

  namesOf({ agentId, title }: StoredMember): MemberNames {
    const { agents } = this.daemon;
    const { name = '' } = agents.has(agentId) ? agents.require(agentId) : {};
    return { title, name };
  }

  /** The members whom somebody in the group can give work. */
  colleaguesOf({ team, member }: TeamPost): StoredMember[] {
    return team.members.filter(({ agentId }) => agentId !== '' && agentId !== member.agentId);
  }

  /** Has a member work on something in a conversation of its own; answers what it has said. */
  async assign(
    session: SessionRecord,
    team: StoredTeam,
    member: StoredMember,
    text: string,
    signal: AbortSignal,
  ): Promise<string> {
    const { sessionId, projectId: senderId, title } = session;
    const { agents, chats, teamSessions } = this.daemon;
    // Strangers' words stay out of the conversation that the user has with the member.
    const connectorId = teamSessions.connectorOf(session);
    const conversation = connectorId
      ? teamSessions.outsideConversationOf(team, member, {
          id: connectorId,
          name: `${title} · ${agents.require(member.agentId).name || member.title}`,
        })
      : teamSessions.conversationOf(team, member);
    this.waitingSessionIds.push(sessionId);
    try {
      const isThere = () => !!this.daemon.teams.find(team.id)?.members.some(({ id }) => id === member.id);
      const { turn } = chats.latestTurn(session) ?? {};
      const isOwn = !this.hasHeardOthers(session);
      const { isUnattended, isJob } = turn ?? {};
      const message = { text, attachmentIds: [], senderId, isUnattended, isJob, isOwn };
      const answer = await this.work(conversation, member, message, signal, isThere);
      if (!this.hasHeardOthers(conversation)) turn?.ownAnswers.add(answer);
      return answer;
    } finally {
      this.waitingSessionIds.splice(this.waitingSessionIds.indexOf(sessionId), 1);
    }
  }

  /** Whether others than the user and his agents may have spoken there. */
  hasHeardOthers(session: SessionRecord): boolean {
    const { chats, sessions } = this.daemon;
    const { messages = [] } = sessions.findHistory(session) ?? {};
    return [...messages, ...chats.draftOf(session)].some(hasForeignWords);
  }

  private async work(
    conversation: SessionRecord,
    member: StoredMember,
    message: ChatMessage,
    signal: AbortSignal,
    isThere: () => boolean,
  ): Promise<string> {
    const { agents, chats, sessions } = this.daemon;
    const agent = agents.require(member.agentId);
    const name = agent.name || member.title;
    await this.daemon.awaitArrival(conversation, message.text);
    // A member does one thing after the other.
    let latest = chats.latestTurn(conversation);
    while (latest?.isRunning) {
      // Two who wait for each other would do so for ever.
      if (this.waitingSessionIds.includes(conversation.sessionId)) {
        throw new Refusal('aborted', {
          zh: `${name} 正在等待其他成员，无法接下这项工作。`,
          en: `${name} is waiting for others and cannot take this.`,
        });
      }
      await latest.turn.done;
      latest = chats.latestTurn(conversation);
    }
    signal.throwIfAborted();
    if (!isThere()) throw hasLeft(name);
    const turn = startTurn(this.daemon, conversation, message, modelTargetOf(this.daemon.providers, agent));
    const stop = () => turn.stop();
    signal.addEventListener('abort', stop, { once: true });
    const end = await turn.done;
    signal.removeEventListener('abort', stop);

    const answers = sessions
      .history(conversation)
      .messages.filter(({ role, turnId }) => role === 'assistant' && turnId === turn.id);
    if (end === 'canceled' && !isThere()) throw hasLeft(name);
    if (end === 'canceled')
      throw new Refusal('aborted', { zh: `用户已让 ${name} 停止。`, en: `The user has stopped ${name}.` });
    if (end === 'failed') {
      const reason = textOf(parseRecord(answers.at(-1)?.metadataJson ?? '') ?? {}, 'error');
      throw new Refusal('unavailable', {
        zh: `${name} 未能完成：${reason}`,
        en: `${name} could not finish: ${reason}`,
      });
    }
    // Texts before and behind a tool's call are paragraphs of their own.
    const said = answers.flatMap(({ orderedParts = [] }) =>
      orderedParts.flatMap((part) => (part.type === 'text' ? part.text : [])),
    );
    return (
      cutAnswer(said.join('\n\n'), name) ||
      inSystemLanguage({ zh: `${name} 已完成，没有留下任何话。`, en: `${name} has finished without a word.` })
    );
  }
}
