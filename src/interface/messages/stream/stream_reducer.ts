/*
 * Works out the conversation after one stream message and tells whether the turn is still running.
 * A message of another session or request is turned away first. Events then pass the sequence
 * tracker, where there is one, and those it lets through go to a handler chosen by their kind;
 * envelopes that end the stream go to `endStream`. Nothing is kept here between calls, so the
 * caller has to pass the returned list, the tracker and, after a steer, any new answer id into the
 * next one.
 */
import {
  type AgUiStreamEvent,
  isTaskEvent,
  kindOfEvent,
  readDeliveredEvent,
  type StreamEventKind,
} from '../../../shared/api/sessions/types';
import { extractOriginSource } from '../executions/origin_source';
import type { ChatMessage } from '../records/chat_message';
import { addReasoning, addText, closeText, noteServingModel, startStep } from './answer_events';
import { changeAt, indexOfMessage, type Reduction, type Scene } from './scene';
import { takeSteer } from './steer_event';
import { type StreamMessage, toEnvelope } from './stream_message';
import { type StreamSeqTracker, trackEvent } from './stream_seq_tracker';
import {
  getStreamTerminalState,
  keyAsText,
  RUNNING,
  type StreamReduceOptions,
  type StreamTerminalState,
  TURN_ENDED,
} from './stream_terminal_state';
import {
  noticeCompaction,
  noticeGroupFallback,
  noticeModelFallback,
  noticeOtherModel,
} from './system_notices';
import { applyTaskEvent } from './task_events';
import { finishTool, requestApproval, startTool } from './tool_events';
import { cancelTurn, completeTurn, endStream, failTurn } from './turn_end_events';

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

/**
 * A side that is missing or empty never counts as foreign, so a message that names no session is
 * let through.
 */
const isForeign = (own?: string | null, other?: string | null) => Boolean(own && other && own !== other);

/**
 * The conversation after a message of its stream, whoever holds it: the rules say in what the kinds of conversation
 * differ. `terminalState` is what `getStreamTerminalState` said of the same message.
 */
export function applyChatStreamEvent(
  messages: readonly ChatMessage[],
  assistantId: string,
  message: StreamMessage,
  options: StreamReduceOptions,
  terminalState: StreamTerminalState = getStreamTerminalState(message, options),
): StreamReduceResult {
  const envelope = toEnvelope(message, assistantId);
  if (
    isForeign(options.targetSessionId, envelope.sessionId) ||
    isForeign(options.requestId, envelope.requestId)
  ) {
    // Reports a running turn whatever the message says, as the end of another stream must not end
    // this one.
    return { nextMessages: messages, ...RUNNING, seqIgnored: true };
  }
  if (envelope.type === 'event') {
    const event = readDeliveredEvent(envelope.event);
    return applyEvent(messages, assistantId, { ...envelope, event }, options, terminalState);
  }
  const tracking = options.seqTracker ? { updatedSeqTracker: options.seqTracker } : {};
  // Must come before `endStream`, which would take this message for an end of the stream.
  if (envelope.type === 'todo_updated') return { nextMessages: messages, ...terminalState, ...tracking };

  return {
    nextMessages: endStream(messages, assistantId, envelope.type, terminalState.errorText),
    ...terminalState,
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
    // An envelope made from a bare event may have an empty session id, so the event's own and then
    // the tracker's stand in.
    const { tracker, verdict } = trackEvent(options.seqTracker, event, {
      sessionId: sessionId || event.sessionId || options.seqTracker.sessionId,
      requestId: options.requestId || requestId,
    });
    tracking = { updatedSeqTracker: tracker };
    const { isTerminal } = tracker;
    if (verdict === 'gap')
      return { nextMessages: messages, ...RUNNING, hasGap: true, desynced: true, ...tracking };
    if (verdict === 'repeated') {
      // `isTerminal` comes after the spread: a repeat reports the state of the tracked turn, not
      // what it says of itself.
      return { nextMessages: messages, ...terminalState, isTerminal, seqIgnored: true, ...tracking };
    }
    if (verdict === 'late') {
      const { errorText } = terminalState;
      // Says again that the turn has ended but keeps the messages, so text that arrives after
      // `turn_completed` is not added.
      return { nextMessages: messages, ...TURN_ENDED, errorText, seqIgnored: true, ...tracking };
    }
  }

  // The request id is the option's, not the envelope's, since `toEnvelope` may have filled that in
  // with the answer's id.
  const { messages: changed, ...reduction } = reduceEvent({
    messages,
    assistantId,
    event,
    sessionId,
    requestId: options.requestId ?? null,
    rules: options.rules,
    historyKey: `${options.targetSessionId ?? ''}_${options.requestId ?? ''}`,
    errorText: terminalState.errorText,
    t: options.t ?? keyAsText,
  });
  // Once a steer has moved the answer to a new id, `assistantId` names the closed part, so the
  // origin goes to the new one.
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

type Handler = (scene: Scene) => readonly ChatMessage[];

/**
 * The notice comes first: it needs the model that the answer still names, which `noteServingModel`
 * then replaces.
 */
const hearModel: Handler = (scene) => noteServingModel({ ...scene, messages: noticeOtherModel(scene) });

/** Some screens don't hear of a turn's start, so the words tell whose they are. */
const withModel =
  (add: Handler): Handler =>
  (scene) =>
    add(scene.event.memberId ? scene : { ...scene, messages: hearModel(scene) });

/**
 * A kind without an entry changes no message by itself, though its event may still set the phase
 * to `generic`.
 */
const handlers: Partial<Record<StreamEventKind, Handler>> = {
  context_compacted: noticeCompaction,
  model_fallback: (scene) => noteServingModel({ ...scene, messages: noticeModelFallback(scene) }),
  turn_started: hearModel,
  context_updated: noteServingModel,
  step_started: startStep,
  reasoning_start: closeText,
  thinking_delta: withModel(addReasoning),
  text_delta: withModel(addText),
  turn_suspended_for_approval: requestApproval,
  tool_executing: startTool,
  tool_result: finishTool,
  turn_failed: failTurn,
  turn_completed: completeTurn,
  cancelled: cancelTurn,
};

function reduceEvent(scene: Scene): Reduction {
  const { event, rules } = scene;
  // Task events go before the member check, so they are applied even where members aren't shown;
  // they leave the phase alone.
  if (isTaskEvent(event)) return { messages: applyTaskEvent(scene) };
  if (event.memberId && !rules.showsMembers) return { messages: scene.messages };
  const kind = kindOfEvent(event);
  // Runs before the kind is judged, so an event of unknown kind can still yield a notice of a
  // replaced group.
  const noticed = { ...scene, messages: noticeGroupFallback(scene) };
  // Messages for the running turn are kept apart until it takes them.
  if (!kind || kind === 'steer_pending' || kind === 'steer_pending_cleared') return noticed;
  const reduction =
    kind === 'turn_steered'
      ? takeSteer(noticed)
      : { messages: handlers[kind]?.(noticed) ?? noticed.messages };
  // Gets the scene with the old answer id. Where a steer gave the answer a new one, the old
  // message is complete and stays as it is; `takeSteer` has already set the new one to `thinking`.
  return { ...reduction, messages: notePhase(reduction.messages, scene, kind) };
}

/** The phase of an answer, by its last event. */
const phases: Partial<Record<StreamEventKind, ChatMessage['pendingPhase']>> = {
  step_dispatched: 'thinking',
  thinking_delta: 'thinking',
  tool_result: 'thinking',
  turn_steered: 'thinking',
  text_delta: 'generating',
  tool_executing: 'tool',
};

function notePhase(
  messages: readonly ChatMessage[],
  { assistantId, event }: Scene,
  kind: StreamEventKind,
): readonly ChatMessage[] {
  if (event.memberId) return messages;
  const pendingPhase = phases[kind] ?? 'generic';
  const pendingToolName = pendingPhase === 'tool' ? event.toolName : null;
  // Returns the same record when nothing changes, so that a row of text pieces doesn't make a new
  // one for the phase alone.
  return changeAt(messages, indexOfMessage(messages, assistantId), (message) =>
    message.status !== 'streaming' ||
    (message.pendingPhase === pendingPhase && message.pendingToolName === pendingToolName)
      ? message
      : { ...message, pendingPhase, pendingToolName },
  );
}
