import { modelTargetOf } from '../agents/agent_model';
import type { AgentStore } from '../agents/agent_store';
import type { ChatService } from '../chat/chat_service';
import { startTurn, type TurnParts } from '../chat/start_turn';
import { inSystemLanguage } from '../common/language';
import { Refusal } from '../common/refusal';
import { isSameSecret } from '../common/same_secret';
import { readTarget } from '../models/choose_model';
import type { QueueService } from '../queue/queue_service';
import type { SessionRecord } from '../sessions/session_records';
import type { ConnectorStore } from './connector_store';
import type { TeamSessions } from './team_sessions';
import { refuseWhileDisabled, requireLead, type TeamStore } from './team_store';

export interface ConnectorParts extends TurnParts {
  agents: AgentStore;
  chats: ChatService;
  connectors: ConnectorStore;
  queues: QueueService;
  teamSessions: TeamSessions;
  teams: TeamStore;
}

/** The lead's session for a connector, which begins with the connector's first event. */
export function sessionOfConnector(daemon: ConnectorParts, connectorId: string): SessionRecord {
  const connector = daemon.connectors.require(connectorId);
  const team = daemon.teams.require(connector.teamId);
  const lead = requireLead(team);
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

const inWords = (payload: unknown): string =>
  typeof payload === 'string' ? payload : JSON.stringify(payload, null, 2);

/** Notes what came in at a connector's address and, where that wakes the lead, has it read there. */
function receive(daemon: ConnectorParts, connectorId: string, payload: unknown): void {
  const connector = daemon.connectors.require(connectorId);
  if (!connector.enabled)
    throw new Refusal('failed_precondition', { zh: '连接器已停用。', en: 'The connector is switched off.' });
  const summary = inSystemLanguage({ zh: '收到外部调用', en: 'Called from outside' });
  const event = { direction: 'inbound', eventType: 'webhook.received', summary, payload };
  if (!connector.ingressEnabled) {
    daemon.connectors.note(connector, event);
    return;
  }
  refuseWhileDisabled(daemon.teams.require(connector.teamId));
  const session = sessionOfConnector(daemon, connector.id);
  const message = {
    text: `${connector.name}\n\n${inWords(payload)}`,
    attachmentIds: [],
    origin: { originSourceType: 'connector', originSourceId: connector.id } as const,
  };
  const agent = daemon.agents.require(session.projectId);
  const isHeldBack = daemon.queues.state(session).frozen;
  if (isHeldBack || daemon.chats.isBusy(session)) daemon.queues.enqueue(session, message);
  else startTurn(daemon, session, message, modelTargetOf(daemon.providers, agent));
  // Nobody looks there after a failure or a quit: what has waited since then is read now, in its order.
  if (isHeldBack) daemon.queues.resume(session, readTarget({}));
  const trace = { traceSessionId: session.sessionId, traceAgentId: agent.id };
  daemon.connectors.note(connector, { ...event, ...trace });
}

/** Who takes what is sent to the connector; a wrong secret learns nothing, not even whether there is one. */
export function findReceiver(
  daemon: ConnectorParts,
  connectorId: string,
  secret: string,
): (payload: unknown) => void {
  const { webhookSecret } = daemon.connectors.find(connectorId) ?? {};
  if (webhookSecret && isSameSecret(secret, webhookSecret))
    return (payload) => receive(daemon, connectorId, payload);
  throw new Refusal('not_found', { zh: '这个地址不存在。', en: 'There is nothing at this address.' });
}
