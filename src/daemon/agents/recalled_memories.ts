import type { AgentMemory } from '../../shared/api/agent_records';
import { foldText } from '../../shared/folded_text';
import { estimateTokens } from '../models/context_usage';

/** More would cost with every message, however large the model is. */
const MOST_MEMORIES = 100;

/** A memory as a model reads it. */
export const tellMemory = ({ id, tier, content }: AgentMemory): string => `- ${id} (${tier}): ${content}`;

export const countMemory = (memory: AgentMemory): number => estimateTokens(`${tellMemory(memory)}\n`);

/** The latest first, and in turn with them those that were recalled most. */
function rankMemories<Memory extends AgentMemory>(memories: readonly Memory[]): Memory[] {
  const latest = memories.toReversed();
  const proven = latest.toSorted((left, right) => (right.recallCount ?? 0) - (left.recallCount ?? 0));
  return [...new Set(latest.flatMap((memory, index) => [memory, proven[index] ?? memory]))];
}

/** The memories that matter most of those that fit, in the order in which they came. */
export function chooseMemories<Memory extends AgentMemory>(
  memories: readonly Memory[],
  roomTokens: number,
): Memory[] {
  const chosen = new Set<Memory>();
  let room = roomTokens;
  for (const memory of rankMemories(memories)) {
    const tokens = countMemory(memory);
    if (tokens > room || chosen.size === MOST_MEMORIES) continue;
    room -= tokens;
    chosen.add(memory);
  }
  return memories.filter((memory) => chosen.has(memory));
}

/** In tokens: small models have to read it, too. */
const LONGEST_LIST = 800;

/** A part of the memories that hold one of the words, the latest first, and where the next part begins. */
export function searchMemories<Memory extends AgentMemory>(
  memories: readonly Memory[],
  query: string,
  first: number,
): { found: Memory[]; total: number; next?: number } {
  const words = [...new Set(foldText(query).match(/(?:\p{L}\p{M}*|\p{N})+/gu))];
  const holdsOne = ({ content }: Memory) => {
    const text = foldText(content);
    return words.length === 0 || words.some((word) => text.includes(word));
  };
  const fitting = memories.toReversed().filter(holdsOne);
  const start = Math.max(0, first - 1);
  let room = LONGEST_LIST;
  const rest = fitting.slice(start);
  const end = rest.findIndex((memory, index) => {
    room -= countMemory(memory);
    return room < 0 && index > 0;
  });
  return end < 0
    ? { found: rest, total: fitting.length }
    : { found: rest.slice(0, end), total: fitting.length, next: start + end + 1 };
}
