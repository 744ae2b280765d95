import type { JsonRecord } from '../../shared/api/json_record';
import { recordOf } from '../../shared/api/json_record';
import { textOrEmpty, textOrUndefined } from '../../shared/api/json_value';
import type { Team, TeamMessageAnswer } from '../../shared/api/team_records';
import { modelTargetOf } from '../agents/agent_model';
import type { AttachmentStore } from '../attachments/attachment_store';
import { readMessage } from '../chat/chat_message';
import { startTurn } from '../chat/start_turn';
import { requireAnswer } from '../common/answering_folder';
import { inSystemLanguage } from '../common/language';
import { Refusal } from '../common/refusal';
import {
  oneOf,
  optionalBoolean,
  optionalName,
  optionalText,
  requiredName,
  requiredText,
} from '../common/request_fields';
import type { ProjectEvents } from '../projects/project_events';
import type { SessionRecord } from '../sessions/session_records';
import type { SpaceStore } from '../spaces/space_store';
import { followUp } from '../state/follow_up';
import type { RecordRouteTable } from '../wire/method_table';
import { type ConnectorParts, passOnEvents, readLeftEvents } from './connector_calls';
import { type RemovedTeamParts, removeTeam } from './remove_team';
import { teamReflectionInstruction } from './team_reflection';
import { refuseWhileDisabled, type StoredMember, type StoredTeam, type TeamStore } from './team_store';

interface Parts extends ConnectorParts, RemovedTeamParts {
  attachments: AttachmentStore;
  projectEvents: ProjectEvents;
  spaces: SpaceStore;
  awaitArrival(session: SessionRecord, text: unknown): Promise<unknown> | undefined;
}

export const teamOf = (daemon: { teams: TeamStore }, request: JsonRecord): StoredTeam =>
  daemon.teams.require(requiredText(request, 'teamId'));

const memberOf = (daemon: Parts, team: StoredTeam, request: JsonRecord): StoredMember =>
  daemon.teams.requireMember(team, requiredText(request, 'memberId'));

/** This daemon keeps no goals; its groups are at work while a member answers. */
function describe(daemon: Parts, team: StoredTeam): Team {
  const busy = daemon.teamSessions.busyMembers(team.id);
  return {
    ...team,
    goals: [],
    activeTaskCount: busy.length,
    pendingTaskCount: 0,
    blockedTaskCount: 0,
    busyMemberCount: new Set(busy).size,
    memberCount: team.members.length,
    latestAnswers: daemon.teamSessions.latestAnswers(team),
  };
}

/** Tells the clients of a change and answers the group as it is now. */
function announced(daemon: Parts, team: StoredTeam, action = 'team.updated'): Team {
  daemon.projectEvents.addOfTeam(team, action);
  return describe(daemon, team);
}

function update(daemon: Parts, request: JsonRecord): StoredTeam {
  const team = teamOf(daemon, request);
  const [title, description] = [optionalName(request, 'title'), textOrUndefined(request.description)];
  const texts = { ...(title !== null && { title }), ...(description !== undefined && { description }) };
  const memberId = optionalText(request, 'memberId');
  if (memberId !== null) return daemon.teams.changeMember(team, memberId, texts);
  const [enabled, assetFolder] = [optionalBoolean(request, 'enabled'), textOrUndefined(request.assetFolder)];
  return daemon.teams.change(team, {
    ...texts,
    ...(enabled !== null && { enabled }),
    ...(assetFolder !== undefined && { assetFolder }),
  });
}

/** Into the member's running turn, or behind it, or as the beginning of a new one. */
async function sendMessage(daemon: Parts, request: JsonRecord): Promise<TeamMessageAnswer & JsonRecord> {
  const team = teamOf(daemon, request);
  refuseWhileDisabled(team);
  const member = memberOf(daemon, team, request);
  const mode = oneOf(request, 'mode', ['steer', 'queue']);
  const session = daemon.teamSessions.conversationOf(team, member);
  const { sessionId } = session;
  await daemon.awaitArrival(session, request.message);
  const attachments: unknown[] = Array.isArray(request.attachments) ? request.attachments : [];
  const attachmentIds = attachments.map((attachment) => requiredText(recordOf(attachment), 'attachmentId'));
  const message = readMessage({ attachmentIds }, request.message, sessionId, daemon.attachments);

  if (mode === 'steer') {
    const steer = daemon.chats.steer(session, message, 'user');
    if (!steer) throw new Refusal('aborted', 'session has no active model turn');
    return { sessionId, steerId: steer.steerId, outcome: 'steered' };
  }
  if (daemon.chats.isBusy(session) || daemon.queues.goesOn(session)) {
    return { sessionId, queueItemId: daemon.queues.enqueue(session, message).queueItemId, outcome: 'queued' };
  }
  const target = modelTargetOf(daemon.providers, daemon.agents.require(member.agentId));
  return { sessionId, turnId: startTurn(daemon, session, message, target).id, outcome: 'accepted' };
}

export const teamRoutes: RecordRouteTable<Parts> = {
  'GET /api/v1/teams'(daemon, request) {
    const space = daemon.spaces.require(requiredText(request, 'spaceId'));
    return { teams: daemon.teams.list(space.id).map((team) => describe(daemon, team)) };
  },

  'GET /api/v1/teams/get': (daemon, request) => describe(daemon, teamOf(daemon, request)),

  async 'POST /api/v1/teams/create'(daemon, request) {
    const assetFolder = textOrEmpty(request.assetFolder);
    await requireAnswer(assetFolder);
    const team = daemon.teams.create({
      spaceId: daemon.spaces.require(optionalText(request, 'spaceId')).id,
      title: requiredName(request, 'title'),
      description: textOrEmpty(request.description),
      assetFolder,
      members: [],
    });
    return announced(daemon, team, 'team.created');
  },

  async 'POST /api/v1/teams/update'(daemon, request) {
    const { assetFolder } = request;
    if (typeof assetFolder === 'string') await requireAnswer(assetFolder);
    const team = update(daemon, request);
    if (!team.enabled) await daemon.teamSessions.stopWork(team);
    else if (optionalBoolean(request, 'enabled')) {
      readLeftEvents(daemon);
      for (const session of daemon.teamSessions.sessionsOf(team)) daemon.queues.announceWaiting(session);
    }
    return announced(daemon, team);
  },

  /** The posts come along, but not the agents: each of them has one post in a space. */
  async 'POST /api/v1/teams/copy'(daemon, request) {
    const source = teamOf(daemon, request);
    const assetFolder = textOrUndefined(request.assetFolder) || source.assetFolder;
    await requireAnswer(assetFolder);
    const copy = daemon.teams.create({
      spaceId: source.spaceId,
      title:
        optionalName(request, 'title') ?? source.title + inSystemLanguage({ zh: ' 副本', en: ' (copy)' }),
      description: textOrUndefined(request.description) ?? source.description,
      assetFolder,
      members: source.members.map((member) => ({ ...member, agentId: '', isLead: false })),
    });
    return announced(daemon, copy, 'team.created');
  },

  /** The members keep what they have learned, and the shared folder stays on the disk. */
  async 'POST /api/v1/teams/delete'(daemon, request) {
    const team = teamOf(daemon, request);
    daemon.teams.markDeleted(team);
    // From here on it is deleted, whatever fails: the next start does what is left.
    await removeTeam(daemon, team).catch(console.error);
    daemon.projectEvents.addOfTeam(team, 'team.deleted');
    return { deleted: true, teamId: team.id };
  },

  'POST /api/v1/teams/member/add'(daemon, request) {
    const agent = daemon.agents.require(requiredText(request, 'agentId'));
    const team = daemon.teams.addMember(teamOf(daemon, request), {
      agentId: agent.id,
      title: optionalName(request, 'title') ?? agent.name ?? '',
      description: textOrEmpty(request.description),
    });
    followUp(() => daemon.knowledge.keepRoles());
    return announced(daemon, team, 'team.member.updated');
  },

  /** Whoever has given it work hears that it has left. */
  async 'POST /api/v1/teams/member/remove'(daemon, request) {
    const memberId = requiredText(request, 'memberId');
    const team = daemon.teams.removeMember(teamOf(daemon, request), memberId);
    await daemon.teamSessions.endWork(team, { memberId });
    return announced(daemon, team, 'team.member.updated');
  },

  'POST /api/v1/teams/member/lead'(daemon, request) {
    const team = daemon.teams.setLead(teamOf(daemon, request), requiredText(request, 'memberId'));
    passOnEvents(daemon, team);
    return announced(daemon, team, 'team.member.updated');
  },

  'POST /api/v1/teams/conversation'(daemon, request) {
    const team = teamOf(daemon, request);
    const { sessionId } = daemon.teamSessions.open(team, memberOf(daemon, team, request), team.title);
    return { sessionId };
  },

  'POST /api/v1/teams/message': sendMessage,

  'GET /api/v1/teams/agent_sessions'(daemon, request) {
    const agentId = optionalText(request, 'agentId');
    const sessions = daemon.teamSessions.list(teamOf(daemon, request).id);
    return { sessions: sessions.filter((session) => agentId === null || session.agentId === agentId) };
  },

  /** The agent looks back on its work for the group, in a session of its own. */
  'POST /api/v1/teams/reflect'(daemon, request) {
    const team = teamOf(daemon, request);
    const agent = daemon.agents.require(requiredText(request, 'agentId'));
    const member = team.members.find(({ agentId }) => agentId === agent.id);
    if (!member)
      throw new Refusal('not_found', {
        zh: `该智能体不在项目组中：${agent.id}`,
        en: `The agent is not in the project group: ${agent.id}`,
      });
    const text = teamReflectionInstruction(daemon, team, member);
    // By these Chinese words clients tell an agent's reflections from its other sessions, in any language.
    const title = `每日反思 · ${team.title}`;
    const session = daemon.teamSessions.open(team, member, title, { role: 'reflection' });
    const message = { text, attachmentIds: [] };
    const turn = startTurn(daemon, session, message, modelTargetOf(daemon.providers, agent));
    return { success: true, sessionId: session.sessionId, turnId: turn.id };
  },
};
