import { useState } from 'react';
import { parseJson } from '../../shared/api/json_record';
import { type PageStorage, pageStorage } from './page_storage';

const SAVE_DELAY_MS = 500;

/**
 * Long texts that are typed and not saved yet, each under its own name. They are written down a moment after the typing,
 * so that neither a crash nor a quit takes them away.
 */
export function createUnsavedTexts(storage: PageStorage) {
  /** Null for one that is gone. */
  const unwritten = new Map<string, unknown>();
  let delay: ReturnType<typeof setTimeout> | undefined;

  function write(): void {
    clearTimeout(delay);
    delay = undefined;
    for (const [name, value] of unwritten) {
      if (value === null) storage.remove(`tessarin.unsaved.${name}`);
      else storage.write(`tessarin.unsaved.${name}`, JSON.stringify(value));
    }
    unwritten.clear();
  }

  return {
    write,

    /** As it was kept, or as it was last written down; whoever reads it checks it. */
    read(name: string): unknown {
      const value = unwritten.get(name);
      return value === undefined ? parseJson(storage.read(`tessarin.unsaved.${name}`) ?? '') : value;
    },

    /** Null once it is saved or given up. */
    keep(name: string, value: object | string | null): void {
      unwritten.set(name, value);
      delay ??= setTimeout(write, SAVE_DELAY_MS);
    },
  };
}

export const unsavedTexts = createUnsavedTexts(pageStorage);

/** `useState` for a text that outlives its component, the page and a crash, until it is set back to its start. */
export function useUnsavedText<Start extends string | null>(
  name: string,
  start: Start,
): [text: string | Start, setText: (text: string | Start) => void] {
  const [text, setText] = useState<string | Start>(() => {
    const kept = unsavedTexts.read(name);
    return typeof kept === 'string' ? kept : start;
  });
  return [
    text,
    (next) => {
      unsavedTexts.keep(name, next === start ? null : next);
      setText(next);
    },
  ];
}
