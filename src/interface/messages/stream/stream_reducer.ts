import { type AgUiStreamEvent, normalizeAgUiStreamEvent } from '../../../shared/api/sessions/types';
import { extractOriginSource } from '../executions/origin_source';
import { formatChatErrorText } from '../records/chat_errors';
import type { ChatMessage } from '../records/chat_message';
import { addReasoning, addText, closeText, noteServingModel, startStep } from './answer_events';
import { changeAt, indexOfMessage, type Scene } from './scene';
import { takeSteer } from './steer_event';
import { isTaskEvent, type StreamMessage, toEnvelope } from './stream_message';
import { type StreamSeqTracker, trackEvent } from './stream_seq_tracker';
import {
  keyAsText,
  RUNNING,
  type StreamReduceOptions,
  type StreamTerminalState,
  TURN_ENDED,
} from './stream_terminal_state';
import { noticeCompaction, noticeGroupFallback, noticeModelFallback } from './system_notices';
import { applyTaskEvent } from './task_events';
import { finishTool, requestApproval, startTool } from './tool_events';
import { completeTurn, endStream, failTurn } from './turn_end_events';

export interface StreamReduceResult extends StreamTerminalState {
  /** The given list itself when nothing changed; in a new one, unchanged messages are the same records. */
  nextMessages: readonly ChatMessage[];
  /** After a steer: the message in which the answer goes on. */
  nextAssistantMessageId?: string;
  /** The message belonged elsewhere, or was seen before. */
  seqIgnored?: boolean;
  /** Text was dropped because something before it is missing. */
  hasGap?: boolean;
  desynced?: boolean;
  /** The tracker for the next call. */
  updatedSeqTracker?: StreamSeqTracker;
}

const isForeign = (own?: string | null, other?: string | null) => Boolean(own && other && own !== other);

/**
 * The conversation after a message of its stream. `terminalState` is what `getStreamTerminalState` said of the
 * same message.
 */
export function applyChatStreamEvent(
  messages: readonly ChatMessage[],
  assistantId: string,
  message: StreamMessage,
  options: StreamReduceOptions,
  terminalState: StreamTerminalState,
): StreamReduceResult {
  const envelope = toEnvelope(message, assistantId);
  if (
    isForeign(options.targetSessionId, envelope.sessionId) ||
    isForeign(options.requestId, envelope.requestId)
  ) {
    return { nextMessages: messages, ...RUNNING, seqIgnored: true };
  }
  if (envelope.type === 'event') {
    const event = normalizeAgUiStreamEvent(envelope.event);
    return applyEvent(messages, assistantId, { ...envelope, event }, options, terminalState);
  }
  const tracking = options.seqTracker ? { updatedSeqTracker: options.seqTracker } : {};
  if (envelope.type === 'todo_updated') return { nextMessages: messages, ...terminalState, ...tracking };

  const { t = keyAsText, turnCompletedReceived } = options;
  let { errorText } = terminalState;
  if (envelope.type === 'error') errorText ??= formatChatErrorText(envelope.error, t);
  else errorText = turnCompletedReceived ? null : (errorText ?? t('chat.incompleteStreamError'));
  return {
    // What happens to a stream after its turn no longer concerns the answer.
    nextMessages:
      envelope.type === 'error' && turnCompletedReceived
        ? endStream(messages, assistantId, 'completed', null)
        : endStream(messages, assistantId, envelope.type, errorText),
    isTerminal: true,
    errorText,
    isTurnCompleted: false,
    ...tracking,
  };
}

interface EventEnvelope {
  requestId: string;
  sessionId: string;
  event: AgUiStreamEvent;
}

function applyEvent(
  messages: readonly ChatMessage[],
  assistantId: string,
  { event, sessionId, requestId }: EventEnvelope,
  options: StreamReduceOptions,
  terminalState: StreamTerminalState,
): StreamReduceResult {
  let tracking: Pick<StreamReduceResult, 'updatedSeqTracker'> = {};
  if (options.seqTracker) {
    const { tracker, verdict } = trackEvent(options.seqTracker, event, {
      sessionId: sessionId || event.sessionId || options.seqTracker.sessionId,
      requestId: options.requestId || requestId,
    });
    tracking = { updatedSeqTracker: tracker };
    const { isTerminal } = tracker;
    if (verdict === 'gap')
      return { nextMessages: messages, ...RUNNING, hasGap: true, desynced: true, ...tracking };
    if (verdict === 'repeated') {
      return { nextMessages: messages, ...terminalState, isTerminal, seqIgnored: true, ...tracking };
    }
    if (verdict === 'late') {
      const { errorText } = terminalState;
      return { nextMessages: messages, ...TURN_ENDED, errorText, seqIgnored: true, ...tracking };
    }
  }

  const { messages: changed, ...reduction } = reduceEvent({
    messages,
    assistantId,
    event,
    sessionId,
    requestId: options.requestId ?? null,
    historyKey: `${options.targetSessionId ?? ''}_${options.requestId ?? ''}`,
    errorText: terminalState.errorText,
    t: options.t ?? keyAsText,
  });
  return {
    nextMessages: withOrigin(changed, reduction.nextAssistantMessageId ?? assistantId, event),
    ...terminalState,
    ...reduction,
    ...tracking,
  };
}

/** Marks the answer with the schedule or connector that started its turn. */
function withOrigin(
  messages: readonly ChatMessage[],
  answerId: string,
  event: AgUiStreamEvent,
): readonly ChatMessage[] {
  const origin = extractOriginSource(event);
  if (!origin) return messages;
  return changeAt(messages, indexOfMessage(messages, answerId), (message) =>
    message.originSourceType === origin.type && message.originSourceId === origin.id
      ? message
      : { ...message, originSourceType: origin.type, originSourceId: origin.id },
  );
}

interface Reduction {
  messages: readonly ChatMessage[];
  nextAssistantMessageId?: string;
}

interface Reducer {
  /** It takes events of one of these types, in the daemon's words or in the protocol's. */
  types: readonly string[];
  apply(scene: Scene): readonly ChatMessage[];
}

/** The first that fits an event takes it. */
const reducers: readonly Reducer[] = [
  { types: ['group_fallback_applied'], apply: ({ messages }) => messages },
  { types: ['context_compacted'], apply: noticeCompaction },
  { types: ['step_started', 'STEP_STARTED'], apply: startStep },
  { types: ['context_updated', 'turn_started', 'RUN_STARTED'], apply: noteServingModel },
  { types: ['REASONING_START'], apply: closeText },
  { types: ['model_fallback'], apply: noticeModelFallback },
  { types: ['thinking_delta', 'thought_delta', 'REASONING_MESSAGE_CONTENT'], apply: addReasoning },
  { types: ['text_delta', 'chat_stream_delta', 'TEXT_MESSAGE_CONTENT'], apply: addText },
  { types: ['turn_suspended_for_approval'], apply: requestApproval },
  { types: ['tool_executing', 'tool_started', 'TOOL_CALL_START'], apply: startTool },
  { types: ['tool_result', 'tool_completed', 'TOOL_CALL_RESULT'], apply: finishTool },
  { types: ['turn_failed', 'chat_stream_error', 'error', 'RUN_ERROR'], apply: failTurn },
  { types: ['turn_completed', 'chat_stream_done', 'RUN_FINISHED'], apply: completeTurn },
];

function reduceEvent(scene: Scene): Reduction {
  const { eventType, aguiType } = scene.event;
  if (isTaskEvent(eventType)) return { messages: applyTaskEvent(scene) };
  const noticed = { ...scene, messages: noticeGroupFallback(scene) };
  if (eventType === 'turn_steered') return takeSteer(noticed);
  const reducer = reducers.find(({ types }) => types.includes(eventType) || types.includes(aguiType));
  return { messages: reducer ? reducer.apply(noticed) : noticed.messages };
}
