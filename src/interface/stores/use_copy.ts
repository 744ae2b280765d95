import { useEffect, useState } from 'react';
import { writeClipboardContent, writeClipboardText } from '../data/clipboard_operations';

const SHOWN_MS = 1500;

/** Copies texts, and tells for a moment which of them was copied last. */
export function useCopy<Kind extends string>(
  onFailure?: (error: unknown) => void,
): {
  copied: Kind | null;
  copy(kind: Kind, text: string, html?: string | null): void;
} {
  const [last, setLast] = useState<{ kind: Kind } | null>(null);

  // Every copy is a record of its own, so the time starts anew.
  useEffect(() => {
    if (!last) return;
    const timer = setTimeout(() => setLast(null), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [last]);

  const copy = (kind: Kind, text: string, html?: string | null) => {
    if (text === '') return;
    (html ? writeClipboardContent(text, html) : writeClipboardText(text)).then(
      () => setLast({ kind }),
      (error) => {
        setLast(null);
        onFailure?.(error);
      },
    );
  };
  return { copied: last?.kind ?? null, copy };
}
