import type { WritableAtom } from 'nanostores';

/** Changes some members of a store's record and leaves the others as they are. */
export const changerOf =
  <State extends object>(state: WritableAtom<State>) =>
  (changes: Partial<State>) =>
    state.set({ ...state.get(), ...changes });
