import type { JsonRecord } from '../../shared/api/json_record';
import type { Daemon } from '../daemon';
import { chooseModel } from '../models/choose_model';
import type { MethodTable, StreamTable } from '../server/method_table';
import { optionalText, requiredText, textList } from '../server/request_fields';
import { requestedSession } from '../sessions/session_methods';
import type { OrderedPart, StoredMessage } from '../sessions/session_records';
import { newId } from '../state/new_id';
import { readMessage } from './chat_message';

export const chatStreams: StreamTable = {
  StreamChat(daemon, request, open) {
    const session = requestedSession(daemon, request);
    const { sessionId } = session;
    const message = readMessage(request, request.userPrompt, sessionId, daemon.attachments);
    const chosen = chooseModel(daemon, request);
    const requestId = requiredText(request, 'requestId');
    daemon.chats.refuseWhileBusy(session);
    daemon.queues.consume(session, textList(request, 'queueItemIds'));
    daemon.chats.start({ requestId, session, message, chosen, inputMode: 'start' }, open);
  },
};

export const chatMethods: MethodTable = {
  async StopChat(daemon, request) {
    const session = requestedSession(daemon, request);
    const isStopped = await daemon.chats.stop(session, optionalText(request, 'requestId'));
    return { outcome: isStopped ? 'stopped' : 'not_found', stopped: isStopped, success: isStopped };
  },

  /** Into a running turn; without one the message waits behind the queue or starts a turn of its own. */
  SteerChat(daemon, request) {
    const session = requestedSession(daemon, request);
    const message = readMessage(request, request.steerContent, session.sessionId, daemon.attachments);
    const steer = daemon.chats.steer(session, message, optionalText(request, 'source') ?? 'user');
    if (steer) {
      return { success: true, outcome: 'steered', steerId: steer.steerId, sessionId: session.sessionId };
    }
    const steerId = newId('steer');
    if (daemon.queues.hasWaiting(session)) {
      const item = { ...message, degradedFromSteer: true, sourceSteerId: steerId };
      const { queueItemId } = daemon.queues.enqueue(session, item);
      return {
        success: true,
        outcome: 'degraded_queued',
        steerId,
        queueItemId,
        sessionId: session.sessionId,
      };
    }
    const chosen = chooseModel(daemon, request);
    const requestId = newId('req');
    const turn = daemon.chats.start({ requestId, session, message, chosen, inputMode: 'start' }, null);
    return {
      success: true,
      outcome: 'degraded_new_turn',
      steerId,
      turnId: turn.id,
      sessionId: session.sessionId,
    };
  },

  GetCurrentTurnContext: (daemon, request) => captureTurnContext(daemon, request) ?? { snapshot: null },

  GetTeamActivity(daemon, request) {
    const session = requestedSession(daemon, request);
    const latest = daemon.chats.latestTurn(session);
    return {
      sessionId: session.sessionId,
      projectId: session.projectId,
      running: latest?.isRunning ?? false,
      turnId: latest?.isRunning ? latest.turn.id : null,
      members: [],
    };
  },
};

type ToolPart = Extract<OrderedPart, { type: 'tool' }>;

function contextMessages(message: StoredMessage): object[] {
  const calls = (message.orderedParts ?? []).filter((part): part is ToolPart => part.type === 'tool');
  const toolCalls = calls.map(({ callId, name, argumentsJson }) => ({
    id: callId,
    name,
    arguments: argumentsJson,
  }));
  const results = calls.map(({ callId, name, resultText }) => ({
    role: 'tool',
    name,
    toolCallId: callId,
    content: resultText ?? '',
  }));
  return [{ id: message.id, role: message.role, content: message.content, toolCalls }, ...results];
}

/** What a model would have been given for the session's latest turn. */
function captureTurnContext(daemon: Daemon, request: JsonRecord): object | null {
  const session = requestedSession(daemon, request);
  const latest = daemon.chats.latestTurn(session);
  if (!latest) return null;
  const { turn, isRunning } = latest;
  const { providerInstanceId, modelId, wireProtocol } = turn.model;
  const spoken = daemon.sessions.history(session).messages.filter(({ role }) => role !== 'system');
  const instructions = 'You are the scripted agent of the stand-in daemon.';
  return {
    sessionId: session.sessionId,
    turnId: turn.id,
    stepIndex: turn.stepIndex,
    status: isRunning ? 'running' : 'completed',
    model: { providerInstanceId, modelId, protocol: wireProtocol },
    capturedAt: new Date(turn.startedAtUnixMs).toISOString(),
    truncated: false,
    messages: [{ id: 'system', role: 'system', content: instructions }, ...spoken.flatMap(contextMessages)],
    tools: [],
    options: { maxOutputTokens: turn.model.maxOutputTokens },
  };
}
