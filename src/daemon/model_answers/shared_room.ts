import { estimateTokens } from '../models/context_usage';

const MOST_CHARACTERS_PER_TOKEN = 4;

/** The beginning of a text, as far as there is room for it. */
export function cutText(text: string, mostTokens: number): string {
  const start = text.slice(0, mostTokens * MOST_CHARACTERS_PER_TOKEN);
  const tokens = estimateTokens(start);
  return tokens > mostTokens ? start.slice(0, (start.length * mostTokens) / tokens) : start;
}

/** Shares room among texts of these lengths: the short ones stay whole, and the long ones get equal parts of the rest. */
export function shareRoom(lengths: readonly number[], room: number): number[] {
  const shares = lengths.map(() => 0);
  const shortestFirst = [...lengths.entries()].sort(([, left], [, right]) => left - right);
  let left = Math.max(0, room);
  for (const [place, [index, length]] of shortestFirst.entries()) {
    const share = Math.min(length, Math.floor(left / (shortestFirst.length - place)));
    shares[index] = share;
    left -= share;
  }
  return shares;
}
