/**
 * Declares for TypeScript what `kept_place.js` exports; change both together.
 */
export function followWords(
  before: string,
  after: string,
): (place: number, isNearEnough?: boolean) => number | null;
export function notePlace(root: Element, scroller: Element): () => void;
