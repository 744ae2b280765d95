import { divideText, heightOfPiece, LAID_OUT_AT_ONCE } from './text_pieces';
import './as_written.css';

/**
 * A text of any length, letter by letter. The page would need seconds to lay out a million of them, so it only does that
 * with those in view, and with the first: who reads the page in another way finds where the text begins.
 */
export function AsWritten({ text }: { text: string }) {
  if (text.length <= LAID_OUT_AT_ONCE) return <span className="as-written">{text}</span>;
  return divideText(text).map((piece, index) => (
    <span
      key={index}
      className="as-written"
      data-piece={index > 0 || undefined}
      style={index > 0 ? { containIntrinsicBlockSize: heightOfPiece(piece) } : undefined}
    >
      {piece}
    </span>
  ));
}
