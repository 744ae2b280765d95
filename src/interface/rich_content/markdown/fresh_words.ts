/** As long as a word takes to fade in. */
const FADE_MS = 240;
/** A text that first shows with more than this was there before. */
const OPENING = 4;

export interface FreshWord {
  /** The word's place in the text. */
  start: number;
  text: string;
  /** Among the words that came with it. */
  position: number;
  revealedAt: number;
}

export interface FreshWords {
  /** The text that has faded in. */
  settled: string;
  /** The rest of the text: words and the blanks between them. */
  words: readonly FreshWord[];
  length: number;
}

const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' });

/** Tells the newest words of a growing text from the rest, and reads only these again. */
export function revealWords(previous: FreshWords | null, text: string, nowMs: number): FreshWords {
  const known = previous && text.startsWith(previous.settled) ? previous : null;
  const { length } = text;
  if (!known && length > OPENING) return { settled: text, words: [], length };

  const fading = known?.words.filter(({ revealedAt }) => nowMs - revealedAt < FADE_MS) ?? [];
  const start = fading[0]?.start ?? known?.length ?? 0;
  let position = 0;
  const words = [...segmenter.segment(text.slice(start))].map(({ segment, index }): FreshWord => {
    const shown = fading.find((word) => word.start === start + index);
    if (shown) return { ...shown, text: segment };
    const word = { start: start + index, text: segment, position, revealedAt: nowMs };
    if (segment.trim() !== '') position += 1;
    return word;
  });
  return { settled: text.slice(0, start), words, length };
}
