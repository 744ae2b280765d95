import { useState } from 'react';
import { type ListedStorage, pageStorage } from './page_storage';
import { createWindowTexts, openWindows } from './window_texts';

/**
 * Long texts that are typed and not saved yet, each under its own name, so that neither a crash nor a quit takes them
 * away. Each window has its own; what a closed one has left comes after it.
 */
export function createUnsavedTexts(storage: ListedStorage, windows = openWindows) {
  const texts = createWindowTexts(storage, 'tessarin.unsaved.', windows);
  const find = (name: string) => texts.list().filter((text) => text.name === name);

  return {
    /** Whoever reads it checks it. */
    read(name: string): unknown {
      const all = find(name);
      const kept = all.find(({ isOwn }) => isOwn) ?? all.findLast(({ isLeft }) => isLeft);
      if (kept?.isLeft) {
        texts.keep(name, kept.value ?? null);
        storage.remove(kept.key);
      }
      return kept?.value;
    },

    /** Null once it is saved or given up. */
    keep(name: string, value: object | string | null): void {
      const finished = value === null ? storage.read(texts.keyOf(name)) : null;
      // The same text, or its beginning, is finished in other windows, too.
      for (const { key } of finished ? find(name) : [])
        if (finished?.startsWith(`${storage.read(key)}`.replace(/["}]+$/, ''))) storage.remove(key);
      texts.keep(name, value);
    },
  };
}

export const unsavedTexts = createUnsavedTexts(pageStorage);

/** `useState` for what outlives its component, the page and a crash, until it is set back to its start. */
export function useUnsaved<Value extends object | string | null>(
  name: string,
  start: Value,
  readKept: (kept: unknown) => Value | undefined,
): [value: Value, setValue: (value: Value) => void] {
  const [value, setValue] = useState(() => readKept(unsavedTexts.read(name)) ?? start);
  return [
    value,
    (next) => {
      unsavedTexts.keep(name, next === start ? null : next);
      setValue(next);
    },
  ];
}

export const useUnsavedText = <Start extends string | null>(name: string, start: Start) =>
  useUnsaved<string | Start>(name, start, (kept) => (typeof kept === 'string' ? kept : undefined));
