/*
 * Turns each envelope of a chat stream into the next list of messages, then notes on a streaming
 * answer what it is waiting for. An event is normalized, packed into a Scene and sent by its type
 * to a helper that works on the message named by the scene's assistantId. The window's own answer
 * is expected to be there; that of a relayed turn is begun by its first event. Order matters: task
 * news and events of helpers are sorted out before an answer is created or given its turn.
 */
import {
  type ChatStreamEnvelope,
  normalizeAgUiStreamEvent,
  RELAYED_REQUEST_PREFIX,
} from '../../../shared/api/sessions/types';
import { type ChatMessage, makeMessagePart } from '../../messages/records/chat_message';
import { appendStreamingDelta, changeEach } from '../../messages/records/message_parts';
import {
  changeAt,
  indexOfMessage,
  isoTimeOr,
  latestServing,
  type Scene,
  servingOf,
} from '../../messages/stream/scene';
import { takeSteer } from '../../messages/stream/steer_event';
import { isTaskEvent } from '../../messages/stream/stream_message';
import {
  noticeCompaction,
  noticeGroupFallback,
  noticeModelFallback,
} from '../../messages/stream/system_notices';
import { applyTaskEvent } from '../../messages/stream/task_events';
import { finishTool, requestApproval, startTool } from '../../messages/stream/tool_events';
import type { FormatMessage } from '../../texts/message_formatter';
import { endAnswer, failAnswer, isOfAnswer, segmentPrefix } from './answer_end';

type Messages = readonly ChatMessage[];

/** What an answer without content is doing, by the event that came last. */
const ASSISTANT_PENDING_PHASES: ReadonlyMap<string, ChatMessage['pendingPhase']> = new Map([
  ['step_dispatched', 'thinking'],
  ['thinking_delta', 'thinking'],
  ['tool_result', 'thinking'],
  ['turn_steered', 'thinking'],
  ['text_delta', 'generating'],
  ['tool_executing', 'tool'],
]);

/** Names by which some streams tell the same. */
const EVENT_ALIASES: ReadonlyMap<string, string> = new Map([
  ['thought_delta', 'thinking_delta'],
  ['tool_started', 'tool_executing'],
  ['tool_completed', 'tool_result'],
  ['chat_stream_delta', 'text_delta'],
  ['chat_stream_done', 'turn_completed'],
  ['chat_stream_error', 'turn_failed'],
  ['error', 'turn_failed'],
]);

/**
 * Other types pass through as they are, while `tool_started` becomes `tool_executing`. The phase
 * table and the switch in applyTurnEvent know only the resulting names.
 */
export const turnEventType = ({ eventType }: { eventType: string }): string =>
  EVENT_ALIASES.get(eventType) ?? eventType;

const isRelayed = (requestOrMessageId: string): boolean =>
  requestOrMessageId.startsWith(RELAYED_REQUEST_PREFIX);

/** The message into which an event's turn is written: the window's own answer, or that of a relayed turn. */
export function targetMessageId(envelope: ChatStreamEnvelope, assistantId: string): string {
  // A relayed event without a turn falls back to `assistantId`. Session `s` and turn `t` give
  // `team:s:t`, so later events of the turn find the same message.
  const turnId = envelope.type === 'event' && isRelayed(envelope.requestId) ? envelope.event.turnId : '';
  return turnId ? `${RELAYED_REQUEST_PREFIX}${envelope.sessionId}:${turnId}` : assistantId;
}

/**
 * The assistant's conversation after an envelope of its stream. `assistantId` names the answer to the window's own
 * request; relayed events have none.
 */
export function applyAssistantStreamEventWithPhase(
  messages: Messages,
  assistantId: string,
  envelope: ChatStreamEnvelope,
  t: FormatMessage,
): Messages {
  // The event goes first: it may begin a relayed answer, or pass the answer's id to a new message
  // after a steer, and the phase belongs on the message that has the id then.
  const next = applyAssistantStreamEvent(messages, assistantId, envelope, t);
  if (envelope.type !== 'event') return next;
  const { toolName = null } = envelope.event;
  const pendingPhase = ASSISTANT_PENDING_PHASES.get(turnEventType(envelope.event)) ?? 'generic';
  const pendingToolName = pendingPhase === 'tool' ? toolName : null;
  // An answer that is over keeps its last phase. When nothing differs the same object is returned,
  // since many deltas in a row bring the same phase.
  return changeAt(next, indexOfMessage(next, targetMessageId(envelope, assistantId)), (message) =>
    message.status !== 'streaming' ||
    (message.pendingPhase === pendingPhase && message.pendingToolName === pendingToolName)
      ? message
      : { ...message, pendingPhase, pendingToolName },
  );
}

function applyAssistantStreamEvent(
  messages: Messages,
  assistantId: string,
  envelope: ChatStreamEnvelope,
  t: FormatMessage,
): Messages {
  switch (envelope.type) {
    case 'event':
      break;
    case 'completed':
      return endAnswer(messages, assistantId, 'complete');
    case 'cancelled':
      return endAnswer(messages, assistantId, 'cancel_or_error');
    case 'error':
      return failAnswer(messages, assistantId, 'STREAM_ERROR', envelope.error || 'Assistant stream error', t);
    default:
      return messages;
  }

  const event = normalizeAgUiStreamEvent(envelope.event);
  const targetId = targetMessageId(envelope, assistantId);
  const scene: Scene = {
    messages,
    assistantId: targetId,
    event,
    sessionId: envelope.sessionId,
    requestId: envelope.requestId,
    historyKey: '',
    errorText: null,
    t,
  };
  // Comes before the checks below, so news of a task counts even with a memberId and does not
  // reach withRelayedAnswer.
  if (isTaskEvent(event.eventType)) return addTaskNews(scene);
  // What a helper of the agent says is for the agent.
  if (event.memberId) return messages;
  if (event.eventType === 'steer_pending' || event.eventType === 'steer_pending_cleared') return messages;
  if (!isRelayed(envelope.requestId)) return applyTurnEvent({ ...scene, messages: withTurnId(scene) });
  // Otherwise the same words would appear twice, once in the streaming answer and once under the
  // relayed id.
  if (event.turnId && isShownByOtherAnswer(messages, event.turnId)) return messages;
  return applyTurnEvent({ ...scene, messages: withRelayedAnswer(scene) });
}

function applyTurnEvent(scene: Scene): Messages {
  const { messages, assistantId, event, t } = scene;
  switch (turnEventType(event)) {
    case 'thinking_delta':
      // A thinking event may bring its words in either field; an empty thinkingDelta gives way to
      // textDelta.
      return addDelta(scene, 'reasoning', event.thinkingDelta || event.textDelta);
    case 'text_delta':
      return addDelta(scene, 'text', event.textDelta);
    case 'turn_steered':
      return splitAnswer(scene);
    case 'turn_suspended_for_approval':
      return requestApproval(atCall(scene));
    case 'tool_executing':
      return startTool(atCall(scene));
    case 'tool_result':
      return addToolResult(atCall(scene));
    case 'turn_completed':
      return endAnswer(messages, assistantId, 'complete');
    case 'turn_failed':
      return failAnswer(messages, assistantId, 'TURN_FAILED', event.toolResult ?? '', t);
    case 'context_compacted':
      return noticeCompaction(scene);
    case 'model_fallback':
      return noticeModelFallback(scene);
    case 'group_fallback_applied':
      return noticeGroupFallback(scene);
    default:
      return messages;
  }
}

/** News of a background task; of the notice about its end there is only one. */
function addTaskNews(scene: Scene): Messages {
  // A repeat shows when the last message is a new object whose id was in the list before. If event
  // `e` comes twice, the second result is dropped whole. Comparing objects keeps an old notice
  // that is still last from counting as its own repeat.
  const next = applyTaskEvent(scene);
  const notice = next.at(-1);
  const isRepeated =
    notice?.role === 'system' &&
    scene.messages.some((message) => message !== notice && message.id === notice.id);
  return isRepeated ? scene.messages : next;
}

/** The window's own stream, or the stored draft of its answer, already shows the turn. */
const isShownByOtherAnswer = (messages: Messages, turnId: string): boolean =>
  messages.some(
    (message) =>
      message.role === 'assistant' &&
      message.status === 'streaming' &&
      !isRelayed(message.id) &&
      (!message.turnId || message.turnId === turnId),
  );

/** The first event tells the question and its answer which turn they are. */
function withTurnId({ messages, assistantId, event, requestId }: Scene): Messages {
  const answer = messages[indexOfMessage(messages, assistantId)];
  if (!answer || !event.turnId || answer.turnId === event.turnId) return messages;
  // The answer takes the event's turn even if it had another; other messages of the request take
  // it only when they have none.
  return changeEach(messages, (message) =>
    message === answer || (message.requestId === requestId && !message.turnId)
      ? { ...message, turnId: event.turnId }
      : message,
  );
}

/**
 * A `turn_failed` of an unknown turn still begins an answer, so that its error has a place to
 * stand.
 */
function withRelayedAnswer({ messages, assistantId, event, sessionId, requestId }: Scene): Messages {
  // The end of a turn that was never seen leaves nothing to show.
  if (
    !event.turnId ||
    turnEventType(event) === 'turn_completed' ||
    indexOfMessage(messages, assistantId) >= 0
  )
    return messages;
  const answer: ChatMessage = {
    id: assistantId,
    role: 'assistant',
    parts: [],
    createdAt: isoTimeOr(event.timestampUnixMs),
    status: 'streaming',
    sessionId,
    requestId,
    turnId: event.turnId,
    pendingStartedAtUnixMs: event.timestampUnixMs || Date.now(),
  };
  return [...messages, answer];
}

function addDelta(scene: Scene, type: 'reasoning' | 'text', delta?: string | null): Messages {
  const { messages, assistantId, event } = scene;
  if (!delta) return messages;
  // After a steer the answer's id belongs to a new message, so its parts need ids other than those
  // in the closed segments: behind two of them, text goes to `p_txt_a_r_s2`.
  const segments = messages.filter(({ id }) => id.startsWith(segmentPrefix(assistantId))).length;
  const suffix = segments > 0 ? `_s${segments}` : '';
  // Thinking gets an id for each step, text one that does not depend on the step.
  const id = type === 'text' ? `p_txt_${assistantId}` : `p_thk_${assistantId}_${event.stepIndex || 0}`;
  return changeAt(messages, indexOfMessage(messages, assistantId), (message) => ({
    ...message,
    ...latestServing(event, message),
    parts: appendStreamingDelta(message.parts, type, id + suffix, delta, servingOf(event)),
  }));
}

/** The scene with the segment of the answer that holds the event's call: a steer may have closed it meanwhile. */
function atCall(scene: Scene): Scene {
  const { messages, assistantId, event } = scene;
  // Searches the answer and its closed segments from the end. If call `c` began before a steer at
  // ordinal 3, its result goes to `a_r_seg_3` and not to the present `a_r`.
  const holder = messages.findLast(
    (message) =>
      isOfAnswer(message, assistantId) && message.parts.some(({ callId }) => callId === event.callId),
  );
  // Without a callId the search also matches parts that have none, so what it found is then
  // ignored.
  return event.callId && holder ? { ...scene, assistantId: holder.id } : scene;
}

/** The result of a call that the stream never opened stands by itself. */
function addToolResult(scene: Scene): Messages {
  const { messages, assistantId, event } = scene;
  const { callId, toolName, isError } = event;
  const answer = messages[indexOfMessage(messages, assistantId)];
  if (callId && answer?.parts.some((part) => part.callId === callId)) return finishTool(scene);
  const result = makeMessagePart({
    id: `p_tr_${callId || Date.now()}`,
    type: 'tool-result',
    callId: callId || undefined,
    name: toolName || 'tool',
    resultText: event.toolResult ?? '',
    isError: isError === true,
    state: isError ? 'error' : 'success',
  });
  return changeAt(messages, indexOfMessage(messages, assistantId), (message) => ({
    ...message,
    parts: [...message.parts, result],
  }));
}

/** The request names its answer, so the id stays with the part that goes on and the closed one gets another. */
function splitAnswer(scene: Scene): Messages {
  const { assistantId, event } = scene;
  const { messages, nextAssistantMessageId } = takeSteer(scene);
  // Without a next answer there is nothing to rename, and the answer keeps its id, as with a steer
  // before the first word.
  if (!nextAssistantMessageId) return messages;
  // Both ids change in a single pass, so `a_r` never stands for two messages. At ordinal 3 the old
  // message becomes `a_r_seg_3` and the one behind the steer becomes `a_r`, which further events
  // of the request still address.
  return changeEach(messages, (message) => {
    if (message.id === assistantId) return { ...message, id: segmentPrefix(assistantId) + event.ordinal };
    return message.id === nextAssistantMessageId ? { ...message, id: assistantId } : message;
  });
}
