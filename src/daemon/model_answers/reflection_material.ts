import { isRecord, textOf } from '../../shared/api/json_record';
import { estimateTokens } from '../models/context_usage';
import { isReflection, splitInstruction } from '../scripts/reflection';
import { cutText } from './shared_room';

/** A single long answer must not take the place of all that was said around it. */
const LONGEST_SHARE = 0.25;

/** An instruction to look back on nothing but what the user has said. */
export function withoutAnswers(text: string): string {
  const { instruction, material } = splitInstruction(text);
  return material
    ? instruction + JSON.stringify(material.filter((said) => isRecord(said) && said.role === 'user'))
    : text;
}

/** An instruction to look back with the latest of what was said: a small model has no room for more. */
export function fitMaterial(text: string, mostTokens: number): string {
  if (!isReflection(text) || estimateTokens(text) <= mostTokens) return text;
  const { instruction, material } = splitInstruction(text);
  if (!material) return text;
  let room = mostTokens - estimateTokens(instruction);
  const longest = room * LONGEST_SHARE;
  const shortened = material.map((said) => {
    const rest = estimateTokens(JSON.stringify(said)) - longest;
    if (rest <= 0 || !isRecord(said)) return said;
    const words = textOf(said, 'text');
    return { ...said, text: `${cutText(words, Math.max(0, estimateTokens(words) - rest))}…` };
  });
  const tooOld = shortened.findLastIndex((said) => {
    room -= estimateTokens(JSON.stringify(said));
    return room < 0;
  });
  return instruction + JSON.stringify(shortened.slice(tooOld + 1));
}
