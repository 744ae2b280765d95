import { useState } from 'react';
import { parseJson } from '../../shared/api/json_record';
import { type ListedStorage, pageStorage } from './page_storage';
import { createWindowTexts, openWindows } from './window_texts';

/**
 * Long texts that are typed and not saved yet, each under its own name, so that neither a crash nor a quit takes them
 * away. Each window has its own; what a closed one has left comes after it.
 */
export function createUnsavedTexts(storage: ListedStorage, windows = openWindows) {
  const texts = createWindowTexts(storage, 'tessarin.unsaved.', windows);

  const readOwn = (name: string): unknown =>
    texts.unwritten.has(name)
      ? texts.unwritten.get(name)
      : parseJson(storage.read(texts.keyOf(name)) ?? 'null');
  const readOthers = (name: string) => texts.list().filter((text) => text.name === name && !text.isOwn);

  return {
    write: texts.write,

    /** As it was kept, or as it was last written down; whoever reads it checks it. */
    read(name: string): unknown {
      const left = readOwn(name) === null && readOthers(name).findLast(({ isLeft }) => isLeft);
      if (left) {
        texts.keep(name, left.value ?? null);
        texts.write();
        storage.remove(left.key);
      }
      return readOwn(name);
    },

    /** Null once it is saved or given up. */
    keep(name: string, value: object | string | null): void {
      const finished = value === null ? JSON.stringify(readOwn(name)) : '';
      // The same text, or its beginning, is finished in other windows, too.
      for (const { key, value: text } of finished ? readOthers(name) : [])
        if (finished.startsWith(`${JSON.stringify(text)}`.replace(/["}]+$/, ''))) storage.remove(key);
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
