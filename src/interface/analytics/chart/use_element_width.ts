import { type RefCallback, useCallback, useState } from 'react';

/** The width of the element that the ref is given to; 0 as long as it has none. */
export function useElementWidth(): [ref: RefCallback<Element>, width: number] {
  const [width, setWidth] = useState(0);
  const ref = useCallback((element: Element | null) => {
    if (!element) return;
    // At once, or a picture without the chart would come first.
    setWidth(element.clientWidth);
    const observer = new ResizeObserver(([entry]) => {
      // Out of sight it has none; the last one will do until it is back.
      if (entry && entry.contentRect.width > 0) setWidth(Math.floor(entry.contentRect.width));
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return [ref, width];
}
