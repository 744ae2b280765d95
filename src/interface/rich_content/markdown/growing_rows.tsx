import { Fragment, type ReactNode, useState } from 'react';
import { useDrawnParts } from '../../design/drawn_parts';
import { GrowingParts, joinParts, type TextPart } from './text_parts';

interface PartViews {
  draw(part: TextPart): ReactNode;
  /** Keeps the room of what the page has had no time for yet. */
  drawRoom(part: TextPart): ReactNode;
  /** Somebody looks for a place in it. */
  isWhole?: boolean;
}

function Stretch({ parts, isWhole, draw, drawRoom }: PartViews & { parts: readonly TextPart[] }) {
  const { isDrawn } = useDrawnParts(parts.length);
  const isWaiting = (_: TextPart, index: number) => !isWhole && !isDrawn(index);
  const waiting = parts.filter(isWaiting);
  const [first] = waiting;
  const drawPart = (part: TextPart) => <Fragment key={part.start}>{draw(part)}</Fragment>;
  if (!first) return parts.map(drawPart);
  const firstIndex = parts.indexOf(first);
  return [
    ...parts.slice(0, firstIndex).map(drawPart),
    <Fragment key="room">{drawRoom(waiting.reduce(joinParts))}</Fragment>,
    ...parts.slice(firstIndex + waiting.length).map(drawPart),
  ];
}

interface GrowingRowsProps extends PartViews {
  rowCount: number;
  countLines(row: number): number;
}

/** Draws something of any length, which may still grow, and never more of it at once than the page has time for. */
export function GrowingRows({ rowCount, countLines, ...views }: GrowingRowsProps) {
  const [growingParts] = useState(() => new GrowingParts());
  return growingParts
    .divide(rowCount, countLines)
    .map((parts, index) => <Stretch key={index} parts={parts} {...views} />);
}
