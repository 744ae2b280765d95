/*
 * Tells components whether the root element carries the `dark` class, and renders them again when
 * a change of its classes alters the answer.
 */
import { useSyncExternalStore } from 'react';

function observeTheme(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange);
  observer.observe(document.documentElement, { attributeFilter: ['class'] });
  return () => observer.disconnect();
}

export function useDocumentDark(): boolean {
  return useSyncExternalStore(observeTheme, () => document.documentElement.classList.contains('dark'));
}
