import { limitText } from '../stores/limited_text';
import './as_written.css';

/** What the page lays out at once without anybody noticing. */
const LAID_OUT_AT_ONCE = 20_000;
const PIECE = 4000;
const LETTERS_A_LINE = 80;

/** Ends each piece with a line, where there are any. */
function divideText(text: string): readonly string[] {
  const pieces: string[] = [];
  for (let start = 0; start < text.length; start += pieces.at(-1)?.length ?? PIECE) {
    const piece = limitText(text.slice(start, start + PIECE + 1), PIECE);
    const lineEnd = start + PIECE < text.length ? piece.lastIndexOf('\n') + 1 : 0;
    pieces.push(lineEnd > 0 ? piece.slice(0, lineEnd) : piece);
  }
  return pieces;
}

const countLines = (piece: string) => Math.max(piece.split('\n').length - 1, piece.length / LETTERS_A_LINE);

/**
 * A text of any length, letter by letter. The page would need seconds to lay out a million of them, so it only does that
 * with those in view.
 */
export function AsWritten({ text }: { text: string }) {
  if (text.length <= LAID_OUT_AT_ONCE) return <span className="as-written">{text}</span>;
  return divideText(text).map((piece, index) => (
    <span
      key={index}
      className="as-written"
      data-piece
      style={{ containIntrinsicBlockSize: `auto ${countLines(piece) * 1.7}em` }}
    >
      {piece}
    </span>
  ));
}
