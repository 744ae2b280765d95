import { useEffect, useState } from 'react';
import { HighlightCache } from './highlight_cache';
import { highlightCode } from './syntax_highlighter';

const highlightCache = new HighlightCache();

/** The code as markup once it is highlighted; until then, and for languages that nobody knows, null. */
export function useHighlightedCode(code: string, language: string, isOpen: boolean): string | null {
  const key = `${language}\0${code}`;
  const [done, setDone] = useState({ key: '', html: '' });
  const known = isOpen ? undefined : highlightCache.get(key);

  useEffect(() => {
    if (isOpen || code === '' || language === '' || known !== undefined) return;
    let isCurrent = true;
    highlightCache
      .resolve(key, () => highlightCode(code, language))
      .then((html) => isCurrent && setDone({ key, html }))
      .catch(() => {}); // The plain code stays.
    return () => {
      isCurrent = false;
    };
  }, [code, language, key, known, isOpen]);

  return known ?? (done.key === key ? done.html : null);
}
