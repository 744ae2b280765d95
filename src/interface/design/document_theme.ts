import { useSyncExternalStore } from 'react';

/** How the page looks now, also where it follows the system; the theme store marks its root. */
export const getDocumentTheme = (): 'dark' | 'light' =>
  document.documentElement.classList.contains('dark') ? 'dark' : 'light';

export function observeDocumentTheme(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange);
  observer.observe(document.documentElement, { attributeFilter: ['class', 'data-theme'] });
  return () => observer.disconnect();
}

export const useDocumentTheme = () => useSyncExternalStore(observeDocumentTheme, getDocumentTheme);
