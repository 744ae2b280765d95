import { type ClassValue, clsx } from 'clsx';
import { extendTailwindMerge } from 'tailwind-merge';
import { designTokens, opacitySteps, sizeTokens, stackingLayers } from './design_tokens';

/** One question instead of an entry per name under every utility, which the first call would have to lay out. */
const isOneOf = (names: readonly string[]) => {
  const known = new Set(names);
  return (name: string) => known.has(name);
};

// Without the names of our own sizes the merger would keep `h-control-md` beside `h-control-sm`.
const mergeUtilities = extendTailwindMerge({
  extend: {
    theme: { spacing: [isOneOf(designTokens.spacing)], container: [isOneOf(designTokens.container)] },
    classGroups: {
      w: [{ w: sizeTokens.width }],
      'min-w': [{ 'min-w': sizeTokens['min-width'] }],
      'max-w': [{ 'max-w': sizeTokens['max-width'] }],
      h: [{ h: sizeTokens.height }],
      'min-h': [{ 'min-h': sizeTokens['min-height'] }],
      'max-h': [{ 'max-h': sizeTokens['max-height'] }],
      opacity: [{ opacity: opacitySteps }],
      z: [{ z: stackingLayers }],
    },
  },
});

/** One class text; of classes that set the same thing, the last one stays. */
export function mergeClasses(...values: ClassValue[]): string {
  return mergeUtilities(clsx(values));
}
