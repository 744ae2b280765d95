import { memo, useState } from 'react';
import { divideText, heightOfPiece } from './text_pieces';
import './as_written.css';

/** Each line is a text of its own for the page, so what is selected in one stays so when the next ones come. */
const Lines = memo(({ text }: { text: string }) => text.split(/(?<=\n)/));

/**
 * A text of any length, letter by letter. The page would need seconds to lay out a million of them, so it only does that
 * with those in view, and with the first: who reads the page in another way finds where the text begins.
 */
export function AsWritten({ text, isGrowing = false }: { text: string; isGrowing?: boolean }) {
  const [hasLines] = useState(isGrowing);
  return divideText(text).map((piece, index) => (
    <span
      key={index}
      className="as-written"
      data-piece={index > 0 || undefined}
      style={index > 0 ? { containIntrinsicBlockSize: heightOfPiece(piece) } : undefined}
    >
      {hasLines ? <Lines text={piece} /> : piece}
    </span>
  ));
}
