import type { WithEveryMember } from '../../shared/api/every_member';
import { type JsonRecord, recordOf } from '../../shared/api/json_record';
import type {
  ConnectorCapability,
  TeamConnectorInput,
  TeamScheduleInput,
} from '../../shared/api/team_records';
import { modelTargetOf } from '../agents/agent_model';
import type { AgentStore } from '../agents/agent_store';
import type { ChatService } from '../chat/chat_service';
import { startTurn, type TurnParts } from '../chat/start_turn';
import { inSystemLanguage } from '../common/language';
import { Refusal } from '../common/refusal';
import { optionalText, requestedCount, requiredText, textList } from '../common/request_fields';
import type { QueueService } from '../queue/queue_service';
import type { SessionRecord } from '../sessions/session_records';
import type { RecordRouteTable } from '../wire/method_table';
import type { ConnectorStore } from './connector_store';
import type { ScheduleService } from './schedule_service';
import { teamOf } from './team_routes';
import type { TeamSessions } from './team_sessions';
import { refuseWhileDisabled, type TeamStore } from './team_store';

interface Parts extends TurnParts {
  agents: AgentStore;
  chats: ChatService;
  connectors: ConnectorStore;
  queues: QueueService;
  schedules: ScheduleService;
  teamSessions: TeamSessions;
  teams: TeamStore;
}

const scheduleOf = (daemon: Parts, request: JsonRecord) =>
  daemon.schedules.require(requiredText(request, 'teamId'), requiredText(request, 'scheduleId'));
const connectorOf = (daemon: Parts, request: JsonRecord) =>
  daemon.connectors.require(requiredText(request, 'connectorId'), requiredText(request, 'teamId'));

function readConnector(request: JsonRecord): WithEveryMember<TeamConnectorInput> {
  const capabilities = textList(request, 'capabilities');
  const known: ConnectorCapability[] = ['tools', 'ingress', 'reply'];
  return {
    id: optionalText(request, 'id') ?? undefined,
    teamId: requiredText(request, 'teamId'),
    pluginId: requiredText(request, 'pluginId'),
    name: requiredText(request, 'name'),
    scopeConfig: recordOf(request.scopeConfig),
    enabled: request.enabled !== false,
    ingressEnabled: request.ingressEnabled === true,
    capabilities: known.filter((capability) => capabilities.includes(capability)),
    identityId: optionalText(request, 'identityId'),
  };
}

/** The lead's session for a connector, which begins with the connector's first event. */
function sessionOfConnector(daemon: Parts, connectorId: string): SessionRecord {
  const connector = daemon.connectors.require(connectorId);
  const team = daemon.teams.require(connector.teamId);
  const lead = team.members.find(({ isLead }) => isLead);
  if (!lead)
    throw new Refusal('failed_precondition', {
      zh: '项目组还没有主理人。',
      en: 'The project group has no lead.',
    });
  return (
    daemon.teamSessions.findByOrigin(team, lead, connectorId) ??
    daemon.teamSessions.open(team, lead, connector.name, {
      role: 'topic',
      parentSessionId: `connector:${connectorId}`,
      originSourceType: 'connector',
      originSourceId: connectorId,
    })
  );
}

export const teamJobRoutes: RecordRouteTable<Parts> = {
  'GET /api/v1/teams/schedules': (daemon, request) => ({
    schedules: daemon.schedules.list(teamOf(daemon, request).id),
  }),

  'POST /api/v1/teams/schedules/upsert'(daemon, request) {
    const schedule: WithEveryMember<TeamScheduleInput> = {
      id: optionalText(request, 'id') ?? undefined,
      teamId: teamOf(daemon, request).id,
      name: requiredText(request, 'name'),
      scheduleExpr: requiredText(request, 'scheduleExpr'),
      timezone: requiredText(request, 'timezone'),
      promptTemplate: requiredText(request, 'promptTemplate'),
      enabled: request.enabled !== false,
    };
    return { schedule: daemon.schedules.save(schedule) };
  },

  'POST /api/v1/teams/schedules/remove'(daemon, request) {
    daemon.schedules.remove(scheduleOf(daemon, request));
    return { ok: true };
  },

  'POST /api/v1/teams/schedules/trigger': (daemon, request) => ({
    run: daemon.schedules.run(scheduleOf(daemon, request), 'manual'),
  }),

  'GET /api/v1/teams/schedules/runs': (daemon, request) => ({
    runs: daemon.schedules.runsOf(scheduleOf(daemon, request)).slice(0, requestedCount(request)),
  }),

  'GET /api/v1/teams/connectors': (daemon, request) => ({
    connectors: daemon.connectors.list(teamOf(daemon, request).id),
  }),

  'POST /api/v1/teams/connectors/upsert'(daemon, request) {
    teamOf(daemon, request);
    return { connector: daemon.connectors.save(readConnector(request)) };
  },

  'POST /api/v1/teams/connectors/remove'(daemon, request) {
    daemon.connectors.remove(connectorOf(daemon, request));
    return { ok: true };
  },

  'POST /api/v1/teams/connectors/session'(daemon, request) {
    const { id, teamId } = connectorOf(daemon, request);
    const { sessionId } = sessionOfConnector(daemon, id);
    const sessions = daemon.teamSessions.list(teamId);
    return { session: sessions.find((session) => session.sessionId === sessionId) };
  },

  'GET /api/v1/teams/connectors/events': (daemon, request) => ({
    events: daemon.connectors.eventsOf(connectorOf(daemon, request)).slice(0, requestedCount(request)),
  }),

  /** Takes calls only with the daemon's token, like every other endpoint, and whatever the plugin. */
  'POST /api/v1/teams/connectors/:connectorId/webhook'(daemon, { connectorId, ...payload }) {
    const connector = daemon.connectors.require(String(connectorId));
    if (!connector.enabled)
      throw new Refusal('failed_precondition', {
        zh: '连接器已停用。',
        en: 'The connector is switched off.',
      });
    const summary = inSystemLanguage({ zh: '收到外部调用', en: 'Called from outside' });
    const event = { direction: 'inbound', eventType: 'webhook.received', summary, payload };
    if (!connector.ingressEnabled) return { event: daemon.connectors.note(connector, event) };
    refuseWhileDisabled(daemon.teams.require(connector.teamId));
    const session = sessionOfConnector(daemon, connector.id);
    const message = {
      text: `${connector.name}\n\n${JSON.stringify(payload, null, 2)}`,
      attachmentIds: [],
      origin: { originSourceType: 'connector', originSourceId: connector.id } as const,
    };
    const agent = daemon.agents.require(session.projectId);
    if (daemon.chats.isBusy(session)) daemon.queues.enqueue(session, message);
    else startTurn(daemon, session, message, modelTargetOf(daemon.providers, agent));
    const trace = { traceSessionId: session.sessionId, traceAgentId: agent.id };
    return { event: daemon.connectors.note(connector, { ...event, ...trace }) };
  },
};
