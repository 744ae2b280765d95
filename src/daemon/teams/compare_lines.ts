import { type LineOperation, lcsLineDiff, MAX_DIFF_LINES } from '../../shared/line_comparison';

type Lines = readonly string[];
/** A line that both texts have, by its place in each. */
type Pair = readonly [old: number, next: number];

/** The places of the lines that the text has just once. */
function uniqueLines(lines: Lines): Map<string, number> {
  const places = new Map<string, number>();
  for (const [place, line] of lines.entries()) places.set(line, places.has(line) ? -1 : place);
  return places;
}

/** The most lines that each text has once, and both in the same order. */
function findAnchors(before: Lines, after: Lines): Pair[] {
  const places = uniqueLines(after);
  interface Link {
    pair: Pair;
    previous?: Link;
  }
  /** For each length, the chain whose end leaves the most room for what follows. */
  const chains: Link[] = [];
  for (const [line, old] of uniqueLines(before)) {
    const next = old < 0 ? -1 : (places.get(line) ?? -1);
    if (next < 0) continue;
    let [low, high] = [0, chains.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((chains[middle]?.pair[1] ?? 0) < next) low = middle + 1;
      else high = middle;
    }
    chains[low] = { pair: [old, next], previous: chains[low - 1] };
  }
  const anchors: Pair[] = [];
  for (let link = chains.at(-1); link; link = link.previous) anchors.push(link.pair);
  return anchors.reverse();
}

/** The difference of two texts. Long ones are compared piece by piece, between lines that stand in both. */
export function compareLines(before: Lines, after: Lines): LineOperation[] {
  if (Math.max(before.length, after.length) <= MAX_DIFF_LINES) return lcsLineDiff(before, after);
  const anchors = findAnchors(before, after);
  if (anchors.length === 0) {
    return [
      ...before.map((text) => ({ kind: 'remove' as const, text })),
      ...after.map((text) => ({ kind: 'add' as const, text })),
    ];
  }
  const operations: LineOperation[] = [];
  let [old, next] = [0, 0];
  const add = (piece: readonly LineOperation[]) => {
    for (const operation of piece) operations.push(operation);
  };
  for (const [oldAnchor, nextAnchor] of anchors) {
    if (old < oldAnchor || next < nextAnchor)
      add(compareLines(before.slice(old, oldAnchor), after.slice(next, nextAnchor)));
    operations.push({ kind: 'context', text: before[oldAnchor] ?? '' });
    [old, next] = [oldAnchor + 1, nextAnchor + 1];
  }
  add(compareLines(before.slice(old), after.slice(next)));
  return operations;
}
