import { type MouseEvent, type PointerEvent, useEffect, useRef, useState } from 'react';
import { isQuickClick, isRepeatedClick } from './repeated_click';

/** Whoever answers sooner can't have read the question, and meant what stood there before. */
const SOONEST_ANSWER_MS = 500;

interface ReadingTime {
  /** Whether the question has been there for long enough; until then no key or click is meant for it. */
  isReadable: boolean;
  /** Whether the click was meant for something else all the same. */
  isHasty(event: MouseEvent): boolean;
  /** For what is around the buttons. */
  area: { onPointerOver(event: PointerEvent): void; onPointerMove(): void };
}

/** For the answers to a question that the user didn't call up. */
export function useReadingTime(isCalledUp = false): ReadingTime {
  const [isReadable, setReadable] = useState(isCalledUp);
  useEffect(() => {
    if (isCalledUp) return undefined;
    const timer = setTimeout(() => setReadable(true), SOONEST_ANSWER_MS);
    return () => clearTimeout(timer);
  }, [isCalledUp]);
  /** When a button slid under a resting mouse, as another question went or the conversation grew. */
  const slidAt = useRef(Number.NEGATIVE_INFINITY);
  return {
    isReadable,
    isHasty: (event) =>
      isRepeatedClick(event) ||
      (!isCalledUp && isQuickClick(event)) ||
      (event.detail === 1 && event.timeStamp - slidAt.current < SOONEST_ANSWER_MS),
    area: {
      onPointerOver: ({ pointerType, timeStamp }) => {
        if (pointerType === 'mouse') slidAt.current = timeStamp;
      },
      // Follows at once where it is the mouse that has come.
      onPointerMove: () => {
        slidAt.current = Number.NEGATIVE_INFINITY;
      },
    },
  };
}
