import { createContext, useContext, useEffect, useRef } from 'react';

interface Entry {
  isFilled: boolean;
  /** Answers false when something is missing, which it says itself. */
  add(): Promise<boolean> | boolean;
}

/**
 * The small forms inside a large one, such as that of a further account. Who saves or leaves the large one has
 * forgotten neither what is written in them nor that they have a button of their own.
 */
export function createUnfinishedEntries() {
  const entries = new Set<{ current: Entry }>();
  const filled = () => [...entries].filter(({ current }) => current.isFilled);
  return {
    register(entry: { current: Entry }): () => void {
      entries.add(entry);
      return () => entries.delete(entry);
    },
    hasAny: () => filled().length > 0,

    /** Answers false when one of them can't be added as it is. */
    async addAll(): Promise<boolean> {
      let isComplete = true;
      for (const entry of filled()) isComplete = (await entry.current.add()) && isComplete;
      return isComplete;
    },
  };
}

export const UnfinishedEntries = createContext(createUnfinishedEntries());

export function useUnfinishedEntry(entry: Entry): void {
  const { register } = useContext(UnfinishedEntries);
  const latest = useRef(entry);
  useEffect(() => {
    latest.current = entry;
  });
  useEffect(() => register(latest), [register]);
}
