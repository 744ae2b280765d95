/*
 * Turns a `turn_steered` event into a user message and puts it into the list at the principal's
 * answer. An answer that has shown something is replaced by three messages, the closed part, the
 * steer and an empty streaming one, while an answer without visible content just moves below the
 * steer. The ids on both sides come from `idsAfterSteer`.
 */
import { textOf } from '../../../shared/api/json_record';
import { readContentParts } from '../history/user_content';
import {
  type ChatMessage,
  type MessagePart,
  makeChatMessage,
  makeMessagePart,
} from '../records/chat_message';
import { toIsoTime } from '../records/iso_time';
import { finalizeStreamingParts } from '../records/message_parts';
import { isText } from '../records/message_reading';
import { idsAfterSteer, indexOfMessage, type Reduction, type Scene } from './scene';

/** The words, and the files that came with them. */
function partsOfSteer(event: Scene['event'], id: string): readonly MessagePart[] {
  const { content, turnId, ordinal } = event;
  const parts = readContentParts(content, id);
  const text = textOf(event, 'textDelta', 'content', 'steerContent').trim();
  // Content that brings its own text wins, since adding these words too could show them twice.
  if (text === '' || parts.some(isText)) return parts;
  return [
    ...parts,
    makeMessagePart({ id: `p_steer_${turnId}_${ordinal}`, type: 'text', state: 'done', text }),
  ];
}

/**
 * The agent has taken in what the user said meanwhile: it stands where the answer had got to, and the answer
 * goes on below it in a message of its own, whose id is answered too where it is another.
 */
export function takeSteer(scene: Scene): Reduction {
  const { messages, assistantId, event, requestId } = scene;
  const id = `u_steer_${event.turnId}_${event.ordinal}`;
  const parts = partsOfSteer(event, id);
  const steerId = event.steerId?.trim() || undefined;
  const isKnown = messages.some(
    (message) => message.role === 'user' && message.inputMode === 'steer' && message.steerId === steerId,
  );
  // Two steers without an id would match each other in `isKnown`, so only a real id marks a
  // repeat.
  if (parts.length === 0 || (steerId !== undefined && isKnown)) return { messages };

  const { turnId } = event;
  // A missing, zero or unreadable time becomes now, and a negative one becomes 1.
  const time = Math.max(1, Number(event.createdAtUnixMs ?? event.timestampUnixMs) || Date.now());
  const steer = makeChatMessage({
    id,
    role: 'user',
    parts,
    createdAt: toIsoTime(time),
    status: 'complete',
    inputMode: 'steer',
    requestId,
    source: event.source ?? 'user',
    turnId,
    steerId,
  });
  const index = indexOfMessage(messages, assistantId);
  const answer = messages[index];
  if (!answer) return { messages: [...messages, steer] };
  // Holds for no parts at all and for blank text; a tool call or reasoning already counts as
  // shown.
  const hasShownNothing = answer.parts.every((part) => isText(part) && !part.text.trim());
  if (hasShownNothing) return { messages: messages.toSpliced(index, 0, steer) };

  const [closedId, nextId] = idsAfterSteer(scene);
  const closed: ChatMessage = {
    ...answer,
    id: closedId,
    status: 'complete',
    requestId: requestId ?? answer.requestId ?? null,
    parts: finalizeStreamingParts(answer.parts),
  };
  // Dated at least 1 ms after both the steer and the answer, so that order by time agrees with the
  // list.
  const next: ChatMessage = {
    id: nextId,
    role: 'assistant',
    parts: [],
    createdAt: toIsoTime(Math.max(time, Date.parse(answer.createdAt) || 0) + 1),
    status: 'streaming',
    servingProvider: answer.servingProvider ?? null,
    servingModelId: answer.servingModelId ?? null,
    requestId,
    turnId: turnId || answer.turnId || null,
    sessionId: answer.sessionId ?? null,
    pendingPhase: 'thinking',
    pendingStartedAtUnixMs: event.timestampUnixMs || time,
  };
  return {
    messages: messages.toSpliced(index, 1, closed, steer, next),
    ...(nextId !== assistantId && { nextAssistantMessageId: nextId }),
  };
}
