/**
 * Whether something in the application's data folder, given by the names that lead there, is the user's and the agents'.
 * All else there is the application's own: keys, tokens, conversations, the interface itself.
 */
export const isOpenData = ([area, owner]: readonly string[]): boolean =>
  area === 'projects' || (area === 'agents' && Boolean(owner));
