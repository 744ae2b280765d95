const PIECES =
  /(?<word>[A-Z]*[a-z]+|[A-Z]+)|[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]|(?<letters>[\p{L}\p{M}]+)|\p{N}{1,3}|\s{2,}|\n| (?=\p{N})|(?<signs>[^\s\p{L}\p{M}\p{N}]+)/gu;

/** About how many tokens most models read in a text; where that is wrong, it is mostly too high. */
export function likelyTokens(text: string): number {
  let tokens = 0;
  // A run of one sign, as in a ruled line, is read as one.
  for (const { 0: piece, groups = {} } of text.replace(/([^\p{L}\p{N}])\1+/gu, '$1$1').matchAll(PIECES)) {
    if (groups.word) tokens += Math.max(1, piece.length / 6);
    else if (groups.letters) tokens += piece.length / 1.5;
    else if (groups.signs) tokens += Math.max(1, piece.length / 2);
    else tokens += 1;
  }
  return tokens;
}
