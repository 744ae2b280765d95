import { createContext, use, useState } from 'react';

type Kept = boolean | number | string;

/**
 * The state of a screen's parts, such as open or closed, by the parts' names. It is kept for screens that come and go
 * piece by piece: a list draws only what is in view, a page only the open tab.
 */
export const KeptState = createContext<Map<string, Kept> | null>(null);
export const createKeptState = () => new Map<string, Kept>();

/** `useState` that outlives its component within such a screen. */
export function useKept<Value extends Kept, Start extends Value | undefined>(
  key: string,
  start: Start,
  isValue: (kept: Kept | undefined) => kept is Value,
): [value: Value | Start, setValue: (value: Value) => void] {
  const kept = use(KeptState);
  const [value, setValue] = useState<Value | Start>(() => {
    const known = kept?.get(key);
    return isValue(known) ? known : start;
  });
  const keepValue = (next: Value) => {
    kept?.set(key, next);
    setValue(next);
  };
  return [value, keepValue];
}

export const useKeptFlag = <Start extends boolean | undefined>(key: string, start: Start) =>
  useKept(key, start, (kept) => typeof kept === 'boolean');

export const useKeptCount = (key: string) => useKept(key, 0, (kept) => typeof kept === 'number');

export const useKeptText = <Start extends string | undefined>(key: string, start: Start) =>
  useKept(key, start, (kept) => typeof kept === 'string');
