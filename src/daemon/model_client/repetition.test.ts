/*
 * Feeds answers to a `Repetition` piece by piece and checks at what length, if at all, it throws.
 */
import { expect, test } from 'vitest';
import { Repetition } from './repetition';

/** After how many characters an answer is ended; null where it isn't. */
function readUntilEnd(pieces: readonly string[]): number | null {
  const repetition = new Repetition();
  let length = 0;
  for (const piece of pieces) {
    length += piece.length;
    try {
      repetition.read(piece);
    } catch {
      return length;
    }
  }
  return null;
}

// The sentence has 11 characters: at 30,008 the first look has only 8 before the last 30,000, too
// few for a match, and the next, at 31,009, throws. The text that comes twice has 22,890, too few
// to fill those 30,000.
test.each([
  ['one sentence for ever', [...Array(9000)].map(() => 'And so on. '), [30_000, 32_000]],
  [
    'a long list whose numbers go on',
    [...Array(9000)].map((_, number) => `Line ${number} of the list.\n`),
    null,
  ],
  [
    'a long text twice',
    ['x', ...[...Array(2)].flatMap(() => [...Array(2000)].map((_, i) => `${i} words, `))],
    null,
  ],
])('%s is ended, or not', (_what, pieces, range) => {
  const end = readUntilEnd(pieces);
  if (range === null) expect(end).toBeNull();
  else expect(end).toSatisfy((length: number) => length >= Number(range[0]) && length <= Number(range[1]));
});
