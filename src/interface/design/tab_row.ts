import { type RefCallback, useEffect, useState } from 'react';

const CHOSEN = ':is([aria-selected="true"], [aria-current])';

/**
 * For a row of tabs that may be longer than its place: a mouse wheel goes through it, and whenever `chosen` or its place
 * changes, the chosen one comes into sight.
 */
export function useTabRow(chosen: string | null | undefined): RefCallback<HTMLElement> {
  const [row, setRow] = useState<HTMLElement | null>(null);
  useEffect(() => {
    if (!row) return;
    const turn = (event: WheelEvent) => {
      const { deltaX, deltaY } = event;
      const isSideways = Math.abs(deltaX) > Math.abs(deltaY) || event.shiftKey;
      if (isSideways || event.ctrlKey || row.scrollWidth <= row.clientWidth) return;
      event.preventDefault();
      row.scrollLeft += deltaY;
    };
    row.addEventListener('wheel', turn, { passive: false });
    return () => row.removeEventListener('wheel', turn);
  }, [row]);
  useEffect(() => {
    if (!row || !chosen) return;
    const showChosen = () => {
      const tab = [...row.children].find((child) => child.matches(`${CHOSEN}, :has(${CHOSEN})`));
      tab?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    };
    showChosen();
    const observer = new ResizeObserver(showChosen);
    observer.observe(row);
    return () => observer.disconnect();
  }, [row, chosen]);
  return setRow;
}
