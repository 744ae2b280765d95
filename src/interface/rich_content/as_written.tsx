import { limitText } from '../stores/limited_text';
import './as_written.css';

/** As much as a screen or two hold. */
const PIECE = 4000;

function divideText(text: string): readonly string[] {
  const pieces: string[] = [];
  for (let rest = text; rest !== ''; rest = rest.slice(pieces.at(-1)?.length)) {
    const piece = limitText(rest, PIECE);
    const lineEnd = rest.length > PIECE ? piece.lastIndexOf('\n') + 1 : 0;
    pieces.push(lineEnd > 0 ? piece.slice(0, lineEnd) : piece || rest.slice(0, PIECE));
  }
  return pieces;
}

/**
 * A text of any length, letter by letter. The page needs seconds to lay out a million of them, so it only does that
 * with those in view.
 */
export function AsWritten({ text }: { text: string }) {
  if (text.length <= PIECE) return <span className="as-written">{text}</span>;
  return divideText(text).map((piece, index) => (
    <span key={index} className="as-written" data-piece>
      {piece}
    </span>
  ));
}
