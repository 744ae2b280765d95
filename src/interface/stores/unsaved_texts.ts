import { useState } from 'react';
import { openWindows } from './open_windows';
import { pageEvents } from './page_events';
import { type ListedStorage, pageStorage } from './page_storage';
import { createWindowTexts } from './window_texts';

/** Some are long, and are written down as a whole. */
const WRITING_PAUSE_MS = 500;

/**
 * Texts that are typed and not saved yet, each under its own name, so that neither a crash nor a quit takes them away.
 * Each window has its own; what a closed one has left comes after it.
 */
export function createUnsavedTexts(storage: ListedStorage, windows = openWindows, events = pageEvents) {
  const texts = createWindowTexts(storage, 'tessarin.unsaved.', windows);
  const unwritten = new Map<string, object | string | null>();

  function write(): void {
    for (const [name, value] of unwritten) texts.keep(name, value);
    unwritten.clear();
  }
  // Before the storage's journal, which hears of the end, too, and has to know of these.
  events.addEventListener('pagehide', write, { capture: true });

  /** The texts under names that belong together, all of one window. Whoever reads them checks them. */
  function readAll(...names: string[]): unknown[] {
    write();
    const found = texts.list((name) => names.includes(name));
    const owner = (found.find(({ isOwn }) => isOwn) ?? found.findLast(({ isLeft }) => isLeft))?.owner;
    return names.map((name) => {
      const kept = found.find((text) => text.name === name && text.owner === owner);
      if (kept?.isLeft) {
        texts.keep(name, kept.value ?? null);
        storage.remove(kept.key);
      }
      return kept?.value;
    });
  }

  return {
    readAll,
    read: (name: string): unknown => readAll(name)[0],

    /** The user may have deleted it with all drafts, also from another window. */
    isKept: (name: string): boolean =>
      (unwritten.has(name) ? unwritten.get(name) : storage.read(texts.keyOf(name))) !== null,

    /** Null once it is saved or given up. */
    keep(name: string, value: object | string | null): void {
      if (unwritten.size === 0) setTimeout(write, WRITING_PAUSE_MS);
      unwritten.set(name, value);
    },

    /** Those of all windows whose names hold the id of something that has been deleted. */
    forget(id: string): void {
      write();
      for (const { key } of texts.list((name) => name.split(':').includes(id))) storage.remove(key);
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
