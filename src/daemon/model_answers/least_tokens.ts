/** Of these signs, common ones are read two at a time. */
const WIDE_SIGNS = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/g;
/** No model reads two words as one, but a word with the sign before it, or several signs. */
const PIECES = /[^\s\p{L}\p{M}\p{N}]?[\p{L}\p{M}]+|\p{N}{1,3}|[^\s\p{L}\p{M}\p{N}]+/gu;

const countIn = (text: string, pattern: RegExp): number => text.match(pattern)?.length ?? 0;

/** As how few tokens a model may read a text; a run of one sign, as in the lines of a log, counts once. */
export function leastTokens(text: string): number {
  const single = text.replace(/(.)\1+/gsu, '$1');
  return countIn(single, WIDE_SIGNS) / 2 + countIn(single.replace(WIDE_SIGNS, ' '), PIECES);
}
