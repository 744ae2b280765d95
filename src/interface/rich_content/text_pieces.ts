import { limitText } from '../../shared/limited_text';

/** The length of a text that the page lays out at once without anybody noticing. */
export const LAID_OUT_AT_ONCE = 20_000;
const PIECE = 4000;
const LETTERS_A_LINE = 80;

/** Ends each piece with a line, where there are any. A text that grows keeps its finished pieces. */
export function divideText(text: string): readonly string[] {
  const pieces: string[] = [];
  for (let start = 0; start < text.length; start += pieces.at(-1)?.length ?? PIECE) {
    const most = start === 0 ? LAID_OUT_AT_ONCE : PIECE;
    const piece = limitText(text.slice(start, start + most + 1), most);
    const lineEnd = start + most < text.length ? piece.lastIndexOf('\n') + 1 : 0;
    pieces.push(lineEnd > 0 ? piece.slice(0, lineEnd) : piece);
  }
  return pieces;
}

const countLines = (piece: string) => Math.max(piece.split('\n').length - 1, piece.length / LETTERS_A_LINE);

/** About how high a piece is, for `contain-intrinsic-block-size`; once it was in view, the page knows it. */
export const heightOfPiece = (piece: string): string => `auto ${countLines(piece) * 1.7}em`;
