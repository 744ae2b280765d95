import { Fragment, type ReactNode, useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';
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

/** Of lists and tables that nobody has asked for yet. */
const wholeRequests = new Set<() => void>();

/** Draws all entries and rows at once: whoever copies them can't wait until the page has time. */
export function drawWholeBlocks(): void {
  // An entry may hold a long list itself.
  while (wholeRequests.size > 0) {
    const requests = [...wholeRequests];
    wholeRequests.clear();
    flushSync(() => {
      for (const request of requests) request();
    });
  }
}

/** The entries of a list or the rows of a table. What is still to be drawn has the mark `data-undrawn-rows`. */
export function RowsOfBlock(props: Omit<GrowingRowsProps, 'isWhole'>) {
  const [isWhole, setIsWhole] = useState(false);
  useLayoutEffect(() => {
    const request = () => setIsWhole(true);
    wholeRequests.add(request);
    return () => void wholeRequests.delete(request);
  }, []);
  return <GrowingRows {...props} isWhole={isWhole} />;
}
