/**
 * Bundles several removals into one function that runs them in order.
 */
export type Removal = () => void;

export const removeAll = (removals: readonly Removal[]) => () => {
  for (const remove of removals) remove();
};
