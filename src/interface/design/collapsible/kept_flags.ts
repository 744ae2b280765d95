import { createContext, use, useState } from 'react';

/** What the user has opened in a list, by what it is; a list that draws only what is in view keeps it for the rest. */
export const KeptFlags = createContext<Map<string, boolean> | null>(null);

/** `useState` for what is open, which outlives its component within such a list. */
export function useKeptFlag<Start extends boolean | undefined>(
  key: string,
  start: Start,
): [flag: boolean | Start, setFlag: (flag: boolean) => void] {
  const kept = use(KeptFlags);
  const [flag, setFlag] = useState<boolean | Start>(kept?.get(key) ?? start);
  const keepFlag = (next: boolean) => {
    kept?.set(key, next);
    setFlag(next);
  };
  return [flag, keepFlag];
}
