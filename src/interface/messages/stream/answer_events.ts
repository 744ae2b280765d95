/*
 * Turns stream events about an answer's text, reasoning and serving model into a new list of
 * messages. The handlers reach the message they change through changeTarget. Those without content
 * go through noteProgress, which hands back the same message when nothing differs; the others
 * append a delta to the part being written, under an id built from the member or the answer and
 * the step.
 */
import type { ChatMessage } from '../records/chat_message';
import { appendStreamingDelta, finalizeStreamingParts } from '../records/message_parts';
import { isThought } from '../records/message_reading';
import { changeTarget, firstText, indexOfMessage, latestServing, type Scene, servingOf } from './scene';

/** Changes the target without giving it content. */
function noteProgress(
  scene: Scene,
  describe: (message: ChatMessage) => Partial<ChatMessage>,
): readonly ChatMessage[] {
  return changeTarget(scene, (message) => {
    const noted = { ...message, ...describe(message) };
    // Only these three fields are compared, so a describe function that changes another one alone
    // would have its change dropped. The check on parts works because finalizeStreamingParts
    // returns the same list when nothing was open.
    const isSame =
      noted.parts === message.parts &&
      noted.servingProvider === message.servingProvider &&
      noted.servingModelId === message.servingModelId;
    return isSame ? message : noted;
  });
}

export function noteServingModel(scene: Scene): readonly ChatMessage[] {
  return scene.event.servingModelId
    ? noteProgress(scene, (message) => latestServing(scene.event, message))
    : scene.messages;
}

export function startStep(scene: Scene): readonly ChatMessage[] {
  return noteProgress(scene, (message) => ({
    parts: finalizeStreamingParts(message.parts),
    ...latestServing(scene.event, message),
  }));
}

/**
 * Reasoning that is still streaming is closed as well, and the next delta then opens a new part
 * even within the same step.
 */
export function closeText(scene: Scene): readonly ChatMessage[] {
  return noteProgress(scene, ({ parts }) => ({ parts: finalizeStreamingParts(parts) }));
}

export function addReasoning(scene: Scene): readonly ChatMessage[] {
  const { event } = scene;
  const delta = firstText(event, 'thinkingDelta', 'textDelta', 'delta', 'thought', 'content');
  if (delta === '') return scene.messages;
  return changeTarget(scene, (message) => ({
    ...message,
    turnId: event.turnId || message.turnId,
    parts: withDuration(
      appendStreamingDelta(message.parts, 'reasoning', partIdOf(scene, 'thk'), delta, servingOf(event)),
      event,
    ),
  }));
}

/** How long the latest thought has taken so far. */
function withDuration(parts: ChatMessage['parts'], event: Scene['event']): ChatMessage['parts'] {
  const last = parts.at(-1);
  if (!last || !isThought(last)) return parts;
  const now = event.timestampUnixMs || Date.now();
  // The start is set once and kept by later deltas: with a first timestamp of 1000, an event at
  // 1400 gives 400 and one at 2100 gives 1100. Pieces split off a long thought copy the start, so
  // the last one counts from the beginning.
  const { startedAtMs = event.firstTimestampUnixMs || now } = last;
  return parts.with(-1, { ...last, startedAtMs, durationMs: now - startedAtMs });
}

export function addText(scene: Scene): readonly ChatMessage[] {
  const { event } = scene;
  const delta = firstText(event, 'textDelta', 'delta', 'content');
  if (delta === '') return scene.messages;
  return changeTarget(scene, (message) => ({
    ...message,
    ...latestServing(event, message),
    parts: appendStreamingDelta(message.parts, 'text', partIdOf(scene, 'txt'), delta, servingOf(event)),
  }));
}

/** Names the answer, too: what the user does with one thought must not concern the next. */
function partIdOf({ messages, assistantId, event }: Scene, kind: 'txt' | 'thk'): string {
  const { memberId, turnId, stepIndex } = event;
  if (memberId) return `p_${kind}_mem_${memberId}_${turnId}_${stepIndex}`;
  // Looks past the user's messages for a closed segment of this answer: with a1_seg_2, a steer and
  // a1 in a row, text of step 0 gets p_txt_a1_0_s2. Without the suffix it would share its id with
  // text of that step above the steer.
  let index = indexOfMessage(messages, assistantId) - 1;
  while (index >= 0 && messages[index]?.role === 'user') index -= 1;
  // After a steer the answer goes on under the same id.
  const closed = index < 0 ? undefined : messages[index]?.id.split(`${assistantId}_seg_`)[1];
  return `p_${kind}_${assistantId}_${stepIndex}${closed ? `_s${closed}` : ''}`;
}
