import { estimateTokens } from '../models/context_usage';
import { isReflection } from '../scripts/reflection';

function parseList(text: string): unknown[] | null {
  try {
    const list: unknown = JSON.parse(text);
    return Array.isArray(list) ? list : null;
  } catch {
    return null;
  }
}

/** An instruction to look back ends with a list of what was said; a small model has only room for the latest of it. */
export function fitMaterial(text: string, mostTokens: number): string {
  if (!isReflection(text) || estimateTokens(text) <= mostTokens) return text;
  const start = text.lastIndexOf('\n') + 1;
  const material = parseList(text.slice(start));
  if (!material) return text;
  const instruction = text.slice(0, start);
  let room = mostTokens - estimateTokens(instruction);
  const tooOld = material.findLastIndex((said) => {
    room -= estimateTokens(JSON.stringify(said));
    return room < 0;
  });
  return instruction + JSON.stringify(material.slice(tooOld + 1));
}
