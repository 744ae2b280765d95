import { useEffect, useRef } from 'react';

/**
 * Escape takes back what stands open in the page itself, such as a question beside a button, wherever the focus is.
 * The document hears it before the window does, where it would lead out of the screen or stop a turn.
 */
export function useEscape(isOpen: boolean, close: () => void): void {
  const latest = useRef(close);
  latest.current = close;
  useEffect(() => {
    if (!isOpen) return;
    function pressKey(event: KeyboardEvent): void {
      if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented) return;
      event.preventDefault();
      latest.current();
    }
    document.addEventListener('keydown', pressKey);
    return () => document.removeEventListener('keydown', pressKey);
  }, [isOpen]);
}
