/*
 * Describes what the model of a session's latest turn was given, as one plain object. The context
 * that the turn has kept comes first; where it has kept none, the stored history is converted
 * instead, and a fixed instruction stands in front of it.
 */
import type { JsonRecord } from '../../shared/api/json_record';
import { requestedSession } from '../sessions/session_methods';
import type { StoredMessage } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';
import type { ToolPart } from './agent_actions';
import type { ChatService } from './chat_service';

interface Parts {
  chats: ChatService;
  sessions: SessionStore;
}

function contextMessages(message: StoredMessage): object[] {
  // The type guard narrows the parts to tool calls, so that the call's own fields can be read
  // below.
  const calls = (message.orderedParts ?? []).filter((part): part is ToolPart => part.type === 'tool');
  const toolCalls = calls.map(({ callId, name, argumentsJson }) => ({
    id: callId,
    name,
    arguments: argumentsJson,
  }));
  // Results follow the message that made the calls, tied to them by `toolCallId`: a message with
  // two calls becomes three entries. A call without a result yet gets empty content.
  const results = calls.map(({ callId, name, resultText }) => ({
    role: 'tool',
    name,
    toolCallId: callId,
    content: resultText ?? '',
  }));
  return [{ id: message.id, role: message.role, content: message.content, toolCalls }, ...results];
}

/** The prompt of the session's latest turn, or the one that a script would have been given. */
export function captureTurnContext(daemon: Parts, request: JsonRecord): object | null {
  const session = requestedSession(daemon, request);
  const latest = daemon.chats.latestTurn(session);
  if (!latest) return null;
  // `isRunning` alone decides the status below, so a turn that has failed or was stopped reads as
  // completed too.
  const { turn, isRunning } = latest;
  const { providerInstanceId, modelId, wireProtocol } = turn.model;
  // System messages, such as the ends of background tasks, are no part of the conversation; the
  // only system entry is the one put in front below.
  const spoken = daemon.sessions.history(session).messages.filter(({ role }) => role !== 'system');
  const { sent } = turn;
  const instructions = sent?.instructions ?? 'You are the scripted agent of the stand-in daemon.';
  const messages = sent?.messages ?? spoken.flatMap(contextMessages);
  return {
    sessionId: session.sessionId,
    turnId: turn.id,
    stepIndex: turn.stepIndex,
    status: isRunning ? 'running' : 'completed',
    model: { providerInstanceId, modelId, protocol: wireProtocol },
    capturedAt: new Date(turn.startedAtUnixMs).toISOString(),
    truncated: false,
    messages: [{ id: 'system', role: 'system', content: instructions }, ...messages],
    tools: (sent?.functions ?? []).map(({ name, description }) => ({ name, description })),
    options: { maxOutputTokens: turn.model.maxOutputTokens },
  };
}
