import type { ChatMessage } from '../records/chat_message';
import { appendStreamingDelta, finalizeStreamingParts } from '../records/message_parts';
import { changeTarget, firstText, latestServing, type Scene, servingOf } from './scene';

/** Changes the target without giving it content. */
function noteProgress(
  scene: Scene,
  describe: (message: ChatMessage) => Partial<ChatMessage>,
): readonly ChatMessage[] {
  return changeTarget(scene, (message) => {
    const noted = { ...message, ...describe(message) };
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
    parts: appendStreamingDelta(message.parts, 'reasoning', partIdOf(scene, 'thk'), delta, servingOf(event)),
  }));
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

function partIdOf({ event }: Scene, kind: 'txt' | 'thk'): string {
  const { memberId, turnId, stepIndex } = event;
  return memberId ? `p_${kind}_mem_${memberId}_${turnId}_${stepIndex}` : `p_${kind}_step_${stepIndex}`;
}
