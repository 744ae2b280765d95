import { messageOf } from '../../shared/api/failure';
import { textOf } from '../../shared/api/json_record';
import { modelTargetOf } from '../agents/agent_model';
import type { AgentStore } from '../agents/agent_store';
import { startTurn, type TurnParts } from '../chat/start_turn';
import { inSystemLanguage, type Wording } from '../common/language';
import { Refusal } from '../common/refusal';
import { isSameSecret } from '../common/same_secret';
import { readTarget } from '../models/choose_model';
import type { QueueService } from '../queue/queue_service';
import type { SessionRecord } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';
import { followUp } from '../state/follow_up';
import { type ConnectorStore, isListening, type StoredConnector } from './connector_store';
import type { TeamSessions } from './team_sessions';
import { refuseWhileDisabled, requireLead, type StoredTeam, type TeamStore } from './team_store';

export interface ConnectorParts extends TurnParts {
  agents: AgentStore;
  connectors: ConnectorStore;
  queues: QueueService;
  sessions: SessionStore;
  teamSessions: TeamSessions;
  teams: TeamStore;
}

/** Each may cost a call of a model. */
const MOST_CALLS_A_MINUTE = 60;
const MOST_WAITING = 100;
/** Every change of a queue writes down all that waits. */
const MOST_WAITING_CHARACTERS = 4 * 1024 * 1024;

const CALLED = { zh: '收到外部调用', en: 'Called from outside' };
const PASSED_OVER = {
  zh: '收到外部调用，其中没有过滤键',
  en: 'Called from outside, without the filter key',
};
const CUT_OFF = {
  zh: '你正在处理上一个事件时，应用退出了。请只完成其中尚未完成的部分。已经交给成员的工作可能已经完成：再次交办之前，请先询问对方。',
  en: 'The application was quit while you were at the event before this. Do only what is left of it. What you had given to members may be done: ask them before you give it to them again.',
};

/** The lead's session for a connector, which begins with the connector's first event. */
export function sessionOfConnector(daemon: ConnectorParts, connectorId: string): SessionRecord {
  const connector = daemon.connectors.require(connectorId);
  const team = daemon.teams.require(connector.teamId);
  return daemon.teamSessions.outsideConversationOf(team, requireLead(team), connector);
}

const inWords = (payload: unknown): string =>
  typeof payload === 'string' ? payload : JSON.stringify(payload, null, 2);

/** Whether the event holds the filter key, as a name or in a text. */
function isWanted({ scopeConfig }: StoredConnector, payload: unknown): boolean {
  const key = textOf(scopeConfig, 'filterKey').trim().toLowerCase();
  return inWords(payload).toLowerCase().includes(key);
}

/** Refuses what comes for the lead too often. */
function refuseFlood({ connectors }: ConnectorParts, connector: StoredConnector): void {
  const excess = connectors.countCall(connector.id) - MOST_CALLS_A_MINUTE;
  if (excess <= 0) return;
  const summary = inSystemLanguage({
    zh: `调用过于频繁，一分钟内有 ${excess} 次未接收。`,
    en: `Too many calls within a minute. Not taken: ${excess}.`,
  });
  followUp(() =>
    connectors.noteExcess(connector, { direction: 'inbound', eventType: 'webhook.refused', summary }),
  );
  throw new Refusal('unavailable', {
    zh: '调用过于频繁，请稍后再试。',
    en: 'Too many calls; try again later.',
  });
}

/** Has the lead read what came in, after all that came before it. */
function wakeLead(daemon: ConnectorParts, connector: StoredConnector, payload: unknown): SessionRecord {
  const { agents, chats, providers, queues } = daemon;
  refuseWhileDisabled(daemon.teams.require(connector.teamId));
  const session = sessionOfConnector(daemon, connector.id);
  const text = `${connector.name}\n\n${inWords(payload)}`;
  const origin = { originSourceType: 'connector', originSourceId: connector.id } as const;
  const message = { text, attachmentIds: [], origin };
  const { frozen, items } = queues.state(session);
  // Nobody looks there after a failure: what has waited since then is read now.
  if (frozen) queues.resume(session, readTarget({}));
  if (items.length === 0 && !chats.isBusy(session)) {
    startTurn(daemon, session, message, modelTargetOf(providers, agents.require(session.projectId)));
    return session;
  }
  const characters = items.reduce((sum, { content }) => sum + content.length, text.length);
  if (items.length >= MOST_WAITING || characters > MOST_WAITING_CHARACTERS) {
    throw new Refusal('unavailable', {
      zh: '等待处理的事件过多，请稍后再试。',
      en: 'Too many events are waiting; try again later.',
    });
  }
  queues.enqueue(session, message);
  return session;
}

/** Notes what came in at a connector's address and, where that wakes the lead, has it read there. */
function receive(daemon: ConnectorParts, connectorId: string, payload: unknown): void {
  const connector = daemon.connectors.require(connectorId);
  const isForLead = isListening(connector) && isWanted(connector, payload);
  if (isForLead) refuseFlood(daemon, connector);
  const note = (eventType: string, summary: Wording, trace = {}) => {
    const text = inSystemLanguage(summary);
    const event = { direction: 'inbound', eventType, summary: text, payload, ...trace };
    daemon.connectors.note(connector, event, !isForLead);
  };
  try {
    if (!connector.enabled)
      throw new Refusal('failed_precondition', {
        zh: '连接器已停用。',
        en: 'The connector is switched off.',
      });
    if (isForLead) {
      const { sessionId, projectId } = wakeLead(daemon, connector, payload);
      const trace = { traceSessionId: sessionId, traceAgentId: projectId };
      // The lead has it: whoever heard of a failure now would send it again.
      followUp(() => note('webhook.received', CALLED, trace));
    } else note('webhook.received', connector.ingressEnabled ? PASSED_OVER : CALLED);
  } catch (error) {
    const reason = messageOf(error);
    followUp(() => note('webhook.refused', { zh: `未能接收：${reason}`, en: `Not taken: ${reason}` }));
    throw error;
  }
}

/** The ending that the user has given to the connector's address, as callers send it. */
export function pathOfConnector({ scopeConfig }: StoredConnector): string {
  const path = textOf(scopeConfig, 'webhookPath').trim().replace(/^\/+/, '');
  return path && new URL(`http://localhost/${path}`).pathname;
}

/** Who takes what is sent to the connector; a wrong secret learns nothing, not even whether there is one. */
export function findReceiver(
  daemon: ConnectorParts,
  connectorId: string,
  secret: string,
  path: string,
): (payload: unknown) => void {
  const connector = daemon.connectors.find(connectorId);
  if (connector?.webhookSecret && isSameSecret(secret, connector.webhookSecret)) {
    // Callers that know the address from before it had a path go on using it.
    if (path === '' || path === pathOfConnector(connector))
      return (payload) => receive(daemon, connectorId, payload);
  }
  throw new Refusal('not_found', { zh: '这个地址不存在。', en: 'There is nothing at this address.' });
}

/** Gives the present lead the events that a former one has not come to, before any new ones. */
export function passOnEvents(daemon: ConnectorParts, team: StoredTeam): void {
  const { connectors, queues, teamSessions } = daemon;
  for (const { id } of connectors.list(team.id)) {
    for (const former of teamSessions.sessionsOf(team, { originSourceId: id })) {
      for (const { queueItemId, content: text, origin, status } of queues.state(former).items) {
        if (!origin || status !== 'pending') continue;
        followUp(() => {
          const session = sessionOfConnector(daemon, id);
          if (session.sessionId === former.sessionId) return;
          queues.enqueue(session, { text, attachmentIds: [], origin });
          queues.cancel(former, queueItemId);
        });
      }
    }
  }
}

/** For the end of the daemon: before anything else, the leads go on with the events that they are at. */
export function keepCutOffEvents({ chats, connectors, queues }: ConnectorParts): void {
  for (const { session, origin, signal } of chats.running()) {
    const connector = connectors.find(origin?.originSourceId ?? '');
    if (!connector || signal.aborted) continue;
    followUp(() => {
      const text = `${connector.name}\n\n${inSystemLanguage(CUT_OFF)}`;
      const { queueItemId } = queues.enqueue(session, { text, attachmentIds: [], origin });
      queues.reorder(session, [queueItemId]);
    });
  }
}

/** Has the leads read what was taken and not come to, as when the daemon has ended or the group was switched off. */
export function readLeftEvents(daemon: ConnectorParts): void {
  for (const { sessionId, items } of daemon.queues.held()) {
    const origin = items.find((item) => item.origin?.originSourceType === 'connector')?.origin;
    const connector = daemon.connectors.find(origin?.originSourceId ?? '');
    const session = daemon.sessions.find(sessionId);
    if (!session || !connector || !isListening(connector)) continue;
    if (daemon.teams.find(connector.teamId)?.enabled)
      followUp(() => daemon.queues.resume(session, readTarget({})));
  }
}

/** A connector that is switched off ends its turn, and the events that it has taken wait. */
export async function followSwitch(
  daemon: ConnectorParts,
  connector: StoredConnector,
  before?: StoredConnector,
): Promise<void> {
  if (isListening(connector)) return readLeftEvents(daemon);
  if (!before || !isListening(before)) return;
  const owner = [{ id: connector.teamId }, { originSourceId: connector.id }] as const;
  await daemon.teamSessions.stopWork(...owner);
  for (const session of daemon.teamSessions.sessionsOf(...owner)) daemon.queues.hold(session);
}
