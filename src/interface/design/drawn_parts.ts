import { useEffect, useState } from 'react';

/** Which parts of something long are drawn, from both ends, where people begin to read: more whenever the page has time. */
export function useDrawnParts(count: number): { isDrawn(index: number): boolean } {
  const [drawn, setDrawn] = useState(2);
  useEffect(() => {
    if (drawn >= count) return;
    const handle = requestIdleCallback(() => setDrawn(drawn + 1), { timeout: 200 });
    return () => cancelIdleCallback(handle);
  }, [drawn, count]);
  return {
    isDrawn: (index) => index < Math.floor(drawn / 2) || index >= count - Math.ceil(drawn / 2),
  };
}
