/*
 * Asks the assistant for an emotion's missing picture and sound. The card's button starts it: the
 * prompt is built in the user's language, offered through speakForUser, and sent into the session
 * by the callback given to it. A notice follows only if that succeeded.
 */
import { notify } from '../../design/notify';
import { inLocale } from '../../texts/bilingual_text';
import { sayInSession } from '../speaking/say_in_session';
import { speakForUser } from '../speaking/speak_for_user';
import { getCardTexts } from './card_texts';
import type { Emotion } from './card_values';

export interface Performer {
  name: string;
  actorRef: string;
}

/** The request to the assistant, in the user's name, when a character lacks pictures or sound. */
export function buildEmotionAssetPrompt(
  { name, actorRef }: Performer,
  { key, label, sampleLine, cueNote }: Emotion,
): string {
  // An empty actor, line or note yields an empty text, which vanishes in the join, so the sentence
  // closes up without a gap. Each part therefore carries its own spaces and punctuation.
  const zh = [
    `请为角色「${name}」`,
    actorRef && `（挂载演员：${actorRef}）`,
    `补生成「${label}」（${key}）情绪的素材：1) 带妆神态特写图，保持演员母本面部身份与当前造型一致；`,
    `2) 用 audio.generate 以 emotion=${key} 生成该台词的试听音频。`,
    sampleLine && `代表台词：「${sampleLine}」。`,
    cueNote && `表演提示：${cueNote}。`,
  ];
  const en = [
    `Please make what is missing for the emotion “${label}” (${key}) of the character “${name}”`,
    actorRef && ` (played by ${actorRef})`,
    ': 1) a close-up of the face in make-up that keeps the actor’s identity and the current look; ',
    `2) a sample of the line, made with audio.generate and emotion=${key}.`,
    sampleLine && ` The line: “${sampleLine}”.`,
    cueNote && ` How to act it: ${cueNote}.`,
  ];
  return inLocale({ zh: zh.join(''), en: en.join('') });
}

/** Asks the user; the card's own conversation then sends the request as the next message. */
export async function requestEmotionAssets(
  performer: Performer,
  emotion: Emotion,
  sessionId?: string,
): Promise<void> {
  const request = buildEmotionAssetPrompt(performer, emotion);
  const texts = getCardTexts();
  const { key: emotionKey, label: emotionLabel, sampleLine } = emotion;
  // Goes along with the message as separate values, so the receiver need not read them out of the
  // prose.
  const context = {
    character: performer.name,
    actorRef: performer.actorRef,
    emotionKey,
    emotionLabel,
    sampleLine,
  };
  // The callback sends the message that it is handed, not the request from above. A rejection
  // becomes false, which keeps the promise from failing in the click handler, where nobody waits
  // for it.
  const isSaid = await speakForUser({ from: texts.fromCard, text: request }, (message) =>
    sayInSession(sessionId, message, context),
  ).catch(() => false); // The user has been told.
  if (isSaid) notify.info(texts.generationAsked, texts.generated(emotionLabel));
}
